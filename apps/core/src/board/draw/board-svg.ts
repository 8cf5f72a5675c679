import { PCB_SVG_COORDINATE_SYSTEM } from '@orvenix/model/receipts'
import { bounds, type Box, inside, type Point, type Polygon, rect } from '@orvenix/common/polygons'
import { remembered } from '@orvenix/common/remembered'
import { escaped } from '@orvenix/common/xml'
import { holeShape, padShapes, type BoardPad } from '../pcb/pads.ts'
import { partsByName } from '../pcb/drawn-parts.ts'
import type { BoardPart, BoardScene } from '../pcb/scene.ts'
import { flatten, pathData, type Shape } from '../shapes.ts'
import { coloured, paths, short, strokeWidth, svgDocument } from '../svg.ts'

/** A made board: solder mask over copper, bare pads, printed texts. What lies on the back shines through. */
const MADE = {
  board: '#2f6b3a',
  edge: '#1c3f24',
  backCopper: '#2a6034',
  frontCopper: '#3e8049',
  frontPad: '#d5b271',
  backPad: '#94a9d9',
  print: '#e6ebdf',
  hole: '#17211a',
}
/** Pale, for marks in many colours that lie over it. */
const PALE: typeof MADE = {
  board: '#d3d9c8',
  edge: '#828d78',
  backCopper: '#e4e7dc',
  frontCopper: '#eff1e8',
  frontPad: '#98a38a',
  backPad: '#98a38a',
  print: '#404a3a',
  hole: '#fdfdf9',
}
/** Around the board, so that its edge isn't cut. */
const MARGIN = 2
const RIM = 0.16

/**
 * The board in its own coordinates. Every part is a group of class "bp-part" with its reference, which viewers emphasise or
 * dim.
 */
export const boardSvg = (scene: BoardScene): string => drawing(scene, MADE, madePart, ({ ref }) => ref)

/** The same for two boards side by side, where parts that share a reference are told apart. */
export function paleBoardSvg(scene: BoardScene): string {
  const names = new Map([...partsByName(scene.parts)].map(([name, part]) => [part, name]))
  return drawing(scene, PALE, palePart, (part) => names.get(part) ?? '')
}

// Two revisions of a board share most of their parts, each of which is drawn once.
const madePart = remembered((part: BoardPart) => partShapes(part, MADE))
const palePart = remembered((part: BoardPart) => partShapes(part, PALE))

function drawing(
  scene: BoardScene,
  colours: typeof MADE,
  shapesOf: (part: BoardPart) => string,
  nameOf: (part: BoardPart) => string,
): string {
  const [front, back] = [scene.copper[0], scene.copper.at(-1)]
  const copper = (layer: string | undefined) => {
    const drawn = [...scene.drawings, ...scene.texts, ...scene.parts.flatMap((part) => part.drawings)].filter(
      (item) => item.layer === layer,
    )
    const covering = drawn.filter((item) => coversBoard(item, scene))
    return (
      (covering.length > 0 ? `<path fill-rule="evenodd" stroke="none" d="${loopsPath(scene.outline.loops)}"/>` : '') +
      paths([
        ...scene.zones.flatMap((zone) => zone.fills.filter((fill) => fill.layer === layer)),
        ...scene.tracks
          .filter((track) => track.layer === layer)
          .map((track) => ({ ...track, closed: false, filled: false })),
        ...drawn.filter((item) => !covering.includes(item)),
      ])
    )
  }
  const ordered = scene.parts.toSorted((a, b) => Number(b.flipped) - Number(a.flipped))
  const print = [...scene.drawings, ...scene.texts].filter(({ layer }) => layer === 'F.SilkS')
  const content =
    coloured(colours.edge, paths(rimsBeyond(scene))) +
    board(scene, colours) +
    coloured(colours.backCopper, back === front ? '' : copper(back)) +
    coloured(colours.frontCopper, copper(front) + scene.vias.map((via) => disc(via, via.size)).join('')) +
    coloured(colours.hole, scene.vias.map((via) => disc(via, via.drill)).join('')) +
    ordered
      .map((part) => {
        const opacity = part.flipped ? ' opacity="0.55"' : ''
        return `<g class="bp-part" data-ref="${escaped(nameOf(part))}"${opacity}>${shapesOf(part)}</g>`
      })
      .join('') +
    coloured(colours.print, paths(print))
  return svgDocument(drawingFrame(scene), content, ` data-tallvine-coordinate-system="${PCB_SVG_COORDINATE_SYSTEM}"`)
}

const loopsPath = (loops: Polygon[]) => loops.map((points) => pathData({ points, closed: true })).join('')

/** Such copper, below artwork, ends where the board does, also at its round corners. */
function coversBoard({ filled, points }: Shape, { outline }: BoardScene): boolean {
  if (!filled || outline.loops.length === 0) return false
  const area = flatten(points)
  return outline.loops.every((loop) => loop.every((point) => inside(point, area)))
}

