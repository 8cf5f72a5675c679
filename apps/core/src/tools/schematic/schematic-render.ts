import { sha256 } from '@orvenix/common/node/sha256'
import { Hash } from '@orvenix/model/fields'
import { KICAD_PROJECT_PATH, SCHEMATIC_SVG_PATH } from '@orvenix/model/project-files'
import { SCHEMATIC_PREVIEW_REVISION_PATH, type SchematicPreviewContent } from '@orvenix/model/receipts'
import { WrittenFiles } from '@orvenix/model/tools'
import * as z from 'zod'
import { type Board } from '../../projects/boards.ts'
import { timestamp } from '../../base/clock.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { projectSettings } from '../../design/saved-pcb.ts'
import { missingFiles } from '../../design/output-dependencies.ts'
import { expectedHierarchy, schematicFiles } from '../../design/saved-schematic.ts'
import { defineTool } from '../tool.ts'

export const renderSchematicSvg = defineTool({
  name: 'render_schematic_svg',
  toolset: 'render',
  title: 'Draw the schematic',
  description: 'Draws every sheet of the saved schematic as an SVG in sheet millimetres: renders/schematic/.',
  args: z.object({
    // Circuits are the only drawings, and they are made alike for everybody.
    circuit: z.boolean().optional(),
    automaticPreview: z.boolean().optional(),
    expectedHierarchyRevision: Hash.optional().describe('The revision of the sheets that are meant.'),
  }),
  answer: WrittenFiles,
  readOnly: true,
  async run({ expectedHierarchyRevision }, { board, signal }) {
    return { files: await drawSchematic(board, signal, expectedHierarchyRevision) }
  },
})

/** Where the drawing of a sheet lies. */
export const drawingPath = (pageNumber: number): string => `renders/schematic/page-${pageNumber}.svg`

/** Draws all sheets as they are saved now, and saves the drawings and then their receipt. */
export async function drawSchematic(board: Board, signal: AbortSignal, expectedRevision?: string): Promise<string[]> {
  const { project, prefix, boardSource } = board
  const { read, hashes, missing } = await schematicFiles(board)
  const sheets = await inWorker('drawSheets', { settings: await projectSettings(board) }, signal, { read })
  const revision = await expectedHierarchy(hashes, expectedRevision)
  const drawings = sheets.map(({ svg, ...sheet }) => ({ path: drawingPath(sheet.pageNumber), sheet, svg }))
  const projectFile = await project.sha256(prefix + KICAD_PROJECT_PATH)
  const sources = [...hashes, ...(projectFile ? [[KICAD_PROJECT_PATH, projectFile] as const] : [])]
  const content: SchematicPreviewContent = {
    contract: 'tallvine.schematic-preview-revision.v1',
    sourceRevision: revision,
    sourceFiles: sources.map(([path, hash]) => ({ path, sha256: hash })),
    sheets: drawings.map(({ path, sheet, svg }) => ({
      path,
      name: sheet.name.slice(0, 512),
      sha256: sha256(svg),
      nativeSheet: {
        identity: sheet.identity,
        hierarchyPath: sheet.hierarchyPath,
        nativePath: sheet.file,
        pageNumber: sheet.pageNumber,
      },
    })),
    generatedAt: timestamp(),
    dependencies: 'unverified',
    dependencySnapshot: missing.size > 0 ? missingFiles([...missing].map((path) => prefix + path)) : undefined,
  }
  const receipt = { ...content, ...(boardSource ? { boardSource } : { projectId: project.id }) }
  return project.change(async (writer) => {
    for (const { path, svg } of drawings) await writer.write(prefix + path, svg)
    // The schematic may have had more sheets before.
    for (let page = drawings.length + 1; await project.find(prefix + drawingPath(page)); page++) {
      await writer.remove(prefix + drawingPath(page))
    }
    await writer.write(prefix + SCHEMATIC_SVG_PATH, drawings[0]?.svg ?? '')
    await writer.write(prefix + SCHEMATIC_PREVIEW_REVISION_PATH, JSON.stringify(receipt, null, 2))
    return drawings.map(({ path }) => prefix + path)
  })
}
