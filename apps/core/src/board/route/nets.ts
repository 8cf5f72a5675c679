import { Groups } from '../groups.ts'
import type { Connection, PadCopper } from '../pcb/copper/connections.ts'
import type { Copper } from '../pcb/copper/copper.ts'
import type { NetClass } from '../pcb/rules.ts'
import type { Wire } from './wires.ts'

/** A net while it is routed. */
export interface Net {
  /** What the grid's cells hold for it. */
  id: number
  name: string
  class: NetClass
  /** What it had before, its pads included, and what of that hangs together. */
  copper: Copper[]
  joined: Groups<Copper>
  links: Link[]
  /** The outer layer on which a filled zone reaches most of its pads. */
  zoneLayer?: number
  /** The cells over which inner layers are filled with its copper, so that a via reaches it. */
  plane?: Uint8Array
}

/** A connection to be laid. Without `to` it leads to the net's filled zone. */
export interface Task {
  net: Net
  from: PadCopper
  to?: PadCopper
}

/** A connection that is laid. */
export interface Link extends Wire {
  task: Task
}

/** Everything that hangs together with a pad by now. */
export function groupOf(net: Net, pad: PadCopper): { copper: Copper[]; links: Link[]; reachesZone: boolean } {
  const groups = new Groups<Copper | Net>()
  for (const item of net.copper) groups.join(item, net.joined.find(item))
  for (const { task } of net.links) groups.join(task.from, task.to ?? net)
  const group = groups.find(pad)
  return {
    copper: net.copper.filter((item) => groups.find(item) === group),
    links: net.links.filter(({ task }) => groups.find(task.from) === group),
    reachesZone: groups.find(net) === group,
  }
}

export function isJoined({ net, from, to }: Task): boolean {
  const group = groupOf(net, from)
  return to ? group.copper.includes(to) : group.reachesZone
}

/** What has to be laid for the missing connections of a net. `isZone` tells the filled areas that can be reached. */
export function tasksOf(net: Net, missing: Connection[], isZone: (item: Copper) => boolean): Task[] {
  const reaching = new Set(net.copper.filter(isZone).map((item) => net.joined.find(item)))
  const hasZone = net.zoneLayer !== undefined || net.plane !== undefined
  return missing.flatMap(({ from, to }): Task[] => {
    const apart = [from, to].filter((pad) => !reaching.has(net.joined.find(pad)))
    // Each pad finds its own way to a filled zone, but two pieces of one have to be joined like pads.
    if (!hasZone || apart.length === 0) return [{ net, from, to }]
    return apart.map((pad) => {
      reaching.add(net.joined.find(pad))
      return { net, from: pad }
    })
  })
}

/** Short connections come first: they have the least choice. */
export function shortestFirst(tasks: Task[]): Task[] {
  const length = ({ from, to }: Task) => (to ? Math.hypot(from.pad.x - to.pad.x, from.pad.y - to.pad.y) : 0)
  return tasks.toSorted((a, b) => length(a) - length(b))
}
