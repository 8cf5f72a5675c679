/*
 * Decides where a click in the status table leads and whether a project has anything to check. A
 * target is a tab plus, in an assembly, the member board to select before it opens. Both functions
 * depend only on their arguments, apart from the selection helper that is called for assemblies.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { SharedBoard } from '@orvenix/model/sharing'
import { type AssemblySelection, captureAssemblySourceSelection } from '../../../data/inspections/assembly.ts'
import type { BoardTab } from '../../state/view-facts.ts'

export type StatusCell = 'design' | 'drc' | '3d'

interface StatusTarget {
  tab: BoardTab
  /** The member board to choose first. */
  selection: AssemblySelection | null
}

type StatusBoard = Pick<SharedBoard, 'id' | 'sourceState' | 'sourceAvailable'>

/** Where a value of the status table can be looked into; null where it can't. */
export function projectStatusTarget(
  projectId: string,
  { id, sourceState, sourceAvailable }: StatusBoard,
  boards: ProjectBoardSources,
  cell: StatusCell,
  previous?: AssemblySelection | null,
): StatusTarget | null {
  const row = boards.sources.find(({ source }) => source.id === id)
  // An unknown id gives no row, hence no location, and ends here too.
  if (boards.projectId !== projectId || row?.source.location !== 'project') return null
  if (row.status === 'blocked' || row.status === 'unresolved') return null
  const isSingle = boards.mode === 'single'
  // Must come before the test for availability: a board with only a schematic has no PCB
  // available, yet its design can be opened.
  if (cell === 'design' && isSingle && sourceState === 'schematic-only') return { tab: 'schematic', selection: null }
  if (!sourceAvailable || row.status !== 'available') return null
  const selection = isSingle ? null : captureAssemblySourceSelection(boards, id, previous)
  if (!isSingle && !selection) return null
  // The other two cells bear the names of their tabs.
  return { tab: cell === 'design' ? 'pcb' : cell, selection }
}

/**
 * The name must end after the listed word: renders/pcb-top.png matches because a hyphen follows,
 * renders/boards.png doesn't because of its s.
 */
const DESIGN = /\.kicad_(?:pcb|sch)$|(?:^|\/)(?:renders\/(?:board|pcb|schematic)|reports\/(?:drc|erc))(?:[./-]|$)/i

/** Whether there is nothing yet that could be checked. */
export const projectStatusIsEmpty = (files: readonly { path: string }[], mode: ProjectBoardSources['mode']): boolean =>
  mode === 'single' && !files.some(({ path }) => DESIGN.test(path.replaceAll('\\', '/')))
