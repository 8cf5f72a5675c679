import { type KicadList, type KicadNode, q, val } from '@orvenix/common/kicad/tree'
import type { BoardScene } from '../../pcb/scene.ts'
import type { SchematicNet } from '../../schematic/schematic-nets.ts'

/** What a board calls the nets of its schematic. */
export interface BoardNets {
  /** The net that a pin is to have, by the one that its pad has. */
  netOf: (ref: string, pin: string, now?: string) => string
  /** Nets that the schematic calls otherwise now. The board follows, where it had the same name or somebody has given one. */
  renamed: ReadonlyMap<string, string>
}

const pinKey = ({ symbol, pin }: SchematicNet['pins'][number]) => `${symbol.ref} ${pin.number}`

/**
 * Finds the nets of a schematic on its board by their pins: each version of KiCad makes up names in its own way, and a board
 * keeps those that it was made with. Pins that `mayChange` don't tell to which net the others belong; parts that `takesNames` give
 * theirs the names that somebody has written on the sheet.
 */
export function boardNets(
  { parts, tracks, vias, zones }: Pick<BoardScene, 'parts' | 'tracks' | 'vias' | 'zones'>,
  { before, after }: Record<'before' | 'after', SchematicNet[]>,
  mayChange: (ref: string, pin: string) => boolean,
  takesNames: (ref: string) => boolean = () => false,
): BoardNets {
  const pads = parts.flatMap(({ ref, pads: own }) =>
    own.flatMap(({ number, net }) => (net ? [{ pin: `${ref} ${number}`, net, stays: !mayChange(ref, number) }] : [])),
  )
  const onBoard = new Map(pads.map((pad) => [pad.pin, pad]))
  const taken = new Set(pads.flatMap(({ net, stays }) => (stays ? [net] : [])))
  const found = after.map((net) => {
    const known = net.pins.flatMap((pin) => onBoard.get(pinKey(pin)) ?? [])
    const held = mostOf(known.filter(({ stays }) => stays).map((pad) => pad.net))
    return { net, known, held }
  })
  const nets = found.map(({ net, known, held }) => {
    const name = held ?? known.find((pad) => !taken.has(pad.net))?.net ?? (net.named ? net.name : free(net.name, taken))
    taken.add(name)
    return { net, name }
  })

  const earlier = new Map(before.flatMap(({ name, pins }) => pins.map((pin) => [pinKey(pin), name] as const)))
  const users = new Map<string, number>()
  for (const { name } of nets) users.set(name, (users.get(name) ?? 0) + 1)
  const renamed = new Map(
    nets.flatMap(({ net, name }): [string, string][] => {
      const was = mostOf(net.pins.flatMap((pin) => earlier.get(pinKey(pin)) ?? []))
      const isNew = was !== undefined && was !== net.name && (was === name || net.named)
      const isTaken = net.named && net.pins.some(({ symbol }) => takesNames(symbol.ref))
      return (isNew || isTaken) && name !== net.name && users.get(name) === 1 ? [[name, net.name]] : []
    }),
  )
  // No net gets the name of another that keeps its own.
  const used = new Set([...taken, ...[...tracks, ...vias, ...zones].map(({ net }) => net)])
  for (let clash: string | undefined = ''; clash !== undefined;) {
    clash = [...renamed].find(([, name]) => used.has(name) && !renamed.has(name))?.[0]
    if (clash !== undefined) renamed.delete(clash)
  }
  const names = new Map(nets.flatMap(({ net, name }) => net.pins.map((pin) => [pinKey(pin), { name, net }] as const)))
  return {
    netOf(ref, pin, now) {
      const own = names.get(`${ref} ${pin}`)
      // Older boards have no nets for pins that lead nowhere, and pads may be no pins.
      const stays = !own || (now === '' && own.net.pins.length < 2)
      return now !== undefined && (stays || !mayChange(ref, pin)) ? now : (own?.name ?? '')
    },
    renamed,
  }
}

/** What the schematic calls the nets of a board. Who looks at the board names them as that does. */
export function schematicNames({ parts }: Pick<BoardScene, 'parts'>, nets: SchematicNet[]): Map<string, string> {
  const names = new Map(nets.flatMap(({ name, pins }) => pins.map((pin) => [pinKey(pin), name] as const)))
  const found = new Map<string, string[]>()
  for (const { ref, pads } of parts) {
    for (const { number, net } of pads) {
      const name = names.get(`${ref} ${number}`)
      if (net && name !== undefined) found.set(net, [...(found.get(net) ?? []), name])
    }
  }
  return new Map([...found].map(([net, all]) => [net, mostOf(all)!]))
}

function mostOf(names: string[]): string | undefined {
  const counts = new Map<string, number>()
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1)
  return [...counts].toSorted(([, a], [, b]) => b - a)[0]?.[0]
}

function free(name: string, taken: ReadonlySet<string>): string {
  let own = name
  for (let number = 1; taken.has(own); number++) own = `${name}_${number}`
  return own
}

const NAMES_NETS = new Set<KicadNode | undefined>(['net', 'net_name', 'add_net'])

/** A board's lists with other names for some nets. What has none of them stays the same list. */
export function withNetNames<T extends KicadNode>(list: T, names: ReadonlyMap<string, string>): T {
  if (typeof list === 'string' || names.size === 0) return list
  if (NAMES_NETS.has(list[0])) {
    const last = list.at(-1)
    // Tracks know their net by its number.
    const name =
      typeof last === 'string' && (list.length > 2 || last.startsWith('"')) ? names.get(val(last)) : undefined
    return name === undefined ? list : ([...list.slice(0, -1), q(name)] as KicadList as T)
  }
  const items = list.map((item) => withNetNames(item, names))
  return items.some((item, index) => item !== list[index]) ? (items as KicadList as T) : list
}
