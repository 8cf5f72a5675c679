import { rect, type Box, type Point } from '@orvenix/common/polygons'
import { INK, PEN, type SheetDrawing } from '../ink.ts'
import { line } from '../shapes.ts'

/** Crosses out what isn't to be fitted, from a little beyond its body; `whole` is the body with all that belongs to it. */
export function crossOut(drawing: SheetDrawing, body: Box, whole: Box) {
  const across = Math.max(body.minX - whole.minX, whole.maxX - body.maxX)
  const along = Math.max(body.minY - whole.minY, whole.maxY - body.maxY)
  const right = Math.max(across * 0.6, along * 0.3)
  const down = Math.max(along * 0.6, right * 0.3)
  const from: Point = [body.minX - right, body.minY - down]
  const [a, b, c, d] = rect(from, [body.maxX + right, body.maxY + down]) as [Point, Point, Point, Point]
  drawing.add(INK.excluded, line([a, c], 3 * PEN), line([b, d], 3 * PEN))
}
