import { boardFeatures } from '../../case/board-features.ts'
import { plugOf } from '../../case/plugs.ts'
import type { BoardPart, BoardScene } from '../../pcb/scene.ts'

/** Sockets that look into the board, where no plug gets in, and were not there before or stood otherwise. */
export function turnedSockets(before: BoardScene, now: BoardScene): string[] {
  const poseOf = ({ uuid, ref, x, y, angle, flipped }: BoardPart) => String([uuid, ref, x, y, angle, flipped])
  const known = new Set(before.parts.map(poseOf))
  const parts = now.parts.filter((part) => {
    const plug = plugOf(part)
    return plug && plug.name !== 'memory card' && !known.has(poseOf(part))
  })
  if (parts.length === 0) return []
  const { unreached } = boardFeatures({ ...now, parts })
  return unreached.flatMap(({ ref, why }) => (why === 'inward' ? [ref] : []))
}
