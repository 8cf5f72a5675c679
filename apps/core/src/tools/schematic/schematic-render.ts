/*
 * Draws the sheets of the saved schematic in a worker and saves them with a receipt that names the
 * sources and hashes they were made from. What was last saved is remembered for each project, so a
 * sheet can come back from the worker without a new SVG if its known drawing still holds. Before
 * writing, the files are compared once more; if a reused drawing has been replaced meanwhile, the
 * whole run starts again. The tool then picks one drawing to show, and other tools can call
 * drawSchematic directly.
 */
import { sha256 } from '@orvenix/common/node/sha256'
import type { Box } from '@orvenix/common/polygons'
import { Hash } from '@orvenix/model/fields'
import { KICAD_PROJECT_PATH, SCHEMATIC_SVG_PATH } from '@orvenix/model/project-files'
import { SCHEMATIC_PREVIEW_REVISION_PATH, type SchematicPreviewContent } from '@orvenix/model/receipts'
import { WrittenFiles } from '@orvenix/model/tools'
import * as z from 'zod'
import { type Board } from '../../projects/boards.ts'
import type { NextFiles, Project } from '../../projects/project.ts'
import { soundRecord } from '../../projects/record-file.ts'
import { timestamp } from '../../base/clock.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { missingFiles } from '../../design/output-dependencies.ts'
import { expectedHierarchy, schematicFiles } from '../../design/saved-schematic.ts'
import { defineTool, ShownPicture } from '../tool.ts'

export const renderSchematicSvg = defineTool({
  name: 'render_schematic_svg',
  toolset: 'render',
  title: 'Draw the schematic',
  description:
    'Draws every sheet of the saved schematic as an SVG in sheet millimetres: renders/schematic/. The answer shows one of them: look at it after every change.',
  args: z.object({
    sheet: z.string().optional().describe('The name of the sheet to show. Without it, the first.'),
    references: z.array(z.string()).min(1).optional().describe('Shows only these parts and what is around them.'),
    // Circuits are the only drawings, and they are made alike for everybody.
    circuit: z.boolean().optional().meta({ forScreens: true }),
    automaticPreview: z.boolean().optional().meta({ forScreens: true }),
    expectedHierarchyRevision: Hash.optional().meta({
      description: 'The revision of the sheets that are meant.',
      forScreens: true,
    }),
  }),
  answer: WrittenFiles.extend({ shown: ShownPicture.optional() }),
  // The shown path is only named if several files were written, since with one file it is plain
  // which is meant.
  forAgents: ({ files, shown }) =>
    `Wrote ${files.join(', ')}.${shown ? (files.length > 1 ? ` This is ${shown.path}.` : '') : ' There is nothing to show.'}`,
  shows: ({ shown }) => (shown ? [shown] : []),
  readOnly: true,
  savesFiles: true,
  async run({ expectedHierarchyRevision, sheet, references }, { board, signal }) {
    const drawings = await drawSchematic(board, signal, expectedHierarchyRevision, references)
    // Matches the name or the hierarchy path, in any case of letters. Without a sheet nothing
    // matches, which is why both uses below test sheet first.
    const isMeant = ({ name, hierarchyPath }: (typeof drawings)[number]) =>
      [name, hierarchyPath].some((known) => known.toLowerCase() === sheet?.toLowerCase())
    if (sheet && !drawings.some(isMeant))
      throw new Error(`There is no sheet "${sheet}", only ${drawings.map(({ name }) => name).join(', ')}.`)
    // A drawing without a room can't be shown. If no sheet is named and the first has no room, the
    // second is tried; if the named one has none, the files are still listed but no picture is
    // given.
    const shown = drawings.find((drawing) => (!sheet || isMeant(drawing)) && drawing.room)
    return {
      files: drawings.map(({ path }) => path),
      ...(shown && { shown: { path: shown.path, box: shown.room } }),
    }
  },
})

/** Where the drawing of a sheet lies. */
export const drawingPath = (pageNumber: number): string => `renders/schematic/page-${pageNumber}.svg`

interface DrawnSheet {
  name: string
  hierarchyPath: string
  path: string
  /** What of it a picture has to show. */
  room: Box | undefined
}

interface Drawing {
  /** Names what it was made from. */
  basis: string
  /**
   * Of the SVG text as it was saved. A file with another hash is no longer this drawing.
   */
  sha256: string
}

/** By their paths. Others may have replaced or removed them since. */
const saved = new WeakMap<Project, Map<string, Drawing>>()

