/*
 * Judges from digests and receipts whether the saved outputs of each board still belong to the
 * files from which they were made. Sources found by inspectBoardSources become Board objects,
 * which are asked for their pictures through pictureState and for the DRC through checkStanding.
 * One verdict on pictures serves the status, the lookup of a current 3D model and the list of
 * pictures to make again.
 */
import { type BoardSourceSelection, type InspectedBoardSource, ReceiptBoardSource } from '@orvenix/model/assembly'
import { BOARD_MODEL_PATH, DRC_REPORT_PATH, PCB_PATH, PCB_SVG_PATH } from '@orvenix/model/project-files'
import { BoardModelRevision, PcbPreviewRevision, receiptPath } from '@orvenix/model/receipts'
import type { ProjectShareSnapshot, SharedBoard } from '@orvenix/model/sharing'
import {
  type BoardFiles,
  checkStanding,
  type Doubt,
  doubtsAbout,
  isOwnedBy,
  proofOfPicture,
} from '@orvenix/model/standing'
import type * as z from 'zod'
import { Board, inspectBoardSources, type Source } from '../projects/boards.ts'
import { timestamp } from '../base/clock.ts'
import type { ReadableProject } from '../projects/project.ts'

/** What the saved files tell of each board. Without pictures: whoever publishes the boards adds them. */
export async function projectStatus(project: ReadableProject, name: string): Promise<ProjectShareSnapshot> {
  const boards = await boardStates(project, name)
  return {
    schema: 'tallvine.project-share.v1',
    name: name.slice(0, 120),
    capturedAt: timestamp(),
    boards: boards.map(({ state }) => state),
  }
}

/** The same with where each board comes from. */
export async function boardStates(
  project: ReadableProject,
  name: string,
): Promise<{ found: InspectedBoardSource; state: SharedBoard }[]> {
  const { sources, manifestSha256 } = await inspectBoardSources(project, name)
  return Promise.all(
    sources.map(async (found) => ({ found, state: await boardStatus(project, found, manifestSha256) })),
  )
}

async function boardStatus(
  project: ReadableProject,
  { source, status, schematicPath, pcbSha256 }: InspectedBoardSource,
  manifestSha256: string | null,
): Promise<SharedBoard> {
  const about = { id: source.id, name: source.name, sourceAvailable: status === 'available', preview: null }
  // No files are looked up for such a source. The count is null because 0 would read as a check
  // that found nothing.
  if (source.location !== 'project' || status === 'blocked') {
    const checks = { state: 'unavailable' as const, findingCount: null }
    return { ...about, sourceState: 'unavailable', modelState: 'unavailable', checks }
  }
  const board = boardAt(project, source, manifestSha256)
  // A saved PCB decides even if there is a schematic too. Model and checks are looked up without a
  // PCB as well: an empty project gives missing, no-model and no-report.
  return {
    ...about,
    sourceState: pcbSha256 ? 'pcb' : schematicPath ? 'schematic-only' : 'missing',
    modelState: await modelState(board),
    checks: await checkState(board),
  }
}

/**
 * The selection pairs the source with the digest of the manifest that named it. Without a manifest
 * digest the board gets no selection.
 */
const boardAt = (project: ReadableProject, source: { id: string; directory: string }, manifestSha256: string | null) =>
  new Board(project, source.directory, manifestSha256 === null ? undefined : { sourceId: source.id, manifestSha256 })

/** Outputs of a member name their board; those of the board at the root name none. */
const owner = { boardSource: ReceiptBoardSource.optional() }
/**
 * The keys are the paths of the pictures, from which the paths of their receipts follow. Each
 * schema must fit what its picture's receipt holds.
 */
const PICTURES = {
  [PCB_SVG_PATH]: PcbPreviewRevision.extend(owner),
  [BOARD_MODEL_PATH]: BoardModelRevision.extend(owner),
}
type Picture = keyof typeof PICTURES

/** Whether the saved 3D model shows the board as it is. */
async function modelState(board: Board<ReadableProject>): Promise<SharedBoard['modelState']> {
  const state = await pictureState(board, BOARD_MODEL_PATH)
  return state === 'missing' ? 'no-model' : state
}

