import { type DrawingBox, type Point, svgPointToPercent } from '../viewer/svg-geometry.ts'

/** Where a chosen place of a drawing lies in it, and to which sides its tools have room. */
export interface AnchorPlace {
  /** In percent of the drawing. */
  left: number
  top: number
  align: 'start' | 'center' | 'end'
  /** The place is in the lower half: what opens there opens upward. */
  opensAbove: boolean
}

export function anchorPlace(box: DrawingBox | null, point: Point | null): AnchorPlace | null {
  const place = box && point && svgPointToPercent(box, point)
  if (!place) return null
  const align = place.left < 25 ? 'start' : place.left > 75 ? 'end' : 'center'
  return { ...place, align, opensAbove: place.top > 50 }
}
