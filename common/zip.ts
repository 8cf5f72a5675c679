export interface ZipEntry {
  /** The entry's path, with "/" between folders. */
  name: string
  data: Uint8Array
  /** The same, compressed by DEFLATE. Without it the data are stored as they are. */
  deflated?: Uint8Array
}

const LOCAL_HEADER = 30
const CENTRAL_HEADER = 46
const END_RECORD = 22
const VERSION = 20
const UTF8_NAMES = 0x0800
const DEFLATED = 8
const [LOCAL_MARK, CENTRAL_MARK, END_MARK] = [0x04034b50, 0x02014b50, 0x06054b50]

/** A ZIP archive of up to 65,535 entries and 4 GiB. Without a time for them, equal entries give equal bytes. */
export function buildZip(entries: readonly ZipEntry[], time?: Date): Uint8Array<ArrayBuffer> {
  const pieces = zipPieces(entries, time)
  const archive = new Uint8Array(pieces.reduce((size, piece) => size + piece.length, 0))
  let end = 0
  for (const piece of pieces) {
    archive.set(piece, end)
    end += piece.length
  }
  return archive
}

/** The same archive in the pieces that follow each other in it. The entries' own bytes are among them, not copies. */
export function zipPieces(entries: readonly ZipEntry[], time?: Date): Uint8Array[] {
  const names = entries.map((entry) => new TextEncoder().encode(entry.name))
  const namesSize = names.reduce((size, name) => size + name.length, 0)
  const directorySize = entries.length * CENTRAL_HEADER + namesSize
  const directory = new Uint8Array(directorySize + END_RECORD)
  const view = new DataView(directory.buffer)

  /** What the entry's header before its data and the one in the directory have in common. */
  function writeFields(view: DataView, at: number, { data, deflated }: ZipEntry, crc: number, nameLength: number) {
    view.setUint16(at, VERSION, true)
    view.setUint16(at + 2, UTF8_NAMES, true)
    view.setUint16(at + 4, deflated ? DEFLATED : 0, true)
    view.setUint32(at + 6, time ? packedTime(time) : 0, true)
    view.setUint32(at + 10, crc, true)
    view.setUint32(at + 14, (deflated ?? data).length, true)
    view.setUint32(at + 18, data.length, true)
    view.setUint16(at + 22, nameLength, true)
  }

  let local = 0
  let central = 0
  const pieces = entries.flatMap((entry, index) => {
    const name = names[index]!
    const stored = entry.deflated ?? entry.data
    const crc = crc32(entry.data)
    view.setUint32(central, CENTRAL_MARK, true)
    view.setUint16(central + 4, VERSION, true)
    writeFields(view, central + 6, entry, crc, name.length)
    view.setUint32(central + 42, local, true)
    directory.set(name, central + CENTRAL_HEADER)
    central += CENTRAL_HEADER + name.length

    const header = new Uint8Array(LOCAL_HEADER + name.length)
    const headerView = new DataView(header.buffer)
    headerView.setUint32(0, LOCAL_MARK, true)
    writeFields(headerView, 4, entry, crc, name.length)
    header.set(name, LOCAL_HEADER)
    local += header.length + stored.length
    return [header, stored]
  })
  view.setUint32(central, END_MARK, true)
  view.setUint16(central + 8, entries.length, true)
  view.setUint16(central + 10, entries.length, true)
  view.setUint32(central + 12, directorySize, true)
  view.setUint32(central + 16, local, true)
  return [...pieces, directory]
}

/**
 * What an archive of `buildZip` stores under this name, or nothing. Fails if it is damaged, or if another program has packed it
 * in a way of its own.
 */
