/** Writing and reading of the little of MP4 that one silent H.264 video needs. */

export interface Segment {
  /** The decoder's settings, as an "avcC" box holds them. */
  settings: Uint8Array
  /** The first is a key frame. */
  samples: Uint8Array[]
}

/** Takes the frames out of a file that the encoder has written: all of them lie one after another in its "mdat" box. */
export function readSegment(file: Buffer): Segment {
  const sizes = file.subarray(boxAt(file, 'stsz'))
  const count = sizes.readUInt32BE(16)
  const settings = boxAt(file, 'avcC')
  let at = boxAt(file, 'mdat') + 8
  const samples = Array.from({ length: count }, (_, index) => {
    const size = sizes.readUInt32BE(12) || sizes.readUInt32BE(20 + index * 4)
    return file.subarray(at, (at += size))
  })
  return { settings: file.subarray(settings + 8, settings + file.readUInt32BE(settings)), samples }
}

const WITHIN: Record<string, number> = { moov: 8, trak: 8, mdia: 8, minf: 8, stbl: 8, stsd: 16, avc1: 86 }

function boxAt(file: Buffer, name: string, from = 0, to = file.length): number {
  for (let at = from; at + 8 <= to; at += Math.max(8, file.readUInt32BE(at))) {
    const type = file.toString('latin1', at + 4, at + 8)
    if (type === name) return at
    const inner = WITHIN[type]
    const found = inner ? boxAt(file, name, at + inner, at + file.readUInt32BE(at)) : -1
    if (found >= 0) return found
  }
  return -1
}

/** The file begins with its index, so that players need not wait for the end, and knows its key frames, so that they can jump. */
export function writeMp4(segments: Segment[], width: number, height: number, rate: number): Buffer {
  const samples = segments.flatMap((segment) => segment.samples)
  let first = 1
  const keys = segments.map((segment) => (first += segment.samples.length) - segment.samples.length)
  const [scale, each] = [rate * 512, 512]
  const length = samples.length * each
  const matrix = u32(0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000)
  const index = (start: number) =>
    box(
      'moov',
      box('mvhd', u32(0, 0, 0, scale, length, 0x10000, 0x1000000, 0, 0), matrix, u32(0, 0, 0, 0, 0, 0, 2)),
      box(
        'trak',
        box('tkhd', u32(3, 0, 0, 1, 0, length, 0, 0, 0, 0), matrix, u32(width * 0x10000, height * 0x10000)),
        box(
          'mdia',
          box('mdhd', u32(0, 0, 0, scale, length, 0x55c40000)),
          box('hdlr', u32(0, 0), text('vide'), u32(0, 0, 0), text('\0')),
          box(
            'minf',
            box('vmhd', u32(1, 0, 0)),
            box('dinf', box('dref', u32(0, 1), box('url ', u32(1)))),
            box(
              'stbl',
              box(
                'stsd',
                u32(0, 1),
                box('avc1', picture(width, height), box('avcC', segments[0]!.settings), colours()),
              ),
              box('stts', u32(0, 1, samples.length, each)),
              box('stss', u32(0, keys.length, ...keys)),
              box('stsc', u32(0, 1, 1, samples.length, 1)),
              box('stsz', u32(0, 0, samples.length, ...samples.map((sample) => sample.length))),
              box('stco', u32(0, 1, start)),
            ),
          ),
        ),
      ),
    )
  const type = box('ftyp', text('isom'), u32(0x200), text('isomiso2avc1mp41'))
  return Buffer.concat([type, index(type.length + index(0).length + 8), box('mdat', ...samples)])
}

/** Which colours the numbers mean: without this, players guess from the picture's size. */
const colours = () => box('colr', text('nclx'), Buffer.from([0, 1, 0, 1, 0, 1, 0]))

function picture(width: number, height: number): Buffer {
  const entry = Buffer.alloc(78)
  entry.writeUInt16BE(1, 6)
  entry.writeUInt16BE(width, 24)
  entry.writeUInt16BE(height, 26)
  entry.writeUInt32BE(0x480000, 28)
  entry.writeUInt32BE(0x480000, 32)
  entry.writeUInt16BE(1, 40)
  entry.writeUInt16BE(24, 74)
  entry.writeUInt16BE(0xffff, 76)
  return entry
}

const text = (value: string) => Buffer.from(value, 'latin1')

function u32(...values: number[]): Buffer {
  const data = Buffer.alloc(values.length * 4)
  values.forEach((value, index) => data.writeUInt32BE(value, index * 4))
  return data
}

function box(name: string, ...content: Uint8Array[]): Buffer {
  const length = content.reduce((sum, { length: size }) => sum + size, 8)
  return Buffer.concat([u32(length), text(name), ...content])
}
