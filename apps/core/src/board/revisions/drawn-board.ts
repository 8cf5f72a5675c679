/*
 * Turns a board scene into the neutral lines, boxes and parts that the comparison drawings are
 * made of. Refs come from `partsByName` and net names pass through `withBracedBars`, as they do
 * for the compared parts, so that a drawing and the list of changes call things alike.
 */
import { worldPoint } from '@orvenix/common/kicad/pose'
import type { Point } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { withBracedBars } from '../pcb/board-texts.ts'
import { partsByName } from '../pcb/drawn-parts.ts'
import { type BoardPad, padOffset } from '../pcb/pads.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { closedWay, flatten, pathData } from '../shapes.ts'
import { trackText } from './compared-parts.ts'
import { corners, type DrawnDesign, type DrawnLine, drawnLine } from './drawn-design.ts'

const [EDGE, THIN] = [0.2, 0.1]

/** What a comparison draws of a board: its edge, its parts and its copper, areas by their outlines. */
export function drawnBoard(scene: BoardScene): DrawnDesign {
  const { parts, tracks, vias, zones, drawings, version } = scene
  const named = partsByName(parts)
  // Footprints can carry pieces of the board's edge too.
  const edges = [...drawings, ...parts.flatMap((part) => part.drawings)].filter(({ layer }) => layer === OUTLINE_LAYER)
  const netOf = (net: string) => withBracedBars(net, version)
  const lines: DrawnLine[] = [
    ...edges.map((edge) => drawnLine(closedWay(edge), { width: EDGE, on: OUTLINE_LAYER })),
    ...zones.flatMap(({ net, layers, outlines }) =>
      outlines.map((outline) =>
        drawnLine(flatten(outline), { net: netOf(net), width: THIN, on: [...layers].sort().join() }, true),
      ),
    ),
    ...parts.flatMap(({ ref, box, flipped }) =>
      ref === '' ? [drawnLine(corners(box), { width: THIN, on: flipped ? 'back' : 'front' }, true)] : [],
    ),
    ...tracks.map((track) => {
      // Only the drawn path is flattened. The key is made from the track as it is written and
      // leaves out its net, so a track that merely joins another net is shown as changed, not as
      // removed and added.
      const points = flatten(track.points)
      return {
        net: netOf(track.net),
        width: track.width,
        data: pathData({ points, closed: false }),
        key: trackText(track),
      }
    }),
    ...vias.map(({ x, y, size, net, layers }) => {
      // A line from a point to itself: with the round caps of the drawing it shows as a dot as
      // wide as the via.
      const points: Point[] = [
        [x, y],
        [x, y],
      ]
      return drawnLine(points, { net: netOf(net), width: size, on: `via ${layers.join()}` })
    }),
  ]
  // Parts without a ref are already among the lines, so their boxes are left out here.
  return {
    boxes: [...(lines.length > 0 ? [scene.box] : []), ...parts.flatMap(({ ref, box }) => (ref === '' ? [] : [box]))],
    lines,
    parts: [...named].map(([ref, { box, pads }]) => ({ ref, box, pads: pads.map(padData).join('') })),
    texts: [],
  }
}

/** Whatever its shape is, the room that it takes. */
function padData(pad: BoardPad): string {
  // The offset is added in the pad's own coordinates, before `worldPoint` places the corners. A
  // pad of 2 by 1 without an offset reaches from -1 to 1 and from -0.5 to 0.5.
  const [x, y] = padOffset(pad.node)
  const [right, down] = [pad.width / 2, pad.height / 2]
  const points = corners({ minX: x - right, minY: y - down, maxX: x + right, maxY: y + down })
  return pathData({ points: points.map((point) => worldPoint(pad, ...point)), closed: true })
}
