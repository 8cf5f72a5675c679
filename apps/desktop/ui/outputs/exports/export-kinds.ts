import type { ToolManifestEntry } from '@orvenix/model/tools'
import type { FileKind } from '../../widgets/file-appearance.ts'

/** What can be exported of a board, by the tool that makes it. */
export const FILE_EXPORTS = {
  export_stencil: {
    title: '3D stencil',
    detail: 'Printable STL + SVG preview',
    action: 'Export stencil',
    kind: 'model',
  },
  export_laser_stencil: {
    title: 'Laser stencil',
    detail: 'LightBurn .lbrn2 + layered SVG/DXF',
    action: 'Export laser stencil',
    kind: 'drawing',
  },
  export_gerbers: { title: 'Gerbers', detail: 'PCB manufacturing files', action: 'Export Gerbers', kind: 'board' },
  export_bom: { title: 'Bill of materials', detail: 'Component list', action: 'Export BOM', kind: 'data' },
  export_drill: {
    title: 'Drill files',
    detail: 'Excellon hole files',
    action: 'Export drill files',
    kind: 'drawing',
  },
  export_pos: {
    title: 'Pick and place',
    detail: 'Component placement CSV',
    action: 'Export placements',
    kind: 'data',
  },
  export_dxf: {
    title: 'Layer DXF',
    detail: 'F.Cu, B.Cu and Edge.Cuts · mm',
    action: 'Export DXF',
    kind: 'drawing',
  },
  export_zip: {
    title: 'Fabrication ZIP',
    detail: 'Package saved manufacturing files',
    action: 'Create ZIP',
    kind: 'archive',
  },
} satisfies Record<string, { title: string; detail: string; action: string; kind: FileKind }>

export type FileExport = keyof typeof FILE_EXPORTS

/** Layers alone are no order, so the screen makes the whole package in their place. */
export const GERBER_PACKAGE = {
  ...FILE_EXPORTS.export_gerbers,
  title: 'Gerber package',
  detail: 'Gerber layers + Excellon drill files in a ZIP',
  action: 'Create Gerber package',
}

/** Needed less often. */
export const SECONDARY_FILE_EXPORTS: readonly FileExport[] = ['export_drill', 'export_pos', 'export_dxf', 'export_zip']

type Tools = readonly Pick<ToolManifestEntry, 'name'>[] | undefined

const offers = (tools: Tools, tool: FileExport) => tools?.some(({ name }) => name === tool) ?? false

/** What the core service can make. */
export function fileExportChoices(tools: Tools): FileExport[] {
  const stencils: FileExport[] = ['export_stencil', 'export_laser_stencil']
  const has = (tool: FileExport) => offers(tools, tool)
  return [...stencils.filter(has), 'export_gerbers', 'export_bom', ...SECONDARY_FILE_EXPORTS.filter(has)]
}

/** Whether it can also make and pack everything that belongs into a package. */
export const canMakePackage = (tools: Tools): boolean =>
  (['export_gerbers', 'export_drill', 'export_zip'] as const).every((tool) => offers(tools, tool))
