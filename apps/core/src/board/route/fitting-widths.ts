import type { BoardPad } from '../pcb/pads.ts'
import type { DesignRules, NetClass } from '../pcb/rules.ts'
import { type BoardScene, smallerVias, type Via } from '../pcb/scene.ts'

export interface FittingWidths {
  /** Rules by which every net can reach its pads. */
  rules: DesignRules
  /** The nets whose tracks are to be wider than that, where there is room. */
  wider: Map<string, number>
}

/**
 * A track for much current is wider than the pins of a chip are apart: it begins narrow there, and is widened once it lies. None
 * gets narrower than the usual ones, or than the designer's own. Where pads all around leave no room for a usual via, it is as
 * small as one of the designer's own.
 */
export function fittingWidths(scene: BoardScene, rules: DesignRules): FittingWidths {
  const { nets, parts, tracks } = scene
  const vias = fittingVias(scene, rules)
  const drawn = tracks.reduce((least, { width }) => Math.min(least, width), Infinity)
  const usual = Math.min(rules.of('').trackWidth, Math.max(rules.leastTrack, drawn))
  const wider = new Map<string, number>()
  const fitting = new Map<string, NetClass>()
  const byWidth = new Map<string, NetClass>()
  for (const net of nets) {
    const own = rules.of(net)
    const via = vias.get(net)
    if (net === '' || (own.trackWidth <= usual && !via)) continue
    const rooms = parts.flatMap(({ pads }) =>
      pads.map((pad) => (pad.net === net ? roomAt(pad, pads, own.clearance) : Infinity)),
    )
    const width = Math.min(own.trackWidth, Math.max(usual, Math.floor((Math.min(...rooms) - 0.02) * 20) / 20))
    if (width === own.trackWidth && !via) continue
    // Nets of one class share their rules, and with these what the router knows of the ground.
    const fit = { ...own, trackWidth: width, ...(via && { viaSize: via.size, viaDrill: via.drill }) }
    const key = JSON.stringify(fit)
    const shared = byWidth.get(key) ?? fit
    byWidth.set(key, shared)
    fitting.set(net, shared)
    if (width < own.trackWidth) wider.set(net, own.trackWidth)
  }
  return { rules: { ...rules, of: (net) => fitting.get(net) ?? rules.of(net) }, wider }
}

/** In millimetres: pads farther away leave room for any via. */
const FAR = 2

/** For nets without areas that begin among the balls of a chip: the largest of the designer's own vias that fit there. */
function fittingVias(scene: BoardScene, rules: DesignRules): Map<string, Via> {
  const found = new Map<string, Via>()
  const own = smallerVias(scene, Infinity)
  const smallest = own[0]?.size ?? Infinity
  const filled = new Set(scene.zones.map(({ net }) => net))
  for (const { pads } of scene.parts) {
    for (const { x, y, net, width, height } of pads) {
      const { viaSize, clearance } = rules.of(net)
      if (net === '' || filled.has(net) || smallest >= viaSize) continue
      const aslant = pads.flatMap((other) => {
        const [right, down] = [other.x - x, other.y - y]
        const distance = Math.hypot(right, down)
        const isAslant = distance < FAR && Math.min(Math.abs(right), Math.abs(down)) > distance / 4
        return isAslant ? [{ distance, corner: `${right > 0} ${down > 0}` }] : []
      })
      if (new Set(aslant.map(({ corner }) => corner)).size < 4) continue
      const room = Math.min(...aslant.map(({ distance }) => distance)) - Math.max(width, height) - 2 * clearance
      const via = room < viaSize ? own.findLast(({ size }) => size <= room) : undefined
      if (via && via.size < (found.get(net)?.size ?? Infinity)) found.set(net, via)
    }
  }
  return found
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
