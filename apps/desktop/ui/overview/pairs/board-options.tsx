import type { ProjectBoard } from '@orvenix/model/board-workspace'
import { boardPickerLabel } from './part-lines.ts'

interface Props {
  boards: readonly ProjectBoard[]
  chosen: string | null
}

/**
 * The boards of the project, in a choice. One whose file has gone stays for as long as it is chosen: the browser would show
 * another board in its place, which then couldn't be chosen any more.
 */
export const BoardOptions = ({ boards, chosen }: Props) => (
  <>
    {chosen !== null && !boards.some(({ path }) => path === chosen) && (
      <option value={chosen} disabled>
        {chosen}
      </option>
    )}
    {boards.map((board) => (
      <option key={board.path} value={board.path}>
        {boardPickerLabel(board, boards)}
      </option>
    ))}
  </>
)
