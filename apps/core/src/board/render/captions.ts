import { counted } from '@orvenix/common/counted'
import sharp from 'sharp'
import type { BoardScene } from '../pcb/scene.ts'
import { textShapes, textWidth } from '../stroke-text.ts'
import { coloured, paths } from '../svg.ts'
import type { Background } from './painter.ts'

/** A line of text, ready to be laid over a frame. */
export interface Caption {
  pixels: Uint8Array
  width: number
  height: number
  left: number
  top: number
}

/** What the board is called, and below it its size, layers and largest chip. */
export function captionsOf(
  { box, copper, parts }: BoardScene,
  name: string,
  background: Background,
  width: number,
  height: number,
): Promise<Caption[]> {
  const ink = background === 'dark' ? '#f2f3f4' : '#22262b'
  const [chip] = parts.filter(({ ref }) => /^(U|IC)/.test(ref)).toSorted((a, b) => b.pads.length - a.pads.length)
  const size = `${Math.round(box.maxX - box.minX)} x ${Math.round(box.maxY - box.minY)} mm`
  const layers = counted(copper.length, 'layer')
  const facts = [size, layers, chip?.value].filter(Boolean).join('  /  ')
  return Promise.all([
    caption(name, height / 18, ink, width, height * 0.82),
    caption(facts, height / 36, ink, width, height * 0.91),
  ])
}

/** In the strokes that boards are printed with, so that no font has to be there. */
async function caption(text: string, wanted: number, ink: string, room: number, top: number): Promise<Caption> {
  const size = Math.min(wanted, (room * 0.9) / textWidth(text, 1))
  const [width, height] = [Math.ceil(textWidth(text, size) + size), Math.ceil(size * 1.8)]
  const shapes = textShapes({
    text,
    x: width / 2,
    y: height / 2,
    angle: 0,
    width: size,
    height: size,
    thickness: size * 0.15,
    mirrored: false,
    italic: false,
    horizontal: 'center',
    vertical: 'center',
  })
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${coloured(ink, paths(shapes))}</svg>`
  const pixels = await sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer()
  return { pixels, width, height, left: Math.round(room * 0.05 - size / 2), top: Math.round(top) }
}
