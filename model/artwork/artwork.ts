import type { ResolvedArtOptions } from './options.ts'

/** In pixels. Marks are at least 0.2 mm large, so even a board of 400 mm shows no more of a picture. */
export const LONGEST_SIDE = 2000

/** A decoded picture, row by row from its upper left corner. */
export interface ArtGrayImage {
  width: number
  height: number
  /** 0 is black, 255 white. */
  pixels: Uint8Array | Uint8ClampedArray
  /** Red, green, blue and alpha of each pixel, for art in colours. */
  rgba?: Uint8Array | Uint8ClampedArray | undefined
}

/** As a picture with red, green, blue and alpha looks on white paper. */
export function grayOf({ width, height, data }: { width: number; height: number; data: Uint8Array }): ArtGrayImage {
  const pixels = new Uint8Array(width * height)
  for (let index = 0, at = 0; index < pixels.length; index++, at += 4) {
    const luma = 0.299 * data[at]! + 0.587 * data[at + 1]! + 0.114 * data[at + 2]!
    const alpha = data[at + 3]! / 255
    pixels[index] = Math.round(luma * alpha + 255 * (1 - alpha))
  }
  return { width, height, pixels }
}

/** One mark on the board, in millimetres. Ids are made of its text, so the order of the fields counts. */
export type ArtPrimitive = ArtCircle | ArtRect | ArtLine

export interface ArtCircle {
  kind: 'circle'
  x: number
  y: number
  /** The diameter. */
  d: number
  color?: string
}

export interface ArtRect {
  kind: 'rect'
  /** The upper left corner. */
  x: number
  y: number
  w: number
  h: number
}

/** With round ends, which reach half its width beyond it. */
export interface ArtLine {
  kind: 'line'
  x1: number
  y1: number
  x2: number
  y2: number
  w: number
}

/** Only art in colours has some of its own. */
export const colorOf = (mark: ArtPrimitive): string | undefined => (mark.kind === 'circle' ? mark.color : undefined)

export interface ArtConversion {
  /** With the pitch that was needed. */
  options: ResolvedArtOptions
  /** What is left within the image's crop and the board's edge. */
  clipped: ArtPrimitive[]
}
