import type { BoardComment, CommentAnchor } from '@orvenix/model/comments'
import { commentMillimetrePoint } from '../../drawings/pins/comment-anchors.ts'

/** Which comments are listed, and the word for each choice. */
export const COMMENT_FILTERS = { active: 'Active', resolved: 'Resolved', all: 'All' }
export type CommentFilter = keyof typeof COMMENT_FILTERS

export const passesFilter = ({ status }: BoardComment, filter: CommentFilter): boolean =>
  filter === 'all' || (status === 'resolved') === (filter === 'resolved')

/** Which drawings show pins: an assembly has a schematic for each board, but none that shows them. */
export const hasPinOnDrawing = ({ view }: CommentAnchor, isAssembly: boolean): boolean =>
  view === 'pcb' || (view === 'schematic' && !isAssembly)

/** Whether nobody can tell where on the board the pin is: it was placed on a drawing whose units aren't the board's. */
export const hasUnverifiedOrigin = (anchor: CommentAnchor): boolean =>
  anchor.view === 'pcb' && (anchor.x !== undefined || anchor.y !== undefined) && !commentMillimetrePoint(anchor)
