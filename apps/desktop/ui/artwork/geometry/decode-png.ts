import { Inflate } from 'pako'

/** Red, green, blue and alpha of each pixel, row by row from the upper left corner. */
export interface RgbaRaster {
  width: number
  height: number
  data: Uint8Array<ArrayBuffer>
}

interface Layout {
  /** How many bytes a pixel takes. */
  bytes: number
  /** Which of them are its red, green and blue. */
  color: [number, number, number]
  alpha?: number
}

const GRAY: Layout = { bytes: 1, color: [0, 0, 0] }
const PALETTE: Layout = { bytes: 1, color: [0, 0, 0] }
/** By the number that PNG gives to each type of colour. */
const LAYOUTS: Partial<Record<number, Layout>> = {
  0: GRAY,
  2: { bytes: 3, color: [0, 1, 2] },
  3: PALETTE,
  4: { bytes: 2, color: [0, 0, 0], alpha: 1 },
  6: { bytes: 4, color: [0, 1, 2], alpha: 3 },
}

const SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10]
const LARGEST_SIDE = 2 ** 31 - 1
/** A file of a few kilobytes can claim to be a picture that would fill the memory. */
export const MAX_PIXELS = 100_000_000
/** Some programs leave a little behind the last row. */
const MAX_SPARE_BYTES = 1024 * 1024

export const isPng = (bytes: Uint8Array): boolean => SIGNATURE.every((byte, index) => bytes[index] === byte)

/** Reads PNG files with eight bits a channel wherever there is no other decoder, and damaged ones that others refuse. */
export function decodePng(bytes: Uint8Array): RgbaRaster {
  if (!isPng(bytes)) throw new Error('not a PNG')
  const { width, height, colorType, palette, packed } = readChunks(bytes)
  if (Math.min(width, height) < 1 || Math.max(width, height) > LARGEST_SIDE) throw new Error('invalid PNG size')
  if (width * height > MAX_PIXELS) throw new Error('image has too many pixels')
  const layout = LAYOUTS[colorType]
  const rowBytes = width * (layout?.bytes ?? 1)
  const unpacked = inflate(packed, height * (1 + rowBytes))
  if (!layout) throw new Error(`unsupported PNG color type ${colorType}`)

  const data = new Uint8Array(width * height * 4)
  let above: Uint8Array = new Uint8Array(rowBytes)
  for (let y = 0; y < height; y++) {
    const start = y * (1 + rowBytes)
    const row = unpacked.subarray(start + 1, start + 1 + rowBytes) // shorter where the data end early
    undoFilter(unpacked[start] ?? 0, row, above, layout.bytes)
    for (let x = 0; x < width; x++) {
      const from = x * layout.bytes
      const to = (y * width + x) * 4
      layout.color.forEach((offset, channel) => {
        const value = row[from + offset] ?? 0
        data[to + channel] = layout === PALETTE ? (palette[value * 3 + channel] ?? 0) : value
      })
      data[to + 3] = layout.alpha === undefined ? 255 : (row[from + layout.alpha] ?? 255)
    }
    above = row
  }
  return { width, height, data }
}

function readChunks(bytes: Uint8Array) {
  const packed: Uint8Array[] = []
  let palette: Uint8Array = new Uint8Array()
  let header = { width: 0, height: 0, colorType: 0 }
  for (let at = SIGNATURE.length; bytes.length - at >= 12;) {
    const length = uint32(bytes, at)
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8))
    const data = bytes.subarray(at + 8, at + 8 + length)
    if (type === 'IHDR') {
      if (data[10] !== 0 || data[12] !== 0) throw new Error('unsupported PNG compression/interlace')
      if (data[8] !== 8) throw new Error('only 8-bit PNG is supported')
      header = { width: uint32(data, 0), height: uint32(data, 4), colorType: data[9] ?? 0 }
    } else if (type === 'PLTE') palette = data
    else if (type === 'IDAT') packed.push(data)
    else if (type === 'IEND') break
    at += 12 + length
  }
  return { ...header, palette, packed }
}

const uint32 = (bytes: Uint8Array, at: number): number =>
  new DataView(bytes.buffer, bytes.byteOffset, bytes.length).getUint32(at)

/** Ends as soon as there is much more than the rows need, so that a small file can't keep the page busy for long. */
function inflate(packed: readonly Uint8Array[], needed: number): Uint8Array {
  const unpacked = new Uint8Array(needed)
  let length = 0
  const stream = new Inflate()
  stream.onData = (chunk) => {
    unpacked.set(chunk.subarray(0, Math.max(0, needed - length)), Math.min(length, needed))
    length += chunk.length
    if (length > needed + MAX_SPARE_BYTES) throw new Error('PNG holds more than its size says')
  }
  for (const part of packed) stream.push(part)
  if (!stream.ended || stream.err) throw new Error(stream.msg || 'unexpected end of PNG data')
  return unpacked.subarray(0, length)
}

/** Rows are saved as differences to what lies left of them and above. */
function undoFilter(filter: number, row: Uint8Array, above: Uint8Array, pixelBytes: number): void {
  if (filter > 4) throw new Error(`unsupported PNG filter ${filter}`)
  if (filter === 0) return
  for (let index = 0; index < row.length; index++) {
    const left = row[index - pixelBytes] ?? 0
    const up = above[index] ?? 0
    const upLeft = above[index - pixelBytes] ?? 0
    const guess = [0, left, up, (left + up) >> 1, filter === 4 ? paeth(left, up, upLeft) : 0][filter]!
    row[index]! += guess
  }
}

/** Whichever of the three comes nearest to the slope that they make. */
function paeth(left: number, up: number, upLeft: number): number {
  const toLeft = Math.abs(up - upLeft)
  const toUp = Math.abs(left - upLeft)
  const toUpLeft = Math.abs(left + up - 2 * upLeft)
  if (toLeft <= toUp && toLeft <= toUpLeft) return left
  return toUp <= toUpLeft ? up : upLeft
}