export function storedEntry(archive: Uint8Array, name: string): Uint8Array | undefined {
  const view = new DataView(archive.buffer, archive.byteOffset, archive.length)
  const end = archive.length - END_RECORD
  const check = (isSound: boolean) => {
    if (!isSound) throw new Error('The ZIP archive is damaged, or was packed by another program.')
  }
  /** Whether a header of this length begins here. */
  const isHeader = (at: number, length: number, mark: number) => at + length <= end && view.getUint32(at, true) === mark

  check(end >= 0 && view.getUint32(end, true) === END_MARK)
  let central = view.getUint32(end + 16, true)
  for (let left = view.getUint16(end + 10, true); left > 0; left--) {
    check(isHeader(central, CENTRAL_HEADER, CENTRAL_MARK))
    const next = central + CENTRAL_HEADER + view.getUint16(central + 28, true)
    if (new TextDecoder().decode(archive.subarray(central + CENTRAL_HEADER, next)) === name) {
      const local = view.getUint32(central + 42, true)
      check(isHeader(local, LOCAL_HEADER, LOCAL_MARK))
      const start = local + LOCAL_HEADER + view.getUint16(local + 26, true)
      const size = view.getUint32(central + 24, true)
      const data = archive.subarray(start, start + size)
      const isStored = view.getUint16(central + 10, true) === 0
      check(isStored && data.length === size && crc32(data) === view.getUint32(central + 16, true))
      return data
    }
    central = next
  }
  return undefined
}

/** In the local time, to two seconds: the date stands in the upper half. */
const packedTime = (time: Date): number =>
  (((time.getFullYear() - 1980) << 25) |
    ((time.getMonth() + 1) << 21) |
    (time.getDate() << 16) |
    (time.getHours() << 11) |
    (time.getMinutes() << 5) |
    (time.getSeconds() >> 1)) >>>
  0

/** What a byte adds to the checksum when 0 to 15 further bytes follow it: so sixteen bytes are taken in one step. */
const [T0, T1, T2, T3, T4, T5, T6, T7, T8, T9, T10, T11, T12, T13, T14, T15] = crcTables() as Sixteen<Int32Array>
type Sixteen<T> = [T, T, T, T, T, T, T, T, T, T, T, T, T, T, T, T]

function crcTables(): Int32Array[] {
  const first = Int32Array.from({ length: 256 }, (_, byte) => {
    let crc = byte
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1
    return crc
  })
  const tables = [first]
  while (tables.length < 16) tables.push(tables.at(-1)!.map((crc) => (crc >>> 8) ^ first[crc & 255]!))
  return tables
}

/** The CRC-32 checksum that ZIP archives carry. */
export function crc32(bytes: Uint8Array): number {
  const start = -bytes.byteOffset & 3 // a word begins only at every fourth byte of the memory
  const steps = (bytes.length - start) >> 4
  if (steps <= 0) return ~crcOfBytes(-1, bytes) >>> 0
  const words = new Int32Array(bytes.buffer, bytes.byteOffset + start, steps * 4)
  let crc = crcOfBytes(-1, bytes.subarray(0, start))
  for (let i = 0; i < words.length; i += 4) {
    const a = words[i]! ^ crc
    const b = words[i + 1]!
    const c = words[i + 2]!
    const d = words[i + 3]!
    crc =
      T15[a & 255]! ^
      T14[(a >>> 8) & 255]! ^
      T13[(a >>> 16) & 255]! ^
      T12[a >>> 24]! ^
      T11[b & 255]! ^
      T10[(b >>> 8) & 255]! ^
      T9[(b >>> 16) & 255]! ^
      T8[b >>> 24]! ^
      T7[c & 255]! ^
      T6[(c >>> 8) & 255]! ^
      T5[(c >>> 16) & 255]! ^
      T4[c >>> 24]! ^
      T3[d & 255]! ^
      T2[(d >>> 8) & 255]! ^
      T1[(d >>> 16) & 255]! ^
      T0[d >>> 24]!
  }
  return ~crcOfBytes(crc, bytes.subarray(start + steps * 16)) >>> 0
}

function crcOfBytes(crc: number, bytes: Uint8Array): number {
  for (const byte of bytes) crc = (crc >>> 8) ^ T0[(crc ^ byte) & 255]!
  return crc
}
