import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { usePartCore } from '../../../data/accessors/saved-parts.ts'
import { createPartEdit } from './part-edit.ts'

interface Options {
  projectId: string
  board: BoardSourceSelection | undefined
}

/** For other views of a board: gives the function that shows the tools for a part on the board's drawing. */
export function useOpenPart({ projectId, board }: Options): (reference: string) => void {
  const core = usePartCore()
  return (reference) => void createPartEdit({ core, projectId, board }).openPart(reference)
}
