import { round } from '@orvenix/common/kicad/tree'

import { apart, bounds, encloses, overlap, type Point } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { type Body, closePairs, type ClosePair } from '../pcb/close-pairs.ts'
import { missingConnections } from '../pcb/connections.ts'
import { areOne, boardCopper, clearanceBetween, type Copper, ownClearance } from '../pcb/copper.ts'
import type { Finding, FindingItem } from './findings.ts'
import { Groups } from '../groups.ts'
import type { DesignRules } from '../pcb/rules.ts'
import { boardAreas, type BoardPart, type BoardScene } from '../pcb/scene.ts'

/** The rules that `checkPcb` knows, as KiCad names them. */
export const PCB_RULES = [
  'clearance',
  'shorting_items',
  'copper_edge_clearance',
  'courtyards_overlap',
  'invalid_outline',
  'footprint_off_board',
  'unconnected_items',
]

export interface PcbFindings {
  violations: Finding[]
  unconnected: Finding[]
}

type Edge = Body & { kind: 'edge' }

/** In millimetres. Curves are stored as short lines, which lie beside them by less than this. */
const TOLERANCE = 6e-3

/** Checks a board against its design rules. It gives nothing now and then, so that its caller can pause. */
export function* checkPcb(scene: BoardScene, rules: DesignRules): Generator<undefined, PcbFindings> {
  const copper = boardCopper(scene).filter((item) => item.kind !== 'drawing' || !item.part)
  const edges = scene.outline.loops.map((loop): Edge => {
    return {
      kind: 'edge',
      layers: -1,
      outlines: [{ points: [...loop, ...loop.slice(0, 1)], radius: 0, filled: false }],
    }
  })
  const joined = new Groups<Copper>()
  const violations: Finding[] = []
  const limit = Math.max(rules.largestClearance, rules.edgeClearance, ...copper.map(ownClearance))
  for (const pair of closePairs<Copper | Edge>([...edges, ...copper], limit)) {
    const finding = pair && judge(pair, rules, joined)
    if (finding) violations.push(finding)
    yield
  }
  violations.push(...outlineFindings(scene), ...partFindings(scene))
  const missing = yield* missingConnections(copper, joined)
  return {
    violations,
    unconnected: missing.map(({ from, to }) => ({
      type: 'unconnected_items',
      severity: 'error',
      description: 'Missing connection between items',
      items: [from, to].map((pad) => itemOf(pad)),
    })),
  }
}

/** Two pieces of copper of one net are joined when they touch; any others need room between them. */
function judge(
  { a, b, gap, at }: ClosePair<Copper | Edge>,
  rules: DesignRules,
  joined: Groups<Copper>,
): Finding | undefined {
  if (a.kind === 'edge' || b.kind === 'edge') {
    const copper = [a, b].find((item): item is Copper => item.kind !== 'edge')
    if (!copper || gap > rules.edgeClearance - TOLERANCE) return undefined
    const description = `Board edge clearance violation (${inWords(rules.edgeClearance, gap)})`
    return { type: 'copper_edge_clearance', severity: 'error', description, items: [itemOf(copper, at)] }
  }
  if (areOne(a, b)) {
    if (gap === 0) joined.join(a, b)
    return undefined
  }
  const items = [itemOf(a, at), itemOf(b, at)]
  if (gap === 0) {
    const nets = [a.net, b.net].map((net) => net || '<no net>').join(' and ')
    return { type: 'shorting_items', severity: 'error', description: `Items shorting two nets (${nets})`, items }
  }
  const required = clearanceBetween(a, b, rules)
  if (gap > required - TOLERANCE) return undefined
  return { type: 'clearance', severity: 'error', description: `Clearance violation (${inWords(required, gap)})`, items }
}

const inWords = (required: number, gap: number) => `required ${round(required)} mm; actual ${round(gap, 3)} mm`

function itemOf(copper: Copper, at?: Point): FindingItem {
  const net = `[${copper.net || '<no net>'}]`
  const place = (x: number, y: number) => ({ pos: { x: round(x), y: round(y) } })
  switch (copper.kind) {
    case 'pad': {
      const { pad, part } = copper
      const side = pad.hole ? '' : ` on ${pad.layers.find((layer) => layer.endsWith('.Cu'))}`
      return { description: `Pad ${pad.number} ${net} of ${part.ref}${side}`, ...place(pad.x, pad.y) }
    }
    case 'via':
      return { description: `Via ${net}`, ...place(copper.via.x, copper.via.y) }
    case 'track':
      return { description: `Track ${net} on ${copper.track.layer}`, ...place(...nearestPoint(copper, at)) }
    case 'zone':
      return { description: `Zone ${net} on ${copper.fill.layer}`, ...place(...nearestPoint(copper, at)) }
    case 'drawing':
      return { description: `Drawing on ${copper.layer}`, ...place(...nearestPoint(copper, at)) }
  }
}

/** Long pieces are shown where something is wrong with them. */
const nearestPoint = ({ outlines }: Copper, at?: Point): Point => at ?? outlines[0]?.points[0] ?? [0, 0]

function outlineFindings({ outline, box }: BoardScene): Finding[] {
  if (outline.loops.length > 0 && outline.open === 0) return []
  const description = outline.open > 0 ? "The board's outline is not closed" : 'The board has no outline'
  const item = { description: OUTLINE_LAYER, pos: { x: round(box.minX), y: round(box.minY) } }
  return [{ type: 'invalid_outline', severity: 'error', description, items: [item] }]
}

function partFindings(scene: BoardScene): Finding[] {
  const areas = boardAreas(scene)
  const isOnBoard = ({ x, y }: { x: number; y: number }) =>
    areas.some(({ edge, holes }) => encloses(edge, [x, y]) && !holes.some((hole) => encloses(hole, [x, y])))
  const isOff = ({ pads }: BoardPart) => pads.length > 0 && areas.length > 0 && !pads.some(isOnBoard)
  const item = ({ ref, x, y, uuid }: BoardPart): FindingItem => {
    return { description: `Footprint ${ref}`, pos: { x: round(x), y: round(y) }, uuid }
  }
  const placed = scene.parts.filter(({ hasCourtyard }) => hasCourtyard)
  const boxes = new Map(placed.map((part) => [part, bounds(part.contours)]))
  const collisions = placed.flatMap((part, index) =>
    placed.slice(index + 1).flatMap((other) => {
      if (part.flipped !== other.flipped || apart(boxes.get(part)!, boxes.get(other)!)) return []
      return part.contours.some((one) => other.contours.some((two) => overlap(one, two))) ? [[part, other]] : []
    }),
  )
  return [
    ...scene.parts.filter(isOff).map((part): Finding => {
      const description = `${part.ref} lies outside the board`
      return { type: 'footprint_off_board', severity: 'error', description, items: [item(part)] }
    }),
    ...collisions.map((parts): Finding => {
      return {
        type: 'courtyards_overlap',
        severity: 'error',
        description: 'Courtyards overlap',
        items: parts.map(item),
      }
    }),
  ]
}
