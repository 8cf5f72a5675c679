/*
 * Turns what is on show in a drawing into something the assistant can work with. Two functions
 * draft a question, one about a chosen point and one about a whole sheet, and hand it over at
 * once; the third only returns a description of the sheet for the caller to register. In each case
 * the facts travel as a JSON string beside a short label, together with an instruction that limits
 * what may be concluded from them.
 */
import type { SchematicPreviewContent } from '@orvenix/model/receipts'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { askAboutSurface } from '../../state/assistant.ts'
import type { AssistantSurface } from '../../state/ui-state.ts'
import type { Point } from '../viewer/svg-geometry.ts'
import { nativeLabel, type NativeKind } from './missing-source.ts'

type NativeSheet = NonNullable<SchematicPreviewContent['sheets'][number]['nativeSheet']>

interface Location {
  projectId: string
  kind: NativeKind
  sheet: NativeSheet | undefined
  point: Point
  nativeCoordinates: boolean
  /** How the drawing stands to the saved board. */
  previewRevision: string
}

/** Drafts a question about a place of a drawing. */
export function askAboutLocation({
  projectId,
  kind,
  sheet,
  point,
  nativeCoordinates,
  previewRevision,
}: Location): void {
  // Without a native sheet, a schematic question names the project's main schematic file, and
  // JSON.stringify leaves the undefined `sheet` out. The coordinate system goes along because the
  // bare numbers of `point` don't tell whether they are millimetres.
  const details = {
    view: kind,
    source: kind === 'pcb' ? PCB_PATH : (sheet?.nativePath ?? SCHEMATIC_PATH),
    sheet,
    point,
    coordinateSystem: nativeCoordinates ? 'kicad-pcb-mm' : 'svg-units-unverified-native-origin',
    previewRevision,
    instruction:
      'Inspect the saved native design. Do not interpret unverified drawing coordinates as native millimetres or claim checks passed.',
  }
  const name = kind === 'pcb' ? 'PCB' : 'Schematic'
  askAboutSurface(
    { projectId, label: `${name} / Selected location`, details: JSON.stringify(details) },
    `Explain the selected ${nativeLabel(kind)} location and what I should check there.`,
  )
}

interface ShownSheet {
  projectId: string
  sheet: NativeSheet
  sourceRevision: string | null
  previewState: string | undefined
}

/** Drafts a question about a sheet that isn't the schematic's first. */
export function askAboutSheet({ projectId, ...shown }: ShownSheet): void {
  const instruction =
    'Inspect this exact saved native sheet instance. Explain the circuit without assuming electrical checks passed.'
  askAboutSurface(
    {
      projectId,
      label: `Schematic · ${shown.sheet.hierarchyPath}`,
      details: JSON.stringify({ ...shown, instruction }),
    },
    'Explain what this circuit sheet does and which parts I should understand first.',
  )
}

/** What the agent gets to know while the sheet is on show. */
export function sheetSurface({ projectId, ...shown }: ShownSheet): AssistantSurface {
  // The label names the instance by its place in the hierarchy, since one file can be used for
  // several sheets; the file itself goes into the details as `source`.
  const { hierarchyPath, nativePath } = shown.sheet
  const instruction =
    'Use this captured sheet instance, not a matching reference in another sheet. Inspect current native sources before editing or making electrical claims.'
  return {
    projectId,
    label: `Schematic · ${hierarchyPath === '/' ? 'Root circuit' : hierarchyPath}`,
    priority: 8,
    details: JSON.stringify({ source: nativePath, ...shown, instruction }),
  }
}
