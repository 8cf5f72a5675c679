import type { BoardScene } from '../pcb/scene.ts'
import { circlePoints, filled, type Shape } from '../shapes.ts'

/** The lines, areas and texts of a board and its parts on a layer. */
export const drawnOn = ({ drawings, texts, parts }: BoardScene, layer: string | undefined): Shape[] => [
  ...[...drawings, ...texts].filter((drawn) => drawn.layer === layer),
  ...parts.flatMap((part) => part.drawings.filter((drawn) => drawn.layer === layer)),
  ...parts.flatMap((part) => part.texts.flatMap((text) => (text.layer === layer ? text.shapes : []))),
]

/** All copper on an outer layer but its pads. */
export const copperOn = (scene: BoardScene, layer: string | undefined): Shape[] => [
  ...scene.zones.flatMap((zone) => zone.fills.filter((fill) => fill.layer === layer)),
  ...scene.tracks.filter((track) => track.layer === layer).map((track) => ({ ...track, closed: false, filled: false })),
  ...scene.vias.map((via) => filled(circlePoints([via.x, via.y], via.size / 2))),
  ...drawnOn(scene, layer),
]
