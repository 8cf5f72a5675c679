import { child, num, type KicadList } from '@orvenix/common/kicad/tree'
import type { Point, Polygon } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { type Areas, outlinesOf } from '../pcb/areas.ts'
import { isBareHole, openingOn, padShapes, type BoardPad } from '../pcb/pads.ts'
import { padOn, viaSizeOn } from '../pcb/padstacks.ts'
import { ringsOf, type HasRing } from '../pcb/ring-layers.ts'
import { type BoardPart, type BoardScene, joinedLayers, type Via } from '../pcb/scene.ts'
import { viaOpening } from '../pcb/via-openings.ts'
import { plainText, textOf } from '../read.ts'
import { circlePoints, filled, type Drawn, type Shape } from '../shapes.ts'

/** Something on a layer as it is made, with what the manufacturer's programs want to know of it. */
export interface Ink {
  shapes: Shape[]
  /** What it is for, in the words of the Gerber format. */
  purpose: string
  /** Where a pad or via stands, which is stamped in one step. */
  at?: Point
  net?: string
  pin?: { ref: string; number: string }
}

/** What each layer of a board shows, ready for its manufacturer. */
export interface FabricationLayers {
  scene: BoardScene
  areas: Areas
  hasRing: HasRing
}

export const fabricationLayers = (scene: BoardScene, areas: Areas): FabricationLayers => ({
  scene,
  areas,
  hasRing: ringsOf(scene),
})

export function layerInk(board: FabricationLayers, layer: string): Ink[] {
  const { scene, areas } = board
  const isCopper = scene.copper.includes(layer)
  const bridge = layer.endsWith('.Mask') ? narrowestBridge(scene.root) : 0
  const usual = isCopper ? 'Conductor' : layer === OUTLINE_LAYER ? 'Profile' : 'Material'
  const drawn = (shapes: Drawn[]): Ink[] => {
    const here = shapes
      .filter((shape) => shape.layer === layer)
      .flatMap((shape) => (shape.holes ? wholeAreas(areas, areas.combine(outlinesOf([shape], 32))) : [shape]))
    return here.length > 0 ? [{ shapes: here, purpose: usual }] : []
  }
  const ink = [
    ...scene.zones.flatMap(({ fills, outlines, net }): Ink[] => {
      const here = fills.filter((fill) => fill.layer === layer)
      // Where KiCad mends the mask it takes the zone as it was drawn, with its sharp corners.
      const shapes = bridge > 0 && here.length > 0 ? outlines.map(filled) : here
      return shapes.length > 0 ? [{ shapes, purpose: usual, net }] : []
    }),
    ...scene.tracks
      .filter((track) => track.layer === layer)
      .map(({ points, width, net }): Ink => {
        return { shapes: [{ points, width, closed: false, filled: false }], purpose: usual, net }
      }),
    ...drawn([...scene.drawings, ...scene.texts]),
    ...scene.parts.flatMap((part) => [
      ...drawn(part.drawings),
      ...part.texts.flatMap((text) => drawn(text.shapes.map((shape) => ({ ...shape, layer: text.layer })))),
      ...part.pads.flatMap((pad) => padInk(board, layer, part, pad)),
    ]),
    ...scene.vias.flatMap((via) => viaInk(board, layer, via)),
  ]
  return bridge > 0 ? [...ink, ...slivers(board.areas, ink, bridge)] : ink
}

function padInk({ scene, areas, hasRing }: FabricationLayers, layer: string, part: BoardPart, pad: BoardPad): Ink[] {
  if (!pad.layers.includes(layer)) return []
  const isCopper = scene.copper.includes(layer)
  if (isCopper && (isBareHole(pad) || !hasRing(pad, layer))) return []
  return [
    {
      shapes: padArea(areas, padOn(pad, layer), openingOn(layer, pad)),
      at: [pad.x, pad.y],
      ...(isCopper
        ? { purpose: padPurpose(pad), net: pad.net, pin: { ref: part.ref, number: pad.number } }
        : { purpose: 'Material' }),
    },
  ]
}

