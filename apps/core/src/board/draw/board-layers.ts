import { type BoardLayers, OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { drawingFrame } from './board-svg.ts'
import { holeShape, isBareHole, openingOn, padShapes } from '../pcb/pads.ts'
import { padOn, viaSizeOn } from '../pcb/padstacks.ts'
import { ringsOf } from '../pcb/ring-layers.ts'
import { type BoardScene, joinedLayers } from '../pcb/scene.ts'
import { viaOpening } from '../pcb/via-openings.ts'
import { circlePoints, filled, type Drawn, type Shape } from '../shapes.ts'
import { coloured, paths, svgDocument } from '../svg.ts'

/** Tones that show on light and on dark grounds. */
const COLOURS: Record<string, string> = {
  'F.SilkS': '#c9a227',
  'B.SilkS': '#a3699c',
  'F.Mask': '#a855f7',
  'B.Mask': '#14b8a6',
  'F.Paste': '#94a3b8',
  'B.Paste': '#64748b',
  'F.CrtYd': '#ec4899',
  'B.CrtYd': '#06b6d4',
  'F.Fab': '#8b8f98',
  'B.Fab': '#6b7a99',
  [OUTLINE_LAYER]: '#d97706',
}
const FRONT_COPPER = '#e5484d'
const BACK_COPPER = '#3b82f6'
const INNER_COPPER = ['#22c55e', '#eab308', '#a855f7', '#14b8a6', '#f97316', '#64748b', '#ec4899', '#84cc16']
const OTHER = '#7d8590'

/** As many layers as the record holds. */
const MOST_LAYERS = 64

/** One drawing for each layer that holds anything, all in one frame, from the front to the back as the board lists them. */
export function boardLayers(scene: BoardScene, sourceSha256: string): BoardLayers {
  const content = layerContent(scene)
  const frame = drawingFrame(scene)
  const shown = scene.layers.filter(({ name }) => content.has(name) || scene.copper.includes(name))
  const names = shown.length > 0 ? shown.map(({ name }) => name) : [OUTLINE_LAYER]
  const layers = names.slice(0, MOST_LAYERS).map((name) => {
    const { areas = [], shapes = [] } = content.get(name) ?? {}
    const colour = layerColour(name, scene.copper)
    const lines = PRINTED.test(name) ? shapes : shapes.map(visible)
    // Areas and notes are faint, or they would hide the tracks and pads of other layers.
    const opacity = PRINTED.test(name) || name === OUTLINE_LAYER ? 0.85 : 0.35
    const drawing =
      coloured(colour, paths(areas), ';opacity:0.3') + coloured(colour, paths(lines), `;opacity:${opacity}`)
    return { name: name.slice(0, 80), svg: svgDocument(frame, drawing || coloured(colour, '<g/>')) }
  })
  return { version: 1, sourceSha256, layers }
}

/** Layers that are made as they are drawn, unlike outlines and what designers write for themselves. */
const PRINTED = /\.(Cu|SilkS|Mask|Paste)$/

/** In millimetres: nobody would see lines that are thinner. */
const THINNEST = 0.1
const visible = (shape: Shape): Shape =>
  shape.width > 0 && shape.width < THINNEST ? { ...shape, width: THINNEST } : shape

function layerColour(name: string, copper: string[]): string {
  const index = copper.indexOf(name)
  if (index < 0) return COLOURS[name] ?? OTHER
  if (index === 0) return FRONT_COPPER
  return index === copper.length - 1 ? BACK_COPPER : (INNER_COPPER[(index - 1) % INNER_COPPER.length] as string)
}

interface LayerContent {
  /** Filled zones, and openings in mask and stencil. */
  areas: Shape[]
  shapes: Shape[]
}

/** Everything on the board by its layer. */
export function layerContent(scene: BoardScene): Map<string, LayerContent> {
  const layers = new Map<string, LayerContent>()
  const on = (name: string) => {
    const content = layers.get(name) ?? { areas: [], shapes: [] }
    layers.set(name, content)
    return content
  }
  const draw = (drawn: Drawn) => on(drawn.layer).shapes.push(drawn)
  for (const zone of scene.zones) for (const fill of zone.fills) on(fill.layer).areas.push(fill)
  for (const track of scene.tracks) draw({ ...track, closed: false, filled: false })
  const hasRing = ringsOf(scene)
  for (const via of scene.vias) {
    const disc = (diameter: number) => filled(circlePoints([via.x, via.y], diameter / 2))
    const holes = [disc(via.drill).points]
    for (const layer of joinedLayers(scene, via)) {
      if (hasRing(via, layer)) draw({ ...disc(viaSizeOn(via, layer)), holes, layer })
    }
    for (const layer of ['F.Mask', 'B.Mask'] as const) {
      const opening = viaOpening(scene, via, layer)
      if (opening > 0) on(layer).areas.push(disc(opening))
    }
  }
  for (const part of scene.parts) {
    part.drawings.forEach(draw)
    for (const text of part.texts) on(text.layer).shapes.push(...text.shapes)
    for (const pad of part.pads) {
      const holes = pad.hole && [holeShape(pad.hole).points]
      for (const layer of pad.layers) {
        const own = padOn(pad, layer)
        if (!layer.endsWith('.Cu')) on(layer).areas.push(...padShapes(own, openingOn(layer, pad)))
        else if (!isBareHole(pad) && hasRing(pad, layer)) {
          on(layer).shapes.push(...padShapes(own).map((shape) => ({ ...shape, holes })))
        }
      }
    }
  }
  scene.drawings.forEach(draw)
  scene.texts.forEach(draw)
  return layers
}

/** The drilled holes of all parts, plated or not. */
export const partHoles = ({ parts }: BoardScene): Shape[] =>
  parts.flatMap(({ pads }) => pads.flatMap(({ hole }) => (hole ? [holeShape(hole)] : [])))

/** The same with those of vias. */
export function holeShapes(scene: BoardScene): Shape[] {
  return [...partHoles(scene), ...scene.vias.map((via) => filled(circlePoints([via.x, via.y], via.drill / 2)))]
}
