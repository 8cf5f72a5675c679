/*
 * Answers a query about a board that has been read: which parts stand where, and which edges form
 * its outline. Parts are first narrowed to those that a name can pick out, then by the query's
 * references and distance, and finally cut to the limit. Edges are gathered from the board's own
 * lists and from those of its parts, and all are given in board coordinates. Kinds that weren't
 * asked for are left out of the results altogether.
 */
import { type Pose, worldPoint } from '@orvenix/common/kicad/pose'
import { child, children, round, val, type KicadList } from '@orvenix/common/kicad/tree'
import { bounds, distanceToBox, type Point } from '@orvenix/common/polygons'
import { OUTLINE_LAYER, OUTLINE_LAYER_NUMBER } from '@orvenix/model/board-layers'
import type { PcbInspection, PcbInspectionQuery, PcbOutlineEdge, PcbPartPosition } from '@orvenix/model/pcb-inspection'
import { flag, pointOf, shapeOf, textOf, writtenId } from '../read.ts'
import type { BoardPart, BoardScene } from './scene.ts'
import { flatten, placed } from '../shapes.ts'

/** The parts and the outline of a saved board. */
export function inspectBoard(scene: BoardScene, revision: string, query: PcbInspectionQuery): PcbInspection {
  const { kinds, layers, limitPerKind } = query
  // `truncated` compares with what the query found, while `total` may be larger. Asking for one
  // part of two gives `returned` 1, `total` 2 and `truncated` false.
  const limited = <Row>(found: Row[], total: number) => {
    const rows = found.slice(0, limitPerKind)
    return { rows, returned: rows.length, total, truncated: rows.length < found.length }
  }
  const placeable = placeableParts(scene.parts)
  // Without a list of layers, the outline is included.
  const hasOutline = kinds.includes('board_geometry') && (!layers || layers.includes(OUTLINE_LAYER_NUMBER))
  const edges = hasOutline ? outlineRows(scene) : []
  return {
    contract: { name: 'orvenix.pcb-inspection', version: '2.0.0' },
    coordinateSystem: { units: 'mm', origin: 'KiCad board origin', x: 'right', y: 'down' },
    revision,
    results: {
      ...(kinds.includes('components') && {
        components: limited(chosenParts(placeable, query).map(componentRow), placeable.length),
      }),
      ...(kinds.includes('board_geometry') && { board_geometry: limited(edges, edges.length) }),
    },
  }
}

/**
 * Without logos, marks and mounting holes that share a reference, or have none: they can't be placed by name. Parts that
 * were numbered alike by mistake stay, for that needs mending.
 */
function placeableParts(parts: BoardPart[]): BoardPart[] {
  // Counted over all parts, so marks that are dropped later still count towards a shared
  // reference.
  const count = new Map<string, number>()
  for (const { ref } of parts) count.set(ref, (count.get(ref) ?? 0) + 1)
  // Two parts called R9 both stay, since the name ends in a digit. Two called G*** both go, and so
  // do two called STITCH1 if they are `board_only`. A reference that occurs once stays whatever it
  // looks like, except `REF**`.
  const isNumbered = ({ ref, attributes }: BoardPart) => /\d$/.test(ref) && !attributes.includes('board_only')
  return parts.filter(
    (part) => part.ref !== '' && part.ref !== 'REF**' && (count.get(part.ref) === 1 || isNumbered(part)),
  )
}

/**
 * Both conditions apply when both are given. Distance is measured to the box around a part, not to
 * its origin, so a large part can be near although its origin is far off. Without a point, the
 * parts keep the order of the scene.
 */
function chosenParts(parts: BoardPart[], { near, references }: PcbInspectionQuery) {
  const asked = references ? parts.filter(({ ref }) => references.includes(ref)) : parts
  if (!near) return asked
  return asked
    .map((part) => ({ part, distance: distanceToBox(part.box, near.x, near.y) }))
    .filter((candidate) => candidate.distance <= near.radius)
    .toSorted((a, b) => a.distance - b.distance)
    .map(({ part }) => part)
}

function componentRow({ ref, value, footprint, x, y, angle, locked, flipped }: BoardPart): PcbPartPosition {
  return { ref, value, footprint, x, y, rotation: angle, locked, flipped }
}

/**
 * Names that aren't listed here, such as `arc` and `circle`, are passed on as they are.
 */
const KINDS: Record<string, string> = { line: 'segment', rect: 'rectangle', poly: 'polygon' }

function outlineRows({ root, parts }: BoardScene): PcbOutlineEdge[] {
  const lockedGroups = children(root, 'group').filter((group) => flag(group, 'locked'))
  // The first entry of `members` is that word itself; the ids come after it.
  const grouped = new Set(lockedGroups.flatMap((group) => (child(group, 'members') ?? []).slice(1).map(val)))
  const edgesOf = (list: KicadList, owner: PcbOutlineEdge['owner'], at: Pose) =>
    list.flatMap((item) => {
      // A list begins with its own name and may hold other plain words, which have no layer to ask
      // for. Texts and other items without a shape are dropped even on the outline layer.
      if (typeof item === 'string' || textOf(item, 'layer') !== OUTLINE_LAYER || !shapeOf(item)) return []
      return [outlineRow(item, owner, at, grouped)]
    })
  return [
    ...edgesOf(root, 'board', { x: 0, y: 0, angle: 0 }),
    ...parts.flatMap((part) => edgesOf(part.node, 'footprint', part)),
  ]
}

function outlineRow(item: KicadList, owner: PcbOutlineEdge['owner'], at: Pose, lockedIds: Set<string>): PcbOutlineEdge {
  const id = writtenId(item)
  // Cuts off the prefix that tells board items from part items: `gr_line` and `fp_line` both
  // become `line`.
  const name = String(item[0]).slice(3)
  const [[x, y], [endX, endY]] = ends(item, name, at)
  return {
    id,
    owner,
    layer: OUTLINE_LAYER_NUMBER,
    kind: KINDS[name] ?? name,
    locked: flag(item, 'locked') || lockedIds.has(id),
    toolOwnedOutline: false,
    start: { x: round(x), y: round(y) },
    end: { x: round(endX), y: round(endY) },
  }
}

/** The ends of a line, and two corners of the room that anything else takes. */
function ends(item: KicadList, name: string, at: Pose): [Point, Point] {
  // Start and end are kept as written, not sorted, so a line keeps its direction. Both points are
  // turned with the part.
  if (name === 'line' || name === 'rect') {
    return [worldPoint(at, ...pointOf(item, 'start')), worldPoint(at, ...pointOf(item, 'end'))]
  }
  const shape = shapeOf(item)
  // The shape is placed before it is measured, so the box is upright on the board even when the
  // part is turned. `edgesOf` has already dropped items without a shape, so the empty list isn't
  // reached from there.
  const { minX, minY, maxX, maxY } = bounds([shape ? flatten(placed(shape, at).points) : []])
  return [
    [minX, minY],
    [maxX, maxY],
  ]
}
