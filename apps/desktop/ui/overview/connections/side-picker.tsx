/*
 * Offers two selects for one side of the pair, the board and a part on it, and hands each choice
 * to the shared connections state. Whether a chosen part becomes the source or the target depends
 * on which side is the source at that moment.
 */
import { sortedBoardParts } from '@orvenix/model/pin-map'
import { useMemo } from 'react'
import { Select } from '../../kit/fields/field.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { BoardOptions } from '../pairs/board-options.tsx'
import type { SideName } from './connection-choice.ts'
import type { Connections } from './use-connections.ts'

/** Chooses the board of a side, and a part on it, without a pointer. */
export function SidePicker({ connections, side }: { connections: Connections; side: SideName }) {
  const { boards, choice, views, busy, sourceSide } = connections
  const name = side === 'left' ? 'Left' : 'Right'
  // Undefined until the board's data is there, which also disables the part select. The empty
  // fallback stays inside the memo, so its dependency doesn't change on each render.
  const parts = views[side].data?.parts
  const sorted = useMemo(() => sortedBoardParts(parts ?? []), [parts])
  // A part becomes the source on the source side, and on either side while no source is chosen:
  // with the left as an empty source side, picking J2 on the right starts from J2. Otherwise it
  // becomes the target. Emptying the source side clears the whole choice, emptying the other only
  // the target.
  const choosePart = (ref: string) => {
    if (ref && (side === sourceSide || choice.refs[sourceSide] === null)) connections.chooseSource(side, ref)
    else if (ref) connections.chooseTarget(ref)
    else if (side === sourceSide) connections.clear()
    else connections.chooseTarget(null)
  }
  return (
    <>
      <Tooltip text={choice.boards[side] ?? undefined} className="min-w-0 flex-1">
        <Select
          size="sm"
          className="w-full"
          aria-label={`${name} board`}
          disabled={busy}
          value={choice.boards[side] ?? ''}
          onChange={({ target }) => connections.changeBoard(side, target.value)}
        >
          <BoardOptions boards={boards} chosen={choice.boards[side]} />
        </Select>
      </Tooltip>
      <Select
        size="sm"
        className="w-auto min-w-0 flex-1"
        aria-label={`${name} part`}
        disabled={busy || !parts}
        value={choice.refs[side] ?? ''}
        onChange={({ target }) => choosePart(target.value)}
      >
        <option value="">Choose part…</option>
        {sorted.map(({ ref, value }) => (
          <option key={ref} value={ref}>
            {value ? `${ref} · ${value}` : ref}
          </option>
        ))}
      </Select>
    </>
  )
}
