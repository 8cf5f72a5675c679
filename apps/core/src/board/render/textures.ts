import type { Box } from '@orvenix/common/polygons'
import sharp from 'sharp'
import { partHoles } from '../draw/board-layers.ts'
import { isFitted, partBody } from '../draw/bodies.ts'
import { copperOn, drawnOn } from '../draw/layer-shapes.ts'
import { isBareHole, padShapes } from '../pcb/pads.ts'
import type { BoardPart, BoardScene } from '../pcb/scene.ts'
import { circlePoints, filled, type Shape } from '../shapes.ts'
import { boardLooks, lit, TIN } from './looks.ts'
import { inOwnDirections } from './parts.ts'
import { textShapes, textWidth } from '../stroke-text.ts'
import { coloured, paths, short } from '../svg.ts'

/** A drawing that lies on the board, with ever smaller copies of itself (mipmaps) for places far away. */
export interface Texture {
  /** Red, green, blue, and how much of it is metal (on the board) or covers what is below (marks). */
  data: Uint8Array
  levels: { offset: number; width: number; height: number }[]
  perMm: number
}

const BARE = '#a39a6c'
const HOLE = '#0b0b0a'

const EVERYWHERE = 'x="-9999" y="-9999" width="99999" height="99999"'

/** As wide as this at most, so that a large board takes no more than about 60 MB a side. */
const LARGEST = 4096

/** One face of the made board: mask over copper, bare pads, print. */
export async function faceTexture(scene: BoardScene, side: 'F' | 'B', finest: number): Promise<Texture> {
  const layer = side === 'F' ? scene.copper[0] : scene.copper.at(-1)
  const { mask, finish, print } = boardLooks(scene)
  const pads = scene.parts.flatMap((part) =>
    part.pads
      .filter((pad) => !isBareHole(pad))
      .map((pad) => ({ pad, fitted: isFitted(part) && pad.type !== 'connect' })),
  )
  const open = pads.filter(({ pad }) => pad.layers.includes(`${side}.Mask`))
  const copper = paths([
    ...copperOn(scene, layer),
    ...pads.filter(({ pad }) => pad.layers.includes(layer ?? '')).flatMap(({ pad }) => padShapes(pad)),
  ])
  const vias = paths(scene.vias.map((via) => filled(circlePoints([via.x, via.y], via.drill / 2))))
  const pins = (soldered: boolean) =>
    paths(open.filter(({ fitted }) => fitted === soldered).flatMap(({ pad }) => padShapes(pad)))
  const holes = paths(partHoles(scene))
  const windows = paths([
    ...drawnOn(scene, `${side}.Mask`),
    ...scene.zones.flatMap(({ fills }) => fills.filter((fill) => fill.layer === `${side}.Mask`)),
  ])
  // The copper is thicker than the mask: one edge catches the light, the other lies in shade.
  const relief = (offset: number, brightness: number) =>
    `<g transform="translate(${offset} ${offset})">${coloured(lit(mask[1], brightness), copper)}</g>`
  const colour = [
    `<rect ${EVERYWHERE} fill="${mask[0]}"/>`,
    relief(0.045, 0.55),
    relief(-0.045, 1.3),
    coloured(mask[1], copper),
    coloured(lit(mask[0], 0.8), vias),
    coloured(finish, windows),
    coloured(print, paths(drawnOn(scene, `${side}.SilkS`))),
    coloured(BARE, paths(open.flatMap(({ pad }) => padShapes(pad, pad.maskMargin)))),
    coloured(finish, pins(false)),
    coloured(TIN, pins(true)),
    coloured(HOLE, holes),
  ].join('')
  const metal = coloured('#fff', windows + pins(false) + pins(true)) + coloured('#000', holes)
  const size = frame(scene.box, finest)
  const [rgb, grey] = await Promise.all([raster(size, colour, 3), raster(size, `<rect ${EVERYWHERE}/>${metal}`, 1)])
  const raw = (channels: 1 | 3) => ({ raw: { width: size.width, height: size.height, channels } })
  return withCopies(size, await sharp(rgb, raw(3)).joinChannel(grey, raw(1)).raw().toBuffer())
}

/** What is printed on the parts of one side: names of chips, values, where the first pin is. */
export async function marksTexture(scene: BoardScene, flipped: boolean, finest: number): Promise<Texture> {
  const marks = scene.parts.filter((part) => part.flipped === flipped && isFitted(part)).map(partMarks)
  const size = frame(scene.box, finest)
  return withCopies(size, await raster(size, marks.join(''), 4))
}

