import { type PcbPartPosition, PcbPlacementResult } from '@orvenix/model/pcb-inspection'
import { type BoardWork, Declined, inspectParts } from './board-work.ts'

/** Puts a part where `change` says, and tells what that has left of the copper around it. */
export async function place(
  { turn: { say, ask }, ...work }: BoardWork,
  named: string | undefined,
  change: (part: PcbPartPosition) => PcbPartPosition,
): Promise<void> {
  const reference = (named ?? (await ask('Which part?'))).trim().toUpperCase()
  const { revision, parts } = await inspectParts(work, { references: [reference] })
  const [part] = parts
  if (!part) throw new Declined(`The board has no part ${reference}.`)
  const { x, y, rotation } = change(part)
  const placements = [{ reference, position: { x, y }, rotation }]
  const placed = PcbPlacementResult.parse(
    await work.call('pcb_place', { placements, staleCopper: 'keep', expectedSourceSha256: revision }),
  )
  const { staleCount = 0, shortedCount = 0 } = placed.staleCopper[reference] ?? {}
  say(`${reference} is at ${x}, ${y} now, at an angle of ${rotation}°.`)
  if (staleCount > 0) say(` Tracks that no longer reach it: ${staleCount}.`)
  if (shortedCount > 0) say(` Copper of other nets that it touches: ${shortedCount}.`)
}

const WAYS: Record<string, [x: number, y: number]> = { left: [-1, 0], right: [1, 0], up: [0, -1], down: [0, 1] }

export function move(work: BoardWork, reference: string | undefined, distance: number, direction: string) {
  const [x, y] = WAYS[direction] ?? [0, 0]
  const exact = (value: number) => Math.round(value * 1e6) / 1e6
  return place(work, reference, (part) => ({
    ...part,
    x: exact(part.x + x * distance),
    y: exact(part.y + y * distance),
  }))
}

export const rotate = (work: BoardWork, reference: string | undefined, angle: number) =>
  place(work, reference, (part) => ({ ...part, rotation: (((part.rotation + angle) % 360) + 360) % 360 }))
