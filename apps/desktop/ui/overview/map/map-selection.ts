import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { AssemblySelection } from '../../../data/inspections/assembly.ts'

/** What is selected on a map: a board or a connection, as they were declared then. */
export type MapSelection =
  | { kind: 'board'; board: AssemblySelection }
  | { kind: 'link'; id: string; manifestSha256: string | null }

/** The selection in the attribute by which its tools are known. */
export const selectionKey = (selection: MapSelection): string =>
  selection.kind === 'board' ? `board:${selection.board.instanceId}` : `link:${selection.id}`

/** The card or the line of the selection. */
export const selectionSelector = (selection: MapSelection): string =>
  selection.kind === 'board'
    ? `[data-assembly-node="${selection.board.instanceId}"]`
    : `[data-assembly-link="${selection.id}"]`

export const linkIsStale = (selection: MapSelection, boards: ProjectBoardSources): boolean =>
  selection.kind === 'link' && selection.manifestSha256 !== boards.manifestSha256
