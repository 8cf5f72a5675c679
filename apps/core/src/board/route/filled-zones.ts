import { type Copper, isTeardrop } from '../pcb/copper/copper.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { flatten } from '../shapes.ts'
import type { RoutingGround } from './ground.ts'
import type { Net } from './nets.ts'
import type { Node } from './path-search.ts'

/** In millimetres: how far the spokes reach by which a pad hangs in a filled zone. */
const SPOKES_ROOM = 1

/** The filled zones of a board, on which ways of their nets can end. */
export class FilledZones {
  /** The nodes around pads that lie in a filled zone of their net. */
  readonly spokes: Uint8Array
  readonly #scene: BoardScene
  readonly #ground: RoutingGround
  /** The net whose zone fills a node. */
  readonly #nets: Int32Array

  /** Also notes in each net where its zones are. */
  constructor(scene: BoardScene, ground: RoutingGround, netOf: (name: string) => Net) {
    this.#scene = scene
    this.#ground = ground
    const { grid, layers } = ground
    this.#nets = new Int32Array(grid.size * layers.length)
    this.spokes = new Uint8Array(grid.size * layers.length)
    const inner = scene.copper.slice(1, -1)
    for (const zone of scene.zones.toSorted((a, b) => a.priority - b.priority)) {
      if (!zone.net || zone.keepout.length > 0 || isTeardrop(zone)) continue
      const net = netOf(zone.net)
      for (const fill of zone.fills) {
        if (!inner.includes(fill.layer)) continue
        const plane = (net.plane ??= new Uint8Array(grid.size))
        grid.visitInside([flatten(fill.points)], (cell) => (plane[cell] = 1))
      }
      for (const [layer, name] of layers.entries()) {
        const fills = inner.includes(name) ? [] : zone.fills.filter((fill) => fill.layer === name)
        if (fills.length === 0) continue
        net.zoneLayer = Math.max(net.zoneLayer ?? 0, layer)
        const contours = fills.map(({ points }) => flatten(points))
        grid.visitInside(contours, (cell) => (this.#nets[layer * grid.size + cell] = net.id))
        for (const pad of net.copper) {
          if (pad.kind !== 'pad' || !pad.pad.layers.includes(name)) continue
          for (const outline of pad.outlines) {
            grid.visitNear(outline, SPOKES_ROOM, (cell) => (this.spokes[layer * grid.size + cell] = 1))
          }
        }
      }
    }
  }

  /** Whether a node lies in a filled zone of a net, on the layer that counts for it. */
  fills(node: Node, net: Net): boolean {
    return Math.floor(node / this.#ground.grid.size) === net.zoneLayer && this.#nets[node] === net.id
  }

  /** Tells the filled areas of a net to which ways can lead. */
  isReachable({ zoneLayer, plane }: Net): (item: Copper) => boolean {
    const layer = zoneLayer === undefined ? undefined : this.#ground.layers[zoneLayer]
    const inner = this.#scene.copper.slice(1, -1)
    return (item) =>
      item.kind === 'zone' &&
      !isTeardrop(item.zone) &&
      (item.fill.layer === layer || (plane !== undefined && inner.includes(item.fill.layer)))
  }
}