/** On a white page, light print beside the board needs a dark rim to be seen. */
function rimsBeyond({ box, parts, drawings, texts }: BoardScene): Shape[] {
  const isPrint = ({ layer }: { layer: string }) => layer.endsWith('.SilkS')
  const printed = [
    ...[...parts.flatMap((part) => part.drawings), ...drawings, ...texts].filter(isPrint),
    ...parts.flatMap((part) => part.texts.filter(isPrint).flatMap((text) => text.shapes)),
  ]
  const isBeyond = ([x, y]: Point) => x < box.minX || x > box.maxX || y < box.minY || y > box.maxY
  return printed
    .filter(({ points }) => flatten(points).some(isBeyond))
    .map((shape) => ({ ...shape, width: shape.width + RIM }))
}

/** What a drawing of the whole board shows: also what parts print beyond its edge. */
export function drawingFrame({ box, parts }: BoardScene): Box {
  const printed = parts.flatMap((part) => part.drawings.filter(({ layer }) => layer.endsWith('.SilkS')))
  const { minX, minY, maxX, maxY } = bounds([
    [
      [box.minX, box.minY],
      [box.maxX, box.maxY],
    ],
    ...printed.map(({ points }) => flatten(points)),
    ...parts.map(({ pads }) => pads.map(({ x, y }): Point => [x, y])),
  ])
  return { minX: minX - MARGIN, minY: minY - MARGIN, maxX: maxX + MARGIN, maxY: maxY + MARGIN }
}

/** Parts whose board has no closed outline yet lie on the box around them, with a dashed edge. */
function board({ outline, parts, box }: BoardScene, colours: typeof MADE) {
  const hasEdge = outline.loops.length > 0 || parts.length === 0
  const data = loopsPath(hasEdge ? outline.loops : [rect([box.minX, box.minY], [box.maxX, box.maxY])])
  const edge = `stroke="${colours.edge}" stroke-width="0.2"${hasEdge ? '' : ' stroke-dasharray="1"'}`
  return data && `<path fill="${colours.board}" fill-rule="evenodd" ${edge} d="${data}"/>`
}

const disc = ({ x, y }: { x: number; y: number }, diameter: number) =>
  `<circle cx="${short(x)}" cy="${short(y)}" r="${short(diameter / 2)}" stroke="none"/>`

function partShapes(part: BoardPart, colours: typeof MADE) {
  const side = part.flipped ? 'B' : 'F'
  const print = (shapes: Shape[]) => coloured(part.flipped ? colours.backPad : colours.print, paths(shapes))
  const printed = part.texts.filter((text) => text.layer === `${side}.SilkS`)
  const labels = printed.filter((text) => text.kind === 'reference').flatMap((text) => text.shapes)
  const others = printed.filter((text) => text.kind !== 'reference').flatMap((text) => text.shapes)
  const outline = loopsPath(part.contours)
  return [
    `<path class="bp-body" fill="none" d="${outline}"/>`,
    ...part.pads.toSorted((a, b) => Number(onFront(a)) - Number(onFront(b))).map((pad) => padCopper(pad, colours)),
    ...part.pads.map(({ hole }) => (hole ? `<path fill="${colours.hole}" d="${pathData(holeShape(hole))}"/>` : '')),
    ...part.pads.map(pinName),
    print([...part.drawings.filter((drawn) => drawn.layer === `${side}.SilkS`), ...others]),
    // Viewers colour the label's inside, which lines of a pen don't have.
    labels.length > 0 ? `<g class="bp-label" fill-opacity="0">${print(labels)}</g>` : '',
  ].join('')
}

const onFront = (pad: BoardPad) => pad.layers.some((layer) => layer.startsWith('F.'))

function padCopper(pad: BoardPad, colours: typeof MADE) {
  const name = pad.number && ` data-pin="${escaped(pad.number)}"`
  const colour = onFront(pad) ? colours.frontPad : colours.backPad
  const copper = pad.layers.some((layer) => layer.endsWith('.Cu')) ? padShapes(pad) : []
  return copper
    .map((shape) => {
      const edge = shape.width > 0 ? ` stroke="${colour}" stroke-linecap="round" stroke-linejoin="round"` : ''
      // Viewers colour the inside of pads, which the lines of some antennas and switches don't have.
      const inside = shape.filled ? '' : ' fill-opacity="0"'
      return `<path class="bp-pad"${name} fill="${colour}"${inside}${edge} ${strokeWidth(shape.width)} d="${pathData(shape)}"/>`
    })
    .join('')
}

/** Hidden until a viewer emphasises the part. */
function pinName({ number, x, y, width, height }: BoardPad) {
  if (!number) return ''
  const size = short(Math.min(1, width, height) * 0.6)
  const place = `x="${short(x)}" y="${short(y)}" font-size="${size}"`
  return `<text class="bp-pin" display="none" ${place} text-anchor="middle" dominant-baseline="central">${escaped(number)}</text>`
}
