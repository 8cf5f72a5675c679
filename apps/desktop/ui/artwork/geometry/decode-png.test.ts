/*
 * Tests `decodePng` on files of two kinds. `png` builds tiny ones byte by byte, which allows
 * headers and data that an ordinary encoder wouldn't write, and sharp packs a larger one to check
 * the filters against an independent encoder. The last table holds the refusals, each with a part
 * of its message.
 */
import { deflateSync } from 'node:zlib'
import { crc32 } from '@orvenix/common/zip'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { decodePng } from './decode-png.ts'

/**
 * What is left out makes a picture of one pixel with eight bits a channel, in RGBA and not
 * interlaced.
 */
interface Made {
  size?: [width: number, height: number]
  depth?: number
  colorType?: number
  interlace?: number
  palette?: number[]
  /** Each begins with the number of its filter. */
  rows?: number[][]
  /** In place of what the rows become. */
  packed?: Buffer
}

function png({ size = [1, 1], depth = 8, colorType = 6, interlace = 0, palette, rows = [], packed }: Made): Buffer {
  const chunk = (type: string, data: Uint8Array | number[]) => {
    // The length counts the data alone, while the checksum covers the type as well.
    const [length, crc] = [Buffer.alloc(4), Buffer.alloc(4)]
    const named = Buffer.concat([Buffer.from(type), Buffer.from(data)])
    length.writeUInt32BE(data.length)
    crc.writeUInt32BE(crc32(named))
    return Buffer.concat([length, named, crc])
  }
  // Width and height open the header as big-endian numbers of four bytes, at 0 and 4.
  const sides = Buffer.alloc(8)
  size.forEach((side, index) => sides.writeUInt32BE(side, index * 4))
  return Buffer.concat([
    Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]),
    chunk('IHDR', [...sides, depth, colorType, 0, 0, interlace]),
    ...(palette ? [chunk('PLTE', palette), chunk('tRNS', [0, 0])] : []),
    chunk('IDAT', packed ?? deflateSync(Buffer.from(rows.flat()))),
    chunk('IEND', []),
  ])
}

// Two pixels side by side unless a case says otherwise. Index 9 lies outside the palette of two
// colours and comes out black. Where the row ends early, missing colours become 0 and a missing
// alpha 255.
test.each<[string, Made, number[]]>([
  ['gray', { colorType: 0, rows: [[0, 10, 20]] }, [10, 10, 10, 255, 20, 20, 20, 255]],
  ['colors', { colorType: 2, rows: [[0, 1, 2, 3, 4, 5, 6]] }, [1, 2, 3, 255, 4, 5, 6, 255]],
  ['a palette', { colorType: 3, palette: [1, 2, 3, 4, 5, 6], rows: [[0, 1, 9]] }, [4, 5, 6, 255, 0, 0, 0, 255]],
  ['gray with alpha', { colorType: 4, rows: [[0, 10, 0, 20, 99]] }, [10, 10, 10, 0, 20, 20, 20, 99]],
  ['data that end early', { rows: [[0, 1, 2, 3, 4, 5]] }, [1, 2, 3, 4, 5, 0, 0, 255]],
])('a PNG with %s', (_what, made, pixels) => {
  expect([...decodePng(png({ size: [2, 1], ...made })).data]).toEqual(pixels)
})

test('a PNG comes out as another program has packed it, with all its filters', async () => {
  const [width, height] = [64, 48]
  const data = Buffer.alloc(width * height * 4)
  // Each row is like what one of the filters expects.
  data.forEach((_, index) => {
    // Values are filled in order, so the same channel of the pixel before and of the one above are
    // already there. In the first row there is nothing above, which counts as 0.
    const [left, up] = [data[index - 4] ?? 0, data[index - width * 4] ?? 0]
    // The row number modulo 4 picks the pattern: index 1000 is in row 3 of 64 pixels and takes the
    // mean of left and up.
    const expected = [(index * index) >> 9, left, up, (left + up) >> 1][Math.floor(index / 4 / width) % 4]!
    // Adds 0, 1 or 2, so that a filter leaves small differences and not just zeros.
    data[index] = expected + ((index * 7) % 3)
  })
  const raw = { width, height, channels: 4 } as const
  // Adaptive filtering lets the encoder choose a filter for each row.
  const file = await sharp(data, { raw }).png({ adaptiveFiltering: true }).toBuffer()
  const decoded = decodePng(file)
  expect([decoded.width, decoded.height]).toEqual([width, height])
  expect(data.equals(decoded.data)).toBe(true)
})

/**
 * Zeros pack so tightly that a small file unpacks to millions of bytes.
 */
const zeros = (length: number) => deflateSync(Buffer.alloc(length))

// The interlaced file also has 16 bits, which shows that interlacing is checked first. The huge
// one claims 400 million pixels and is refused before anything is unpacked. For the last, one
// pixel needs 5 bytes, and 3,000,000 exceed the spare 1024 × 1024.
test.each<[string, Uint8Array, string]>([
  ['is a JPEG', Buffer.from([0xff, 0xd8, 0xff]), 'not a PNG'],
  ['ends after its signature', png({}).subarray(0, 8), 'invalid PNG size'],
  ['has 16 bits a channel', png({ depth: 16 }), 'only 8-bit'],
  ['is interlaced', png({ depth: 16, interlace: 1 }), 'interlace'],
  ['has an unknown type', png({ colorType: 5 }), 'color type 5'],
  ['has an unknown filter', png({ rows: [[7, 0, 0, 0, 0]] }), 'filter 7'],
  ['is cut off', png({ packed: zeros(5).subarray(0, -5) }), 'unexpected end'],
  ['is damaged', png({ packed: Buffer.from([1, 2, 3, 4]) }), 'header'],
  ['claims to be huge', png({ size: [20_000, 20_000] }), 'too many pixels'],
  ['unpacks to far more than its size', png({ packed: zeros(3_000_000) }), 'more than its size says'],
])('a PNG that %s is refused', (_why, file, message) => expect(() => decodePng(file)).toThrow(message))
