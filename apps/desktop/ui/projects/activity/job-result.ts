/*
 * Decides which tab shows a job's result and takes the user there. `resultPlace` picks the tab and
 * the button's label while rendering; `openResult` runs on the press, checks that the board on
 * show is the job's own and then changes the UI store. A refusal comes back as text and leaves the
 * store untouched.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { projectJobBoard, type ProjectJobRow } from '../../../data/accessors/jobs.ts'
import { captureAssemblySourceSelection } from '../../../data/inspections/assembly.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { BoardTab } from '../../state/view-facts.ts'
import { isCheck, toolOf } from './activity.ts'

/** Where the result of a job shows, and what the way there is called. */
export interface ResultPlace {
  tab: BoardTab
  label: string
}

/** Null while the job has nothing to open. */
export function resultPlace(job: ProjectJobRow, artifacts: readonly string[]): ResultPlace | null {
  return job.status === 'done' ? placeOf(job, artifacts) : null
}

/**
 * The order decides. A finished check that also saved a file leads to the checks, not to the file,
 * because `isCheck` is asked before the artifacts. A parts list with a saved file opens that file.
 */
function placeOf(job: ProjectJobRow, artifacts: readonly string[]): ResultPlace | null {
  if (job.kind.includes('route')) return { tab: 'cinema', label: 'Review routing' }
  if (isCheck(job)) return { tab: 'drc', label: 'Review checks' }
  if (artifacts.length > 0) return { tab: 'files', label: 'Open saved file' }
  if (toolOf(job) === 'bom_read') return { tab: 'bom', label: 'Open parts' }
  return /render|export|glb|video|bom_read/.test(job.kind) ? { tab: 'renders', label: 'Browse outputs' } : null
}

/**
 * Shows the result, or answers why it can't: another board's result must not stand for this one's. `boards` is undefined
 * while they are being read.
 */
export function openResult(
  job: ProjectJobRow,
  { tab }: ResultPlace,
  artifacts: readonly string[],
  boards: ProjectBoardSources | undefined,
): string | null {
  // Read from the store at the moment of the press, not subscribed to, so this can run outside a
  // component.
  const { setAssemblyBoard, setBoardTab, openProjectFile, assemblyBoardByProject } = useUiStore.getState()
  // These two tabs depend on which board is chosen, so the job's board has to be settled first.
  // The others open without this check.
  if (tab === 'cinema' || tab === 'drc') {
    if (!boards) return 'Recheck board sources before opening this task’s result.'
    const board = projectJobBoard(job)
    // A project with a single board has no members, so a job that names a member board can't be
    // matched to it.
    if (boards.mode === 'single' && board) {
      return 'This task belongs to a member-board source that is no longer declared here. Review its saved files before opening a current board result.'
    }
    if (boards.mode === 'assembly') {
      const earlier = assemblyBoardByProject[boards.projectId]
      // The manifest hash must be the same as now. A job recorded under another manifest, or
      // without a board, gets no selection and is refused.
      const isCurrent = board !== null && board.manifestSha256 === boards.manifestSha256
      const selection = isCurrent ? captureAssemblySourceSelection(boards, board.sourceId, earlier) : null
      if (!selection) {
        return 'This saved task does not establish current board ownership. Open its board from the project overview to review the current results.'
      }
      // The board is chosen before the tab changes, so the tab opens on the job's own board.
      setAssemblyBoard(selection)
    }
  }
  if (tab === 'files' && artifacts[0] !== undefined) openProjectFile(artifacts[0])
  else setBoardTab(tab)
  return null
}
