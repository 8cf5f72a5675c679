import h264 from 'h264-mp4-encoder'
import sharp from 'sharp'
import type { Caption } from './captions.ts'
import type { Model } from './model.ts'
import type { Shot } from './moves.ts'
import { readSegment, type Segment } from './mp4.ts'
import { type Look, Painter } from './painter.ts'
import { keyFrame } from './webm.ts'

export type VideoFormat = 'mp4' | 'webm' | 'gif'

/** What all frames of a video have in common. */
export interface Film {
  model: Model
  look: Look
  formats: VideoFormat[]
  /** Frames in a second. */
  rate: number
  captions: Caption[]
  /** Each so many-th frame is one of the GIF, as wide as this. */
  gif: { every: number; width: number }
}

/** Some frames that follow each other. */
export interface Scene {
  start: number
  shots: Shot[]
  /** Whether the first is also the poster. */
  poster: boolean
}

/** A scene in the forms that the formats are joined from. */
export interface Take {
  start: number
  h264?: Segment
  vp8: Uint8Array[]
  gif: Uint8Array[]
  poster?: Uint8Array
}

/** Frames in which a caption comes; the second one comes half a second later. */
const FADE = 10

/** Paints scenes of one film, one after another. */
export function sceneMaker(film: Film, onFrame: () => void): (scene: Scene) => Promise<Take> {
  const { model, look, formats, rate, captions, gif } = film
  const { width, height } = look
  const painter = new Painter(model, look)
  const raw = { raw: { width, height, channels: 4 as const } }
  return async ({ start, shots, poster }) => {
    const take: Take = { start, vp8: [], gif: [] }
    const encoder = formats.includes('mp4') ? await h264.createH264MP4Encoder() : undefined
    if (encoder) {
      // From a quantiser of 22 on, grey backgrounds get pink and green spots.
      const quality = { speed: 10, quantizationParameter: 20, groupOfPictures: shots.length }
      // All encoders of a thread share one file system.
      Object.assign(encoder, { width, height, frameRate: rate, ...quality, outputFilename: `${start}.mp4` })
      encoder.initialize()
    }
    for (const [index, { view, frame }] of shots.entries()) {
      const number = start + index
      const pixels = painter.paint(view, frame)
      for (const [line, caption] of captions.entries()) {
        const shown = Math.min(1, (number - (line * rate) / 2) / FADE)
        if (shown > 0) overlay(pixels, width, caption, shown)
      }
      const solid = look.background === 'transparent' ? onWall(pixels) : pixels
      encoder?.addFrameYuv(toYuv(solid, width, height))
      if (formats.includes('webm')) {
        take.vp8.push(keyFrame(await sharp(solid, raw).removeAlpha().webp({ quality: 78, effort: 1 }).toBuffer()))
      }
      if (formats.includes('gif') && number % gif.every === 0) {
        take.gif.push(await sharp(pixels, raw).resize(gif.width).raw().toBuffer())
      }
      onFrame()
    }
    if (encoder) {
      encoder.finalize()
      take.h264 = readSegment(Buffer.from(encoder.FS.readFile(encoder.outputFilename)))
      encoder.FS.unlink(encoder.outputFilename)
      encoder.delete()
    }
    const [first] = shots
    if (poster && first) {
      const fine = new Painter(model, { ...look, passes: 16, shaded: 4 })
      take.poster = await sharp(fine.paint(first.view, first.frame), raw).png().toBuffer()
    }
    return take
  }
}

function overlay(pixels: Uint8ClampedArray, width: number, image: Caption, shown: number): void {
  for (let row = 0; row < image.height; row++) {
    let from = row * image.width * 4
    let to = ((row + image.top) * width + image.left) * 4
    for (let column = 0; column < image.width; column++, from += 4, to += 4) {
      const cover = (image.pixels[from + 3]! / 255) * shown
      if (cover === 0) continue
      for (let part = 0; part < 3; part++) {
        pixels[to + part]! += (image.pixels[from + part]! - pixels[to + part]!) * cover
      }
      pixels[to + 3]! += (255 - pixels[to + 3]!) * cover
    }
  }
}

/** Only a GIF can be clear; the others show the board before a plain light wall. */
function onWall(pixels: Uint8ClampedArray): Uint8ClampedArray {
  const solid = pixels.slice()
  for (let at = 0; at < solid.length; at += 4) {
    const cover = solid[at + 3]! / 255
    for (let part = 0; part < 3; part++) solid[at + part] = solid[at + part]! * cover + 232 * (1 - cover)
  }
  return solid
}

/** Brightness for each pixel and colour for each four, by the rules for high definition. */
function toYuv(rgba: Uint8ClampedArray, width: number, height: number): Uint8Array {
  const yuv = new Uint8Array((width * height * 3) / 2)
  for (let at = 0, from = 0; at < width * height; at++, from += 4) {
    yuv[at] = (47 * rgba[from]! + 157 * rgba[from + 1]! + 16 * rgba[from + 2]! + 4224) >> 8
  }
  let [u, v] = [width * height, (width * height * 5) / 4]
  for (let row = 0; row < height; row += 2) {
    for (let column = 0; column < width; column += 2) {
      const a = (row * width + column) * 4
      const b = a + width * 4
      const red = (rgba[a]! + rgba[a + 4]! + rgba[b]! + rgba[b + 4]!) >> 2
      const green = (rgba[a + 1]! + rgba[a + 5]! + rgba[b + 1]! + rgba[b + 5]!) >> 2
      const blue = (rgba[a + 2]! + rgba[a + 6]! + rgba[b + 2]! + rgba[b + 6]!) >> 2
      yuv[u++] = (-26 * red - 86 * green + 112 * blue + 32896) >> 8
      yuv[v++] = (112 * red - 102 * green - 10 * blue + 32896) >> 8
    }
  }
  return yuv
}
