/** A lossy WebP picture is one VP8 key frame in a wrapper: this takes it out. */
export function keyFrame(webp: Buffer): Buffer {
  for (let at = 12; at < webp.length;) {
    const size = webp.readUInt32LE(at + 4)
    if (webp.toString('latin1', at, at + 4) === 'VP8 ') return webp.subarray(at + 8, at + 8 + size)
    at += 8 + size + (size & 1)
  }
  throw new Error('This picture holds no VP8 frame.')
}

/** A video of key frames only, in clusters of a second. */
export function writeWebm(frames: Uint8Array[], width: number, height: number, rate: number): Buffer {
  const time = (frame: number) => Math.round((frame * 1000) / rate)
  const header = element(
    0x1a45dfa3,
    element(0x4286, 1),
    element(0x42f7, 1),
    element(0x42f2, 4),
    element(0x42f3, 8),
    element(0x4282, 'webm'),
    element(0x4287, 2),
    element(0x4285, 2),
  )
  const duration = Buffer.alloc(8)
  duration.writeDoubleBE(time(frames.length))
  const info = element(
    0x1549a966,
    element(0x2ad7b1, 1_000_000),
    element(0x4489, duration),
    element(0x4d80, 'render'),
    element(0x5741, 'render'),
  )
  // WebP counts colours by the rules for old television. Players take large pictures for high definition unless they are told.
  const colours = element(0x55b0, element(0x55b1, 6), element(0x55b9, 1), element(0x55ba, 1), element(0x55bb, 1))
  const track = element(
    0xae,
    element(0xd7, 1),
    element(0x73c5, 1),
    element(0x83, 1),
    element(0x86, 'V_VP8'),
    element(0xe0, element(0xb0, width), element(0xba, height), colours),
  )
  const starts = Array.from({ length: Math.ceil(frames.length / rate) }, (_, second) => second * rate)
  const clusters = starts.map((start) =>
    element(
      0x1f43b675,
      element(0xe7, time(start)),
      ...frames.slice(start, start + rate).map((frame, index) => {
        const head = Buffer.from([0x81, 0, 0, 0x80])
        head.writeInt16BE(time(start + index) - time(start), 1)
        return element(0xa3, head, frame)
      }),
    ),
  )
  // Where each second begins, so that players can jump. The index lies before them and has always the same size.
  const tracks = element(0x1654ae6b, track)
  const cues = (first: number) => {
    let at = first
    return element(
      0x1c53bb6b,
      ...clusters.map((cluster, index) => {
        const place = Buffer.alloc(6)
        place.writeUIntBE(at, 0, 6)
        at += cluster.length
        return element(0xbb, element(0xb3, time(starts[index]!)), element(0xb7, element(0xf7, 1), element(0xf1, place)))
      }),
    )
  }
  const before = info.length + tracks.length
  return Buffer.concat([header, element(0x18538067, info, tracks, cues(before + cues(0).length), ...clusters)])
}

function element(id: number, ...content: (Uint8Array | string | number)[]): Buffer {
  const data = Buffer.concat(
    content.map((part) => (typeof part === 'number' ? bytes(part) : Buffer.from(part as string))),
  )
  const length = Buffer.alloc(8)
  length.writeUIntBE(data.length, 2, 6)
  length[0] = 1
  return Buffer.concat([bytes(id), length, data])
}

function bytes(value: number): Buffer {
  const hex = value.toString(16)
  return Buffer.from(hex.padStart(hex.length + (hex.length % 2), '0'), 'hex')
}
