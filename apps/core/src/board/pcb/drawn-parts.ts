import { bounds, type Point } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import type { BoardPart as DrawnPart } from '@orvenix/model/board-workspace'
import { flatten } from '../shapes.ts'
import { isConnectorPart } from './connector-parts.ts'
import { padShapes } from './pads.ts'
import type { BoardPart, BoardScene } from './scene.ts'

/**
 * The parts that can be pointed at, each once. A footprint without a reference of its own is a logo or a mark, and of several
 * with the same reference only the first can be meant.
 */
export const namedParts = <Part extends Pick<BoardPart, 'ref'>>(parts: Part[]): Part[] =>
  [...partsByName(parts)].flatMap(([name, part]) => (isOwnName(name) ? [part] : []))

/** Whether a part can be asked for by a name that `partsByName` gives. */
export const isOwnName = (name: string): boolean => !name.endsWith('**') && writtenRef(name) === name

/** The reference behind such a name. */
export const writtenRef = (name: string): string => name.replace(/ \(\d+\)$/, '')

/** All parts with a reference. Where several share one, as logos and copies do, the later ones are called "R1 (2)", "R1 (3)". */
export function partsByName<Part extends Pick<BoardPart, 'ref'>>(parts: Part[]): Map<string, Part> {
  const [named, counts] = [new Map<string, Part>(), new Map<string, number>()]
  for (const part of parts) {
    if (part.ref === '') continue
    const count = (counts.get(part.ref) ?? 0) + 1
    counts.set(part.ref, count)
    named.set(count === 1 ? part.ref : `${part.ref} (${count})`, part)
  }
  return named
}

/** Where parts and their pads lie on the board's drawing. */
export const drawnParts = (scene: BoardScene): DrawnPart[] =>
  [...partsByName(scene.parts)].map(([name, part]) => {
    const { value, footprint, flipped, box, pads } = part
    return {
      ref: name,
      ...(value && { value }),
      ...(footprint && { footprint }),
      layer: flipped ? 'B.Cu' : 'F.Cu',
      bounds: box,
      pads: pads.flatMap((pad) => {
        const shapes = pad.number ? padShapes(pad) : []
        if (shapes.length === 0) return []
        const place = bounds(shapes.map(({ points }) => flatten(points)))
        return [{ pin: pad.number, ...(pad.net && { net: pad.net }), bounds: place }]
      }),
      nets: [...new Set(pads.flatMap(({ net }) => (net ? [net] : [])))],
      ...(isConnectorPart(part) && { connector: true }),
    }
  })

/** How large the board is, if it has an outline. Curves are also taken at their middles, where flattened ones may fall short. */
export function boardSize({ drawings, parts }: BoardScene): { width: number; height: number } | undefined {
  const edges = [...drawings, ...parts.flatMap((part) => part.drawings)].filter(({ layer }) => layer === OUTLINE_LAYER)
  if (edges.length === 0) return undefined
  const places = edges.flatMap(({ points }) => [
    ...flatten(points),
    ...points.flatMap(([, , x, y]): Point[] => (x === undefined || y === undefined ? [] : [[x, y]])),
  ])
  const { minX, minY, maxX, maxY } = bounds([places])
  return { width: maxX - minX, height: maxY - minY }
}
