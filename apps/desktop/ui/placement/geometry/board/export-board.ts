import { fnv1a, FNV_OFFSET_BASIS } from '@orvenix/common/fnv'
import { boardVersion, decimal, moveOutlines, pose, setPose, turnItems } from '@orvenix/common/kicad/pose'
import { clone, q, serialize, type KicadList } from '@orvenix/common/kicad/tree'
import { edges } from '@orvenix/common/polygons'
import { boardContours } from '../collisions/board-outline.ts'
import { edgeOfBoard, isOutline } from './import-board.ts'
import type { PlacementPart, PlacementSession } from './session.ts'

/** Since this version KiCad writes that a footprint is locked as a list; those before can't read it so. */
const LOCKED_LISTS = 20231212

/** The board with its parts where the session has them, and without tracks and zones, which have to be made anew. */
export function exportBoard(session: PlacementSession): string {
  const { root, parts, resized } = session
  const version = boardVersion(root)
  const kept = resized ? root.filter((item) => !isOutline(item)) : root
  const outline = resized ? outlineSegments(session) : []
  return `${serialize([...kept, ...outline, ...parts.map((part) => placed(part, version, resized))])}\n`
}

function placed(part: PlacementPart, version: number, resized: boolean): KicadList {
  const { x, y, angle, originalAngle, locked } = part
  const replaced = new Set<KicadList | string>(resized ? edgeOfBoard(part) : [])
  const kept = part.node.filter(
    (item) => item !== 'locked' && item[0] !== 'locked' && item[0] !== 'zone' && !replaced.has(item),
  )
  const node = clone(kept)
  const before = pose(node)
  setPose(node, { x, y, angle }, version)
  moveOutlines(node, before, { x, y, angle })
  turnItems(node, ['pad', 'property', 'fp_text'], angle - originalAngle)
  if (locked && (version === 0 || version >= LOCKED_LISTS)) node.push(['locked', 'yes'])
  else if (locked) node.splice(2, 0, 'locked')
  return node
}

function outlineSegments(session: PlacementSession): KicadList[] {
  const seed = session.parts[0]?.id || session.name || 'orvenix'
  return boardContours(session)
    .flatMap(edges)
    .map(([start, end], index) => [
      'gr_line',
      ['start', ...start.map((value) => decimal(value))],
      ['end', ...end.map((value) => decimal(value))],
      ['stroke', ['width', '0.05'], ['type', 'default']],
      ['layer', '"Edge.Cuts"'],
      ['uuid', q(outlineUuid(seed, index))],
    ])
}

/** The same for the same session, so that a board exported twice is the same file. */
export function outlineUuid(seed: string, index: number): string {
  const hash = (basis: number) => fnv1a(`${seed}:placement-outline:${index}`, basis).toString(16).padStart(8, '0')
  const digits = [FNV_OFFSET_BASIS, 2654435769, 2246822507, 3266489909].map(hash).join('')
  const [time, low, middle, high, node] = [
    [0, 8],
    [8, 12],
    [13, 16],
    [17, 20],
    [20, 32],
  ].map((range) => digits.slice(...range))
  return `${time}-${low}-8${middle}-a${high}-${node}`
}
