import { type InspectedBoardSource, ReceiptBoardSource } from '@orvenix/model/assembly'
import { BOARD_MODEL_PATH, DRC_REPORT_PATH } from '@orvenix/model/project-files'
import { BOARD_MODEL_REVISION_PATH, BoardModelRevision, PcbCheckSourceReceipt } from '@orvenix/model/receipts'
import type { ProjectShareSnapshot, SharedBoard } from '@orvenix/model/sharing'
import * as z from 'zod'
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
  if (source.location !== 'project' || status === 'blocked') {
    const checks = { state: 'unavailable' as const, findingCount: null }
    return { ...about, sourceState: 'unavailable', modelState: 'unavailable', checks }
  }
  const selection = manifestSha256 === null ? undefined : { sourceId: source.id, manifestSha256 }
  const board = new Board(project, source.directory, selection)
  return {
    ...about,
    sourceState: pcbSha256 ? 'pcb' : schematicPath ? 'schematic-only' : 'missing',
    modelState: await modelState(board, pcbSha256),
    checks: await checkState(board, pcbSha256),
  }
}

/** Whether the saved 3D model shows the board as it is. */
export async function modelState(
  board: Board<ReadableProject>,
  pcbSha256: string | undefined,
): Promise<SharedBoard['modelState']> {
  const path = board.prefix + BOARD_MODEL_PATH
  if (!(await board.project.find(path))) return 'no-model'
  const receipt = await board.findRecord(BOARD_MODEL_REVISION_PATH, BoardModelRevision.extend(OWNER))
  if (!receipt || !isOwn(board, receipt)) return 'unverified'
  if (receipt.artifactSha256 !== (await board.project.sha256(path))) return 'artifact-changed'
  return receipt.sourceSha256 === pcbSha256 ? 'source-unchanged' : 'source-changed'
}

/** The saved 3D model, if it shows the board as it is. */
export const currentModel = async (board: Board<ReadableProject>, pcbSha256: string): Promise<Source | undefined> =>
  (await modelState(board, pcbSha256)) === 'source-unchanged' ? board.read(BOARD_MODEL_PATH) : undefined

async function checkState(
  board: Board<ReadableProject>,
  pcbSha256: string | undefined,
): Promise<SharedBoard['checks']> {
  if (!(await board.project.find(board.prefix + DRC_REPORT_PATH))) return { state: 'no-report', findingCount: null }
  const report = await board.findRecord(DRC_REPORT_PATH, Report)
  if (!report || !isOwn(board, report)) return { state: 'unverified', findingCount: null }
  return {
    state: report.pcbRevision.sha256 === pcbSha256 ? 'source-unchanged' : 'source-changed',
    findingCount: report.violations.length + report.unconnected_items.length + report.schematic_parity.length,
  }
}

/** Outputs of a member name their board; those of the board at the root name none. */
const OWNER = { boardSource: ReceiptBoardSource.optional() }
const Findings = z.array(z.unknown()).default([])
const Report = PcbCheckSourceReceipt.extend({
  ...OWNER,
  violations: Findings,
  unconnected_items: Findings,
  schematic_parity: Findings,
})

function isOwn(board: Board<ReadableProject>, { boardSource: named }: { boardSource?: ReceiptBoardSource }): boolean {
  const { boardSource: own } = board
  return (
    named?.projectId === own?.projectId &&
    named?.sourceId === own?.sourceId &&
    named?.manifestSha256 === own?.manifestSha256
  )
}
