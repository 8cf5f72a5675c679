import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { SavedPart } from '../../../data/accessors/saved-parts.ts'
import type { Point } from '../viewer/svg-geometry.ts'
import type { PositionTexts } from './part-positions.ts'

/** A move of a part that has not been applied yet. */
interface KeptEdit {
  /** The chosen place on the drawing. */
  point: Point
  selection: SavedPart
  texts: PositionTexts
}

type Board = Pick<BoardSourceSelection, 'sourceId'> | undefined

/** An edit outlives the view in which it was begun: whoever looks at the schematic meanwhile goes on with it afterwards. */
const edits = new Map<string, KeptEdit>()

const keyOf = (projectId: string, board: Board) => JSON.stringify([projectId, board?.sourceId])

export const keptEdit = (projectId: string, board?: Board): KeptEdit | undefined => edits.get(keyOf(projectId, board))

export function keepEdit(projectId: string, board: Board, edit: KeptEdit | null): void {
  if (edit) edits.set(keyOf(projectId, board), edit)
  else edits.delete(keyOf(projectId, board))
}
