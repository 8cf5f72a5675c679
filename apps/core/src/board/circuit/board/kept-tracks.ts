/*
 * Decides which tracks and vias stay, take another net or go when the parts of a board change.
 * Pieces whose ends meet on a layer form a group, and the pads under those ends tell which nets it
 * reaches. A group on a pad of a part that is not in `before` takes the net of that pad; others
 * keep theirs. Pads of `added` join no group and only push out what is too near.
 */
import { geometry } from '@orvenix/common/kicad/footprint'
import { pose, worldPoint } from '@orvenix/common/kicad/pose'
import { child, type KicadList, type KicadNode, num, q, val } from '@orvenix/common/kicad/tree'
import { polygonDistance } from '@orvenix/common/polygons'
import { Groups } from '../../groups.ts'

type Point = [x: number, y: number]

interface Pad {
  net: string
  at: Point
  /** Degrees on the board. */
  angle: number
  size: Point
  layers: string[]
}

/** In millimetres. */
const CLEARANCE = 0.2

const isCopper = (item: KicadNode): item is KicadList =>
  typeof item !== 'string' && ['segment', 'arc', 'via'].includes(String(item[0]))

/**
 * Tracks take the net of the pads that they lead to; those that join pads of several nets now are lifted, and what is left of
 * nets that had pads `before`. Where no part has changed since then, tracks stay as they are; under parts that are `added`,
 * only those go that lie in their way.
 */
export function withoutWrongTracks(
  items: KicadNode[],
  added: KicadList[],
  before: KicadList[],
  netOf: (net: string) => KicadList,
): { items: KicadNode[]; lifted: number } {
  const tracks = items.filter(isCopper)
  if (tracks.length === 0) return { items: [...items, ...added], lifted: 0 }
  const groups = new Groups<string>()
  const ends = (track: KicadList): [Point, string[]][] =>
    track[0] === 'via'
      ? [
          [
            [num(track, 'at'), num(track, 'at', 2)],
            ['F.Cu', 'B.Cu', ...(child(track, 'layers') ?? []).slice(1).map(val)],
          ],
        ]
      : ['start', 'end'].map((head) => [[num(track, head), num(track, head, 2)], [val(child(track, 'layer')?.[1])]])
  // Whole micrometres, so that ends that differ by rounding still meet: 10.0004 and 10 both give
  // 10000. A track that ends halfway along another shares no key with it.
  const key = ([x, y]: Point, layer: string) => `${Math.round(x * 1000)},${Math.round(y * 1000)},${layer}`
  const indices = new Map(tracks.map((track, index) => [track, index]))
  const idOf = (track: KicadList) => `track ${indices.get(track)}`
  for (const track of tracks)
    for (const [at, layers] of ends(track)) for (const layer of layers) groups.join(idOf(track), key(at, layer))

  const parts = items.filter((item): item is KicadList => typeof item !== 'string' && item[0] === 'footprint')
  // Parts are told apart by identity: a footprint list that was rebuilt counts as new, even with
  // the same content.
  const known = new Set(before)
  const pads = parts.flatMap((part) => padsOf(part).map((pad) => ({ ...pad, isNew: !known.has(part) })))
  const newPads = added.flatMap(padsOf)
  const gone = new Set(before.flatMap(padsOf).map(({ net }) => net))
  for (const { net } of [...pads, ...newPads]) gone.delete(net)
  // Goes through netOf, because the tracks are compared by the name that the board uses.
  const dead = new Set([...gone].flatMap((net) => (net ? [val(netOf(net)[1])] : [])))
  const nets = new Map<string, Set<string>>()
  const touched = new Set<string>()
  for (const track of tracks) {
    for (const [at, layers] of ends(track)) {
      for (const pad of pads) {
        if (!isOn(at, pad) || !layers.some((layer) => pad.layers.includes(layer))) continue
        const group = groups.find(idOf(track))
        if (pad.isNew) touched.add(group)
        nets.set(group, (nets.get(group) ?? new Set()).add(pad.net))
      }
    }
  }
  const kept = items.flatMap((item): KicadNode[] => {
    if (!isCopper(item)) return [item]
    const group = groups.find(idOf(item))
    const reached = nets.get(group)
    const [only] = reached ?? []
    const own = child(item, 'net') ?? ['net', q('')]
    // A touched group that reaches pads of nets A and B goes; untouched, the same group stays. An
    // untouched one goes only if it reaches no pad and its net has lost all of its own.
    const isLeft = touched.has(group) ? reached?.size !== 1 : !reached && dead.has(val(own[1]))
    // A pin that leads nowhere has a net of its own, too.
    if (isLeft || (touched.has(group) && (!only || only.startsWith('unconnected-')))) return []
    const net = touched.has(group) && only ? netOf(only) : own
    // Drops this piece alone: the rest of its group may stay. It is compared by the net it is
    // about to get, not by its old one.
    if (newPads.some((pad) => val(netOf(pad.net)[1]) !== val(net[1]) && isInWay(item, pad))) return []
    return val(own[1]) === val(net[1]) ? [item] : [item.map((entry) => (entry[0] === 'net' ? net : entry))]
  })
  return { items: [...kept, ...added], lifted: items.length - kept.length }
}

/** Whether a track comes too near to a pad. */
function isInWay(track: KicadList, pad: Pad): boolean {
  // A via counts as being on whatever copper layers the pad has.
  const layers = track[0] === 'via' ? pad.layers : [val(child(track, 'layer')?.[1])]
  if (!layers.some((layer) => pad.layers.includes(layer))) return false
  const points = ['at', 'start', 'mid', 'end'].flatMap((head): Point[] =>
    child(track, head) ? [[num(track, head), num(track, head, 2)]] : [],
  )
  const [right, down] = [pad.size[0] / 2, pad.size[1] / 2]
  const corners = [
    [-right, -down],
    [right, -down],
    [right, down],
    [-right, down],
  ].map(([x = 0, y = 0]) => worldPoint({ x: pad.at[0], y: pad.at[1], angle: pad.angle }, x, y))
  // Measured from the middle line: a track 0.25 mm wide needs 0.125 + 0.2 = 0.325 mm to the edge
  // of the pad.
  const reach = (num(track, 'width') || num(track, 'size')) / 2 + CLEARANCE
  return points.some((point) => isOn(point, pad)) || polygonDistance(points, corners) < reach
}

/**
 * Turns the offset back by the angle of the pad, then compares with half its size, edges included.
 * On a pad of 2 by 1 mm turned by 90 degrees, a point 0.9 mm below its centre is on it. Every
 * shape counts as its full rectangle.
 */
function isOn([x, y]: Point, { at, angle, size }: Pad): boolean {
  const [right, down] = worldPoint({ x: 0, y: 0, angle: -angle }, x - at[0], y - at[1])
  return Math.abs(right) <= size[0] / 2 && Math.abs(down) <= size[1] / 2
}

function padsOf(node: KicadList): Pad[] {
  const at = pose(node)
  return geometry(node).pads.map(({ x, y, w, h, angle, net, node: pad }) => {
    const layers = (child(pad, 'layers') ?? []).slice(1).map(val)
    // The wildcard stands for the two outer layers only. A pad without copper gets an empty list
    // and so matches no track.
    const copper = layers.includes('*.Cu') ? ['F.Cu', 'B.Cu'] : layers.filter((layer) => layer.endsWith('.Cu'))
    return { net, at: worldPoint(at, x, y), angle: at.angle + angle, size: [w, h], layers: copper }
  })
}
