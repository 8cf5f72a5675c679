import type { EnclosureDesigner } from '../design/designer.ts'
import { BoardPicker } from './board-picker.tsx'
import { BoardPositions } from './board-positions.tsx'

/** Which boards go into the case, and where they lie in it. */
export const BoardsStep = ({ designer }: { designer: EnclosureDesigner }) => (
  <>
    <BoardPicker designer={designer} />
    <BoardPositions designer={designer} />
  </>
)
