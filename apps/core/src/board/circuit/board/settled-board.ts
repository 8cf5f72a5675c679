import { type Box, bounds, boxAround, common, edges } from '@orvenix/common/polygons'
import { boxOf } from '../../pcb/close-pairs.ts'
import { boardCopper } from '../../pcb/copper/copper.ts'
import { refuseLosses, type Spoken } from '../../pcb/file/refuse-losses.ts'
import type { DesignRules } from '../../pcb/rules.ts'
import { type BoardScene, readBoard } from '../../pcb/scene.ts'
import { onlyKicadFills, reachOf, renewedGround } from '../../pcb/zones/moved-ground.ts'
import type { ChangedPlace } from '../../pcb/zones/zone-fill.ts'
import { flatten } from '../../shapes.ts'
import type { BoardDraft } from '../../route/board-draft.ts'
import { doubtfulLabels } from './left-labels.ts'
import { newTroubles } from './new-troubles.ts'

/**
 * The file of a board that was changed, ready to be saved: its zones are filled where copper has come or gone, and everything
 * that nobody `spoke` of is there. The notes tell what is worse than before.
 */
export async function settledBoard(
  before: BoardScene,
  draft: BoardDraft,
  rules: DesignRules,
  spoken: Spoken,
  /** Nets that have another name now. */
  renamed: ReadonlyMap<string, string> = new Map(),
): Promise<{ text: string; notes: string[] }> {
  const changes = changedPlaces(before, draft.scene, renamed)
  if (changes.length === 0) return { text: checked(before, draft, spoken), notes: [] }
  const { fills, unfilled } = await renewedGround(draft.scene, changes, rules)
  const filled = draft.withFills(fills)
  const text = checked(before, filled, spoken)
  const notes = unfilled.length > 0 ? [onlyKicadFills(unfilled)] : []
  const troubles = await newTroubles(before, filled.scene, rules, renamed)
  return { text, notes: [...troubles, ...doubtfulLabels(before, filled.scene, renamed), ...notes] }
}

function checked(before: BoardScene, draft: BoardDraft, spoken: Spoken): string {
  const text = draft.text()
  refuseLosses(before, readBoard(text), spoken)
  return text
}

/** Where a board has other copper, holes or edges than before. */
function changedPlaces(before: BoardScene, now: BoardScene, renamed: ReadonlyMap<string, string>): ChangedPlace[] {
  const [old, own] = [placesOf(before, renamed), placesOf(now)]
  return [
    ...[...old].flatMap(([about, place]) => (own.has(about) ? [] : [place])),
    ...[...own].flatMap(([about, place]) => (old.has(about) ? [] : [place])),
    ...strips(before.box, now.box).map((box) => ({ layers: -1, box })),
  ]
}

/** What lies between the sides of two boxes. */
function strips(one: Box, other: Box): Box[] {
  const [whole, shared] = [boxAround([one, other]), common(one, other)]
  return [
    { ...whole, maxX: shared.minX },
    { ...whole, minX: shared.maxX },
    { ...whole, maxY: shared.minY },
    { ...whole, minY: shared.maxY },
  ].filter(({ minX, minY, maxX, maxY }) => maxX - minX > 0 && maxY - minY > 0)
}

/** Everything that zones keep off or join, by all that matters to them. */
function placesOf(scene: BoardScene, renamed: ReadonlyMap<string, string> = new Map()): Map<string, ChangedPlace> {
  const about = (...things: unknown[]) =>
    JSON.stringify(things, (key, value: unknown) => {
      if (key === 'node') return undefined
      return key === 'net' ? (renamed.get(value as string) ?? value) : value
    })
  return new Map([
    ...boardCopper({ ...scene, parts: [], zones: [] }).map((piece): [string, ChangedPlace] => {
      const { net, layers, outlines } = piece
      return [about({ net, layers, outlines }), { layers, box: boxOf(piece) }]
    }),
    ...scene.parts.map((part): [string, ChangedPlace] => {
      return [about(part.pads, part.contours), { layers: -1, box: reachOf(part, scene) }]
    }),
    ...scene.zones.map(({ net, layers, outlines, priority, keepout }): [string, ChangedPlace] => {
      return [about({ net, layers, outlines, priority, keepout }), { layers: -1, box: bounds(outlines.map(flatten)) }]
    }),
    ...scene.outline.loops.flatMap(edges).map((ends): [string, ChangedPlace] => {
      return [about(ends), { layers: -1, box: bounds([ends]) }]
    }),
  ])
}