function partMarks(part: BoardPart): string {
  const body = partBody(part)
  if (!body) return ''
  const firstPads = part.pads.filter((pad) => ['1', 'A1', 'K'].includes(pad.number))
  const { letters, pads, x1, y1, x2, y2 } = inOwnDirections({ ...part, pads: firstPads }, body)
  const [first] = pads
  const [width, height] = [x2 - x1, y2 - y1]
  const chip = part.pads.length === 2
  const label = chip ? chipLabel(part, letters) : /^(U|IC|Q|T)$/.test(letters) ? part.value : ''
  const long = height > width * 1.15
  const room = (long ? height : width) * (chip ? 0.55 : 0.78)
  const size = Math.min(
    (long ? width : height) * (chip ? 0.62 : 0.24),
    label ? room / Math.max(0.5, textWidth(label, 1)) : 1,
    1.9,
  )
  const text: Shape[] =
    label && size > 0.22
      ? textShapes({
          text: label,
          x: 0,
          y: 0,
          angle: long ? 90 : 0,
          width: size,
          height: size,
          thickness: size * 0.13,
          mirrored: part.flipped,
          italic: false,
          horizontal: 'center',
          vertical: 'center',
        })
      : []
  let dot = ''
  if (first && /^(U|IC|Q)$/.test(letters) && part.pads.length > 3) {
    const inset = Math.min(0.9, Math.min(width, height) * 0.17)
    const place = (value: number, low: number, high: number) => Math.max(low + inset, Math.min(high - inset, value))
    const r = inset * 0.38
    dot = `<circle cx="${short(place(first.x, x1, x2))}" cy="${short(place(first.y, y1, y2))}" r="${short(r)}" fill="#9a9da1" stroke="none"/>`
  }
  let band = ''
  if (first && chip && letters.startsWith('D') && !/LED/i.test(part.footprint)) {
    const at = first.x < (x1 + x2) / 2 ? x1 + width * 0.16 : x2 - width * 0.28
    band = `<rect x="${short(at)}" y="${short(y1)}" width="${short(width * 0.12)}" height="${short(height)}" fill="#c9ccd0"/>`
  }
  const colour = letters.startsWith('C') ? '#4a3208' : chip ? '#f0f0ee' : '#a4a7ab'
  const at = `translate(${short((x1 + x2) / 2)} ${short((y1 + y2) / 2)})`
  return `<g transform="translate(${short(part.x)} ${short(part.y)}) rotate(${short(-part.angle)})">${band}${dot}<g transform="${at}">${coloured(colour, paths(text))}</g></g>`
}

/** Resistors show their value as digits and a count of zeros; small capacitors show nothing. */
function chipLabel(part: BoardPart, letters: string): string {
  if (!letters.startsWith('R')) return ''
  const [, whole, unit, rest = ''] = /^(\d+(?:[.,]\d+)?)\s*([RkKMΩ]?)(\d*)/.exec(part.value) ?? []
  if (!whole) return ''
  const ohms =
    Number(`${whole.replace(',', '.')}${rest ? `.${rest}` : ''}`) * ({ k: 1e3, K: 1e3, M: 1e6 }[unit ?? ''] ?? 1)
  if (ohms < 10) return ohms === 0 ? '0' : String(ohms).replace('.', 'R')
  const zeros = Math.floor(Math.log10(ohms)) - 1
  return `${Math.round(ohms / 10 ** zeros)}${zeros}`
}

interface Size extends Box {
  width: number
  height: number
  perMm: number
}

function frame(box: Box, finest: number): Size {
  const [wide, high] = [box.maxX - box.minX, box.maxY - box.minY]
  const perMm = Math.min(finest, LARGEST / Math.max(wide, high))
  return { ...box, width: Math.ceil(wide * perMm), height: Math.ceil(high * perMm), perMm }
}

async function raster(
  { minX, minY, width, height, perMm }: Size,
  content: string,
  channels: 1 | 3 | 4,
): Promise<Buffer> {
  const view = `${short(minX)} ${short(minY)} ${width / perMm} ${height / perMm}`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${view}">${content}</svg>`
  const image = sharp(Buffer.from(svg), { unlimited: true, limitInputPixels: false })
  if (channels === 4) return image.ensureAlpha().raw().toBuffer()
  const flat = image.flatten({ background: '#000' })
  return (channels === 1 ? flat.toColourspace('b-w') : flat.removeAlpha()).raw().toBuffer()
}

function withCopies({ width, height, perMm }: Size, rgba: Buffer): Texture {
  const levels = [{ offset: 0, width, height }]
  for (let last = levels[0]!; last.width > 8 && last.height > 8; last = levels.at(-1)!) {
    levels.push({
      offset: last.offset + last.width * last.height * 4,
      width: last.width >> 1,
      height: last.height >> 1,
    })
  }
  const end = levels.at(-1)!
  const data = new Uint8Array(new SharedArrayBuffer(end.offset + end.width * end.height * 4))
  data.set(rgba)
  for (let level = 1; level < levels.length; level++) {
    const [from, to] = [levels[level - 1]!, levels[level]!]
    const row = from.width * 4
    for (let y = 0; y < to.height; y++) {
      for (let x = 0; x < to.width; x++) {
        const source = from.offset + y * 2 * row + x * 8
        const target = to.offset + (y * to.width + x) * 4
        for (let part = 0; part < 4; part++) {
          const at = source + part
          data[target + part] = (data[at]! + data[at + 4]! + data[at + row]! + data[at + row + 4]! + 2) >> 2
        }
      }
    }
  }
  return { data, levels, perMm }
}
