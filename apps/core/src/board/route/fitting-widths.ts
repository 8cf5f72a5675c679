import type { BoardPad } from '../pcb/pads.ts'
import type { DesignRules, NetClass } from '../pcb/rules.ts'
import type { BoardScene } from '../pcb/scene.ts'

export interface FittingWidths {
  /** Rules by which every net can reach its pads. */
  rules: DesignRules
  /** The nets whose tracks are to be wider than that, where there is room. */
  wider: Map<string, number>
}

/**
 * A track for much current is wider than the pins of a chip are apart: it begins narrow there, and is widened once it lies. None
 * gets narrower than the usual ones, or than the designer's own.
 */
export function fittingWidths({ nets, parts, tracks }: BoardScene, rules: DesignRules): FittingWidths {
  const drawn = tracks.reduce((least, { width }) => Math.min(least, width), Infinity)
  const usual = Math.min(rules.of('').trackWidth, Math.max(rules.leastTrack, drawn))
  const wider = new Map<string, number>()
  const fitting = new Map<string, NetClass>()
  const byWidth = new Map<string, NetClass>()
  for (const net of nets) {
    const own = rules.of(net)
    if (net === '' || own.trackWidth <= usual) continue
    const rooms = parts.flatMap(({ pads }) =>
      pads.map((pad) => (pad.net === net ? roomAt(pad, pads, own.clearance) : Infinity)),
    )
    const width = Math.max(usual, Math.floor((Math.min(...rooms) - 0.02) * 20) / 20)
    if (width >= own.trackWidth) continue
    // Nets of one class share their rules, and with these what the router knows of the ground.
    const key = JSON.stringify([own, width])
    const narrow = byWidth.get(key) ?? { ...own, trackWidth: width }
    byWidth.set(key, narrow)
    fitting.set(net, narrow)
    wider.set(net, own.trackWidth)
  }
  return { rules: { ...rules, of: (net) => fitting.get(net) ?? rules.of(net) }, wider }
}

/** How wide a track may be that ends in the middle of a pad. */
export function roomAt(pad: BoardPad, pads: BoardPad[], clearance: number): number {
  const gaps = pads.flatMap((other) => {
    if (other.net === pad.net && other.net !== '') return []
    const isUpright = Math.round(other.angle / 90) % 2 !== 0
    const [width, height] = isUpright ? [other.height, other.width] : [other.width, other.height]
    return [Math.max(Math.abs(other.x - pad.x) - width / 2, Math.abs(other.y - pad.y) - height / 2)]
  })
  return 2 * (Math.min(...gaps) - clearance)
}
