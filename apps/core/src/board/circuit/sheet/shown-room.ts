import type { Box } from '@orvenix/common/polygons'
import type { KicadList } from '@orvenix/common/kicad/tree'
import type { SchematicSheet } from '../../schematic/schematic.ts'
import { pageSize } from '../../schematic/sheet-frame.ts'
import { drawnItems, roomOf } from './kept-sheet.ts'
import { SQUARE } from '../parts/symbol-library.ts'
import { around } from '../room.ts'

/** In millimetres, around a part: its neighbours and what it is joined to. */
const AROUND = 45

/** The room on a sheet that a picture has to show: that around some parts, else all that is drawn, without the empty rest. */
export function shownRoom({ root, symbols }: SchematicSheet, references?: string[]): Box | undefined {
  const [width, height] = pageSize(root)
  const within = (left: number, top: number, right: number, bottom: number): Box => ({
    minX: Math.max(0, left),
    minY: Math.max(0, top),
    maxX: Math.min(width, right),
    maxY: Math.min(height, bottom),
  })
  if (references) {
    const places = symbols
      .filter(({ ref, power }) => !power && references.includes(ref))
      .map(({ x, y }) => [x, y] as const)
    if (places.length === 0) return undefined
    const [xs, ys] = [places.map(([x]) => x), places.map(([, y]) => y)]
    return within(
      Math.min(...xs) - AROUND,
      Math.min(...ys) - AROUND,
      Math.max(...xs) + AROUND,
      Math.max(...ys) + AROUND,
    )
  }
  const rooms = drawnItems(root).map((item: KicadList) => roomOf(item))
  if (rooms.length === 0) return undefined
  const [left, top, right, bottom] = around(rooms).map((value) => value * SQUARE) as [number, number, number, number]
  return within(left - 2, top - 2, right + 2, bottom + 2)
}
