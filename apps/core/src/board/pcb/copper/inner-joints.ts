import { child, type KicadList } from '@orvenix/common/kicad/tree'
import { flag, plainText } from '../../read.ts'
import type { Copper } from './copper.ts'
import type { BoardPart } from '../scene.ts'

/** Pads of one net that their part joins inside, as wire bridges and push buttons do, by pairs. */
export function innerJoints(copper: readonly Copper[]): [Copper, Copper][] {
  const joined = new Map<BoardPart, { groupOf: (pad: string) => unknown; first: Map<string, Copper> }>()
  return copper.flatMap((pad): [Copper, Copper][] => {
    if (pad.kind !== 'pad' || pad.net === '') return []
    const { part, net } = pad
    let known = joined.get(part)
    if (!known) joined.set(part, (known = { groupOf: joinedPads(part), first: new Map() }))
    const group = known.groupOf(pad.pad.number)
    if (group === undefined) return []
    const key = JSON.stringify([group, net])
    const first = known.first.get(key)
    if (first) return [[first, pad]]
    known.first.set(key, pad)
    return []
  })
}

/** Tells pads of a part that are joined inside by what they have in common. */
function joinedPads({ node }: BoardPart): (pad: string) => string | number | undefined {
  const groups = (child(node, 'jumper_pad_groups') ?? [])
    .filter((group): group is KicadList => typeof group !== 'string')
    .map((group) => group.map(plainText))
  const areDuplicatesJoined = flag(node, 'duplicate_pad_numbers_are_jumpers')
  return (pad) => {
    const group = groups.findIndex((pads) => pads.includes(pad))
    if (group >= 0) return group
    return areDuplicatesJoined && pad !== '' ? pad : undefined
  }
}
