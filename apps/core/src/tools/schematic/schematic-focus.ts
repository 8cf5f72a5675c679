/*
 * Finds the sheet on which a part stands and describes it so that a screen can show and mark the
 * part. The saved schematic is loaded once and its sheets are narrowed to those with a unit of the
 * part. None is an error, several give a list to choose from, and a single one leads to focusOn,
 * which has the drawings renewed if needed before it answers with hashes, page size and points.
 */
import { randomUUID } from 'node:crypto'
import { sha256 } from '@orvenix/common/node/sha256'
import { Hash } from '@orvenix/model/fields'
import { type SchematicFocus, SchematicFocusAnswer, type SchematicFocusChoices } from '@orvenix/model/schematic-focus'
import * as z from 'zod'
import { sheetSvg } from '../../board/schematic/schematic-svg.ts'
import { noPart, type SchematicSheet } from '../../board/schematic/schematic.ts'
import { pageSize } from '../../board/schematic/sheet-frame.ts'
import { type Board } from '../../projects/boards.ts'
import { now } from '../../base/clock.ts'
import { savedSchematic, type SavedSchematic } from '../../design/saved-schematic.ts'
import { drawingPath, drawSchematic } from './schematic-render.ts'
import { defineTool } from '../tool.ts'

/** As many units of one part as can be marked. */
const MOST_POINTS = 32

export const schematicFocus = defineTool({
  name: 'schematic_focus',
  toolset: 'schematic',
  title: 'Show a part on the schematic',
  description:
    'Shows the user where a part stands on its schematic sheet. When it stands on several, the answer lists them; call again with the chosen one.',
  args: z.object({
    reference: z.string().min(1).describe('Such as "R4".'),
    sheetIdentity: z.string().optional(),
    expectedHierarchyRevision: Hash.optional().meta({ forScreens: true }),
  }),
  answer: SchematicFocusAnswer,
  forAgents: (answer) =>
    'focus' in answer
      ? `The user sees ${answer.focus.reference} on its sheet.`
      : [
          `${answer.focusChoices.reference} stands on several sheets. Call again with one "sheetIdentity":`,
          ...answer.focusChoices.sheets.map(({ identity, hierarchyPath }) => `${identity} ${hierarchyPath}`),
        ].join('\n'),
  readOnly: true,
  async run({ reference, sheetIdentity, expectedHierarchyRevision }, { board, signal }) {
    const saved = await savedSchematic(board, expectedHierarchyRevision)
    // An empty sheetIdentity counts as none. If R4 stands on two sheets, both are left without an
    // identity, and one of them once its identity is given. Several units on the same sheet still
    // count as one sheet.
    const sheets = saved.schematic.sheets.filter(
      (sheet) => (!sheetIdentity || sheet.identity === sheetIdentity) && unitsOf(sheet, reference).length > 0,
    )
    const [sheet] = sheets
    if (!sheet) {
      throw new Error(sheetIdentity ? `This sheet has no part ${reference}.` : noPart(reference, saved.schematic))
    }
    // The choices carry the revision they were taken from, so that the second call can ask for the
    // same state of the schematic.
    if (sheets.length > 1) return { focusChoices: choicesOf(board, reference, saved.revision, sheets) }
    return { focus: await focusOn(board, signal, saved, sheet, reference) }
  },
})

/**
 * One part may be drawn as several symbols, one for each unit, so this gives a list. Power symbols
 * are left out even if their reference matches.
 */
const unitsOf = (sheet: SchematicSheet, reference: string) =>
  sheet.symbols.filter(({ ref, power }) => ref === reference && !power)

const choicesOf = (
  { project, prefix, selection }: Board,
  reference: string,
  expectedHierarchyRevision: string,
  sheets: SchematicSheet[],
): SchematicFocusChoices => ({
  projectId: project.id,
  reference,
  board: selection,
  expectedHierarchyRevision,
  sheets: sheets.map(({ identity, hierarchyPath, file }) => ({ identity, hierarchyPath, sourcePath: prefix + file })),
})

/**
 * Expects a sheet that has at least one unit of the part, which the filter in run sees to.
 */
async function focusOn(
  board: Board,
  signal: AbortSignal,
  saved: SavedSchematic,
  sheet: SchematicSheet,
  reference: string,
): Promise<SchematicFocus> {
  const { project, prefix, selection } = board
  // The keys are paths within the board's folder. The prefix is added wherever a path leaves this
  // function, but not for looking up a hash.
  const { hashes } = saved
  const svgPath = prefix + drawingPath(sheet.pageNumber)
  const svgSha256 = sha256(sheetSvg(sheet))
  // The saved drawing is compared with one made afresh from this sheet. If it is missing or
  // differs, all sheets are drawn again, bound to the revision loaded above, before the answer
  // points to the file.
  if ((await project.sha256(svgPath)) !== svgSha256) await drawSchematic(board, signal, saved.revision)
  // The value is that of the first unit, and the points follow the order of the symbols on the
  // sheet, so of 40 units the first 32 are marked.
  const units = unitsOf(sheet, reference)
  const [width, height] = pageSize(sheet.root)
  return {
    id: randomUUID(),
    projectId: project.id,
    requestedAt: now(),
    reference,
    value: units[0]?.value ?? '',
    sourcePath: prefix + sheet.file,
    sourceSha256: hashes.get(sheet.file) ?? '',
    svgPath,
    svgSha256,
    board: selection,
    sheet: { identity: sheet.identity, hierarchyPath: sheet.hierarchyPath, pageNumber: sheet.pageNumber },
    sourceFiles: [...hashes].map(([path, hash]) => ({ path: prefix + path, sha256: hash })),
    points: units.slice(0, MOST_POINTS).map(({ x, y, unit }) => ({ x, y, unit })),
    page: { width, height },
  }
}
