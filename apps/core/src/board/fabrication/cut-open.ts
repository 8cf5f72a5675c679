import type { Polygon } from '@orvenix/common/polygons'
import { asArea } from '../pcb/areas.ts'
import { withoutHoles } from '../pcb/zones/without-holes.ts'

/** An area as one outline, whichever way its edge and its holes run: manufacturing files know no holes. */
export const cutOpen = (edge: Polygon, holes: Polygon[]): Polygon =>
  withoutHoles([asArea(edge), ...holes.filter(({ length }) => length > 2).map((hole) => asArea(hole).toReversed())])
