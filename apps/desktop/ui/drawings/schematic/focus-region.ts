import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import type { DrawingBox } from '../viewer/svg-geometry.ts'

/** How much of the sheet shows around the component, in millimetres. */
const ROOM = 35

/** The part of the page around the component. One that was saved beside the page is looked for at its edge. */
export function schematicFocusRegion({ points, page }: Pick<SchematicFocus, 'points' | 'page'>): DrawingBox {
  const [x, width] = span(
    points.map((point) => point.x),
    page.width,
  )
  const [y, height] = span(
    points.map((point) => point.y),
    page.height,
  )
  return { x, y, width, height }
}

function span(places: number[], length: number): [from: number, length: number] {
  const onPage = places.map((place) => Math.min(length, Math.max(0, place)))
  const from = Math.max(0, Math.min(...onPage) - ROOM)
  return [from, Math.min(length, Math.max(...onPage) + ROOM) - from]
}