/** The board's drawings that are as they were saved, by their pages. */
async function knownDrawings({ project, prefix }: Board): Promise<Map<number, Drawing>> {
  const known = new Map<number, Drawing>()
  // Goes by the remembered pages, not by the files, and ends at the first page that isn't
  // remembered. If pages 1 to 3 are remembered and the file of page 2 was changed, the result has
  // pages 1 and 3.
  for (let page = 1; ; page++) {
    const path = prefix + drawingPath(page)
    const drawing = saved.get(project)?.get(path)
    if (!drawing) return known
    if ((await project.sha256(path)) === drawing.sha256) known.set(page, drawing)
  }
}

/** Draws all sheets as they are saved now, and saves the drawings that are new and then their receipt. */
export async function drawSchematic(
  board: Board,
  signal: AbortSignal,
  expectedRevision?: string,
  references?: string[],
): Promise<DrawnSheet[]> {
  const { project, prefix, boardSource } = board
  const { read, hashes, missing } = await schematicFiles(board)
  const known = await knownDrawings(board)
  const projectFile = await board.find(KICAD_PROJECT_PATH)
  const settings = projectFile && soundRecord(projectFile.data, z.unknown())
  const sheets = await inWorker('drawSheets', { settings, references, known }, signal, { read })
  const revision = await expectedHierarchy(hashes, expectedRevision)
  const drawings = sheets.map(({ svg, room, basis, ...sheet }) => {
    // No svg means that the known drawing of this page still holds, so its basis and hash are
    // carried over. This relies on the worker leaving it out only for pages in the map it was
    // given.
    const drawing = svg === undefined ? known.get(sheet.pageNumber)! : { basis, sha256: sha256(svg) }
    return { path: drawingPath(sheet.pageNumber), sheet, svg, room, drawing }
  })
  // The settings from the project file go into the drawing, so that file counts as a source too if
  // there is one.
  const sources = [...hashes, ...(projectFile ? [[KICAD_PROJECT_PATH, projectFile.sha256] as const] : [])]
  const content: SchematicPreviewContent = {
    contract: 'tallvine.schematic-preview-revision.v1',
    sourceRevision: revision,
    sourceFiles: sources.map(([path, hash]) => ({ path, sha256: hash })),
    sheets: drawings.map(({ path, sheet, drawing }) => ({
      path,
      name: sheet.name.slice(0, 512),
      sha256: drawing.sha256,
      nativeSheet: {
        identity: sheet.identity,
        hierarchyPath: sheet.hierarchyPath,
        nativePath: sheet.file,
        pageNumber: sheet.pageNumber,
      },
    })),
    generatedAt: timestamp(),
    dependencies: 'unverified',
    dependencySnapshot: missing.size > 0 ? missingFiles([...missing]) : undefined,
  }
  const receipt = { ...content, ...(boardSource ? { boardSource } : { projectId: project.id }) }
  const drawn = await project.change(async (writer) => {
    // Everything is gathered here first and written by one replaceAll, so giving up in the loop
    // below leaves the files untouched.
    const next: NextFiles = {}
    for (const { path, svg, drawing } of drawings) {
      // Time has passed since knownDrawings looked, so the hash is asked for again. A file that
      // already has the right content is not written anew.
      if ((await project.sha256(prefix + path)) === drawing.sha256) continue
      if (svg === undefined) return undefined // somebody has replaced it since it was known
      next[prefix + path] = svg
    }
    // The schematic may have had more sheets before.
    for (let page = drawings.length + 1; await project.find(prefix + drawingPath(page)); page++) {
      // After going from three sheets to one, pages 2 and 3 are set to null. The loop ends at the
      // first page that has no file.
      next[prefix + drawingPath(page)] = null
    }
    // The first page is also kept under a path of its own. If it wasn't drawn anew, its text is
    // read from the page file, which the loop above has just found to match.
    const first = drawings[0]?.svg ?? String(await project.read(prefix + drawingPath(1)))
    if ((await project.sha256(prefix + SCHEMATIC_SVG_PATH)) !== sha256(first)) next[prefix + SCHEMATIC_SVG_PATH] = first
    // The receipt is written even if no drawing changed, since its time and sources belong to this
    // run.
    next[prefix + SCHEMATIC_PREVIEW_REVISION_PATH] = JSON.stringify(receipt, null, 2)
    await writer.replaceAll(next)
    // Remembered only after the write, so a failed one leaves no false entry. Pages that are gone
    // stay in the map, but knownDrawings passes over them because their hash no longer matches.
    const ofProject = saved.get(project) ?? new Map<string, Drawing>()
    saved.set(project, ofProject)
    for (const { path, drawing } of drawings) ofProject.set(prefix + path, drawing)
    // Callers get paths with the board's prefix, while those in the receipt are without it.
    return drawings.map(({ path, sheet, room }) => ({ ...sheet, path: prefix + path, room }))
  })
  // The change gave up because a reused drawing was replaced. On the next round knownDrawings
  // leaves that page out if it still differs, so the worker has to draw it.
  return drawn ?? drawSchematic(board, signal, expectedRevision, references)
}