/**
 * The order of the questions matters: is there a file, is there a receipt of this very board, is
 * the file the one in the receipt, and last, are its sources the same. `files` replaces the board
 * only for the comparison with the receipt; the picture and its receipt still come from `board`.
 */
async function pictureState(board: Board<ReadableProject>, picture: Picture, files: BoardFiles = board) {
  if ((await board.digest(picture)) === null) return 'missing'
  const receipt = await board.findRecord<z.infer<(typeof PICTURES)[Picture]>>(receiptPath(picture), PICTURES[picture])
  if (!receipt || !isOwnedBy(receipt.boardSource, board.boardSource)) return 'unverified'
  const doubts = await doubtsAbout(files, proofOfPicture(receipt))
  // This goes before the sources: if the file is another one, the receipt can't tell from what it
  // was made.
  if (doubts.some(({ why }) => why === 'damaged')) return 'artifact-changed'
  return doubts.length === 0 ? 'source-unchanged' : 'source-changed'
}

/** The saved 3D model, if it shows the board as it was read. */
export async function currentModel(board: Board<ReadableProject>, pcb: Source): Promise<Source | undefined> {
  // The PCB answers with the digest of what the caller has read, not of what lies on the disk by
  // now. If the caller read revision A, and B was saved and rendered since, the receipt names B,
  // the digest says A, and no model is returned.
  const digest = (path: string) => (path === pcb.path ? pcb.sha256 : board.digest(path))
  const state = await pictureState(board, BOARD_MODEL_PATH, { digest, text: (path) => board.text(path) })
  return state === 'source-unchanged' ? board.read(BOARD_MODEL_PATH) : undefined
}

/** The pictures of the project's boards that are missing, or show a board as it was. */
export async function outdatedPictures(
  project: ReadableProject,
): Promise<{ picture: Picture; path: string; sourceId: string; selection: BoardSourceSelection | undefined }[]> {
  const { sources, manifestSha256 } = await inspectBoardSources(project, '')
  // Gives one flat list of promises, two for each board with a saved PCB. Each resolves to no
  // entry or one, which the last flat() joins.
  const found = sources.flatMap(({ source, pcbSha256 }) => {
    if (source.location !== 'project' || !pcbSha256) return []
    const board = boardAt(project, source, manifestSha256)
    // This list stands apart from PICTURES: a picture added there is looked for here only when it
    // is named here too.
    return ([PCB_SVG_PATH, BOARD_MODEL_PATH] as const).map(async (picture) => {
      // Pictures that are unverified or were replaced stay out: nothing proves that they show this
      // board as it was.
      const isOutdated = ['missing', 'source-changed'].includes(await pictureState(board, picture))
      const { prefix, selection } = board
      return isOutdated ? [{ picture, path: prefix + picture, sourceId: source.id, selection }] : []
    })
  })
  return (await Promise.all(found)).flat()
}

async function checkState(board: Board<ReadableProject>): Promise<SharedBoard['checks']> {
  // A missing report is told before an unproven one, and both before changed sources, since
  // without a proven report there is nothing to compare with the board. If the PCB and a sheet
  // have both changed, the PCB decides: source-changed.
  const { doubts, open } = await checkStanding(board, 'drc', board.boardSource)
  const isDoubted = (why: Doubt['why'], by: string) => doubts.some((doubt) => doubt.why === why && doubt.path === by)
  if (isDoubted('missing', DRC_REPORT_PATH)) return { state: 'no-report', findingCount: null }
  if (isDoubted('unproven', DRC_REPORT_PATH)) return { state: 'unverified', findingCount: null }
  const hasSameBoard = !doubts.some(({ path }) => path === PCB_PATH)
  // The rules or the schematic are others now: then the report tells nothing of the board that is there.
  const state = !hasSameBoard ? 'source-changed' : doubts.length > 0 ? 'unverified' : 'source-unchanged'
  // An outdated report keeps its count, which then tells of the files as they were when it was
  // made.
  return { state, findingCount: open.length }
}