const padPurpose = ({ type, hole, node }: BoardPad) => {
  const property = textOf(node, 'property')
  if (property === 'pad_prop_fiducial_glob') return 'FiducialPad,Global'
  if (property === 'pad_prop_fiducial_loc') return 'FiducialPad,Local'
  if (property === 'pad_prop_testpoint') return 'TestPad'
  if (property === 'pad_prop_heatsink') return 'HeatsinkPad'
  if (property === 'pad_prop_castellated') return 'CastellatedPad'
  if (hole) return 'ComponentPad'
  return type === 'connect' ? 'ConnectorPad' : 'SMDPad,CuDef'
}

/** A pad's copper, or its opening that is larger or smaller by `grow`. */
function padArea(areas: Areas, pad: BoardPad, grow: Point = [0, 0]): Shape[] {
  const shape = plainText(pad.node[3])
  const isSame = grow.every((distance) => distance === 0)
  const isSlanted = shape === 'trapezoid' || child(pad.node, 'chamfer') !== undefined
  if (shape !== 'custom' && (!isSlanted || isSame)) return padShapes(pad, grow)
  // Slanted sides keep the same distance everywhere. KiCad takes the one across the pad, and the anchor of a pad in a shape
  // of its own for a rectangle with a distance for each direction.
  const whole = areas.combine(outlinesOf(padShapes(pad), 32))
  if (isSame) return wholeAreas(areas, whole)
  const anchor = shape === 'custom' ? outlinesOf(padShapes(pad, grow).slice(0, 1), 32) : []
  return wholeAreas(areas, areas.combine([...areas.grow(whole, grow[0]), ...anchor]))
}

/** Areas as filled shapes with their holes. */
const wholeAreas = (areas: Areas, polygons: Polygon[]): Shape[] =>
  areas.islands(polygons).flatMap(([edge, ...holes]) => (edge ? [{ ...filled(edge), holes }] : []))

function viaInk({ scene, hasRing }: FabricationLayers, layer: string, via: Via): Ink[] {
  const disc = (diameter: number) => [filled(circlePoints([via.x, via.y], diameter / 2))]
  const at: Point = [via.x, via.y]
  if (layer === 'F.Mask' || layer === 'B.Mask') {
    const opening = viaOpening(scene, via, layer)
    return opening > 0 ? [{ shapes: disc(opening), at, purpose: 'Material' }] : []
  }
  if (!joinedLayers(scene, via).includes(layer) || !hasRing(via, layer)) return []
  return [{ shapes: disc(viaSizeOn(via, layer)), at, purpose: 'ViaPad', net: via.net }]
}

/** How wide solder mask between two openings has to be; 0 when anything will do. */
const narrowestBridge = (root: KicadList) => num(child(root, 'setup') ?? [], 'solder_mask_min_width')

/** Half as wide as what calculated curves leave of each other, in millimetres. */
const TRACE = 0.004

/** Bridges of solder mask between openings that are too narrow to hold: they are left out. */
function slivers(areas: Areas, ink: Ink[], bridge: number): Ink[] {
  const open = areas.combine(ink.flatMap(({ shapes }) => outlinesOf(shapes, 32)))
  const outlines = (isStamped: boolean) =>
    outlinesOf(
      ink.flatMap(({ shapes, at }) => (Boolean(at) === isStamped ? shapes : [])),
      32,
    )
  // KiCad takes curves of drawings for a little wider than they are, and what is as wide as it has to be for wide enough.
  const taken = areas.combine([...outlines(true), ...areas.grow(outlines(false), TRACE)])
  const reach = bridge / 2 - 0.0002 // a bridge that is just wide enough stays
  const closed = areas.grow(areas.grow(taken, reach), -reach)
  // Rounded corners come out a little different each time. What is left of them is narrower than any bridge.
  const between = areas.grow(areas.grow(areas.combine(closed, open), -TRACE), 2 * TRACE)
  return between.length > 0 ? [{ shapes: wholeAreas(areas, between), purpose: 'Material' }] : []
}
