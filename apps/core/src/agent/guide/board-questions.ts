import type { PcbPartPosition } from '@orvenix/model/pcb-inspection'
import { PCB_PATH } from '@orvenix/model/project-files'
import { inWorker } from '../../heavy/in-worker.ts'
import { type BoardWork, Declined, inspectParts } from './board-work.ts'
import { bulleted } from './wording.ts'

const LISTED = 30

/** Where a part stands on the saved board, and what it is. */
export const inWords = ({ ref, value, footprint, x, y, flipped }: PcbPartPosition): string =>
  `${ref} is ${value} in ${footprint}, at ${x}, ${y}${flipped ? ' on the back' : ''}.`

export async function whereIs(work: BoardWork, named: string): Promise<void> {
  const reference = named.toUpperCase()
  const { parts } = await inspectParts(work, { references: [reference] })
  if (parts.length === 0) throw new Declined(`The board has no part ${reference}.`)
  work.turn.say(parts.map(inWords).join('\n\n'))
}

export async function listParts(work: BoardWork): Promise<void> {
  const { parts, total } = await inspectParts(work, {})
  const byName = parts.toSorted((a, b) => a.ref.localeCompare(b.ref, 'en', { numeric: true }))
  const lines = byName.map(({ ref, value }) => `${ref}: ${value}`)
  work.turn.say(`Parts on the board: ${total}\n\n${bulleted(lines, LISTED, total)}`)
}

export async function boardSize({ turn, board }: BoardWork): Promise<void> {
  const pcb = await board.find(PCB_PATH)
  if (!pcb) throw new Declined(`There is no board yet: ${board.prefix}${PCB_PATH} is missing.`)
  const { size } = await inWorker('measureBoard', pcb, turn.signal)
  if (!size) throw new Declined('The board has no outline yet.')
  const inMillimetres = (length: number) => Math.round(length * 100) / 100
  turn.say(`The board is ${inMillimetres(size.width)} by ${inMillimetres(size.height)} mm.`)
}
