import type { Copper } from './copper.ts'

export type PadCopper = Extract<Copper, { kind: 'pad' }>

/** Two pads of a net that copper doesn't join yet. */
export interface Connection {
  net: string
  from: PadCopper
  to: PadCopper
}

/**
 * The ratsnest: the shortest connections that would make every net whole, a minimum spanning tree (Prim) over what hangs
 * together by now. `joined` knows which copper touches which. Nets with many loose pads take long, so it gives nothing after
 * each pad and its caller can pause.
 */
export function* missingConnections(
  copper: readonly Copper[],
  joined: { find: (pad: PadCopper) => unknown },
): Generator<undefined, Connection[]> {
  const nets = new Map<string, PadCopper[]>()
  for (const pad of copper) {
    if (pad.kind !== 'pad' || pad.net === '') continue
    const known = nets.get(pad.net)
    if (known) known.push(pad)
    else nets.set(pad.net, [pad])
  }
  const missing: Connection[] = []
  for (const [net, pads] of nets) {
    // The nearest pad of another group joins what is reached already, until nothing is left.
    let reached = pads.filter((pad) => joined.find(pad) === joined.find(pads[0] as PadCopper))
    let others = pads.filter((pad) => !reached.includes(pad)).map((to) => ({ to, ...nearest(to, reached) }))
    while (others.length > 0) {
      const next = others.reduce((best, other) => (other.distance < best.distance ? other : best))
      missing.push({ net, from: next.from, to: next.to })
      reached = others.flatMap(({ to }) => (joined.find(to) === joined.find(next.to) ? [to] : []))
      others = others
        .filter(({ to }) => !reached.includes(to))
        .map((other) => {
          const found = nearest(other.to, reached)
          return found.distance < other.distance ? { to: other.to, ...found } : other
        })
      yield
    }
  }
  return missing
}

function nearest({ pad }: PadCopper, among: PadCopper[]): { from: PadCopper; distance: number } {
  let [from, distance] = [among[0] as PadCopper, Infinity]
  for (const candidate of among) {
    const found = Math.hypot(candidate.pad.x - pad.x, candidate.pad.y - pad.y)
    if (found < distance) [from, distance] = [candidate, found]
  }
  return { from, distance }
}
