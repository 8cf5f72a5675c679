import { type FileHandle, open } from 'node:fs/promises'
import { posix } from 'node:path'
import { pipeline } from 'node:stream'
import { createInflateRaw, inflateRawSync } from 'node:zlib'

const END_RECORD = 22
const DIRECTORY_HEADER = 46
const LOCAL_HEADER = 30
const MAX_COMMENT = 0xffff
const MAX_DIRECTORY_BYTES = 16 * 1024 * 1024
const MAX_LINK_BYTES = 4_096
const CHUNK_BYTES = 256 * 1024

/** Marks a size that stands elsewhere, in the extension for archives above 4 GiB. */
const ELSEWHERE = 0xffffffff
const DEFLATED = 8
/** Extra fields that replace an entry's sizes or its name, so that we would check others than are unpacked. */
const REFUSED_EXTENSIONS = [0x0001, 0x7075]
const [FOLDER, FILE, LINK, UNSTATED] = [0x4000, 0x8000, 0xa000, 0]

const ROOT = 'CADRuntime.app/'
// oxlint-disable-next-line no-control-regex -- these are what is looked for
const UNSAFE_CHARACTERS = /[\\\u0000-\u001f]/

/** An entry as the archive's directory describes it. */
interface Entry {
  flags: number
  method: number
  compressedSize: number
  size: number
  kind: number
  localHeader: number
  rawName: Buffer
  name: string
  extra: Buffer
}

/**
 * Proves that a ZIP archive can create only files, folders and links inside "CADRuntime.app", of at most `maxBytes`
 * together. Fails with what is wrong.
 */
export async function validateCadArchive(path: string, maxBytes: number): Promise<void> {
  const file = await open(path)
  try {
    const { entries, directory, start } = await readDirectory(file)
    const paths = new Set<string>()
    const links = new Set<string>()
    let position = 0
    let total = 0
    for (let index = 0; index < entries; index++) {
      const { entry, length } = readEntry(directory.subarray(position))
      const data = await findData(file, entry, start)
      checkExtraField(entry.extra, 'ZIP')
      const key = pathKey(entry.name)
      if (paths.has(key)) throw new Error('Duplicate archive path')
      paths.add(key)
      await checkSize(file, entry, data)
      if (![FOLDER, FILE, LINK, UNSTATED].includes(entry.kind)) throw new Error('Special file in runtime archive')
      total += entry.size
      if (total > maxBytes) throw new Error('Runtime archive exceeds advertised installed size')
      if (entry.kind === LINK) {
        await checkLink(file, entry, data)
        links.add(key)
      }
      position += length
    }
    if (position !== directory.length) throw new Error('Unexpected ZIP directory data')
    for (const key of paths) {
      if (foldersOf(key).some((folder) => links.has(folder))) throw new Error('Archive writes through a symlink')
    }
  } finally {
    await file.close()
  }
}

async function readDirectory(file: FileHandle): Promise<{ entries: number; directory: Buffer; start: number }> {
  const { size: fileSize } = await file.stat()
  const tailStart = Math.max(0, fileSize - END_RECORD - MAX_COMMENT)
  const tail = await read(file, tailStart, fileSize - tailStart)
  let end = tail.length - END_RECORD
  while (end >= 0 && !isEndRecord(tail.subarray(end))) end--
  if (end < 0 || tail.readUInt32LE(end + 4) !== 0) throw new Error('Unsupported runtime ZIP') // not one of several files

  const entries = tail.readUInt16LE(end + 10)
  const size = tail.readUInt32LE(end + 12)
  const start = tail.readUInt32LE(end + 16)
  if (entries === 0xffff || size > MAX_DIRECTORY_BYTES || start + size !== tailStart + end) {
    throw new Error('Invalid runtime ZIP directory')
  }
  return { entries, directory: await read(file, start, size), start }
}

/** The record's comment reaches to the end of the file, and may itself contain what looks like such a record. */
const isEndRecord = (bytes: Buffer): boolean =>
  bytes.readUInt32LE(0) === 0x06054b50 && END_RECORD + bytes.readUInt16LE(20) === bytes.length

function readEntry(bytes: Buffer): { entry: Entry; length: number } {
  if (bytes.length < DIRECTORY_HEADER || bytes.readUInt32LE(0) !== 0x02014b50) throw new Error('Invalid ZIP entry')
  const nameEnd = DIRECTORY_HEADER + bytes.readUInt16LE(28)
  const extraEnd = nameEnd + bytes.readUInt16LE(30)
  const length = extraEnd + bytes.readUInt16LE(32)
  const rawName = bytes.subarray(DIRECTORY_HEADER, nameEnd)
  const entry = {
    flags: bytes.readUInt16LE(8),
    method: bytes.readUInt16LE(10),
    compressedSize: bytes.readUInt32LE(20),
    size: bytes.readUInt32LE(24),
    kind: bytes.readUInt16LE(40) & 0xf000, // the upper half of the attributes is the Unix mode
    localHeader: bytes.readUInt32LE(42),
    rawName,
    name: rawName.toString(),
    extra: bytes.subarray(nameEnd, extraEnd),
  }
  const isEncrypted = (entry.flags & 1) !== 0
  const isLarge = entry.compressedSize === ELSEWHERE || entry.size === ELSEWHERE
  if (length > bytes.length || isEncrypted || ![0, DEFLATED].includes(entry.method) || isLarge) {
    throw new Error('Unsupported ZIP entry')
  }
  checkName(entry.name)
  return { entry, length }
}

function checkName(name: string): void {
  const hasDots = name.split('/').some((segment) => segment === '.' || segment === '..')
  if (!name.startsWith(ROOT) || UNSAFE_CHARACTERS.test(name) || hasDots || name.includes('//')) {
    throw new Error('Unsafe archive path')
  }
}

/** Where the entry's data begins. The header before it must agree, since programs unpack by the one or the other. */
async function findData(file: FileHandle, entry: Entry, directoryStart: number): Promise<number> {
  const header = await read(file, entry.localHeader, LOCAL_HEADER)
  if (
    header.length < LOCAL_HEADER ||
    header.readUInt32LE(0) !== 0x04034b50 ||
    header.readUInt16LE(6) !== entry.flags ||
    header.readUInt16LE(8) !== entry.method ||
    header.readUInt16LE(26) !== entry.rawName.length
  ) {
    throw new Error('Invalid ZIP local header')
  }
  const nameStart = entry.localHeader + LOCAL_HEADER
  const extraStart = nameStart + entry.rawName.length
  const dataStart = extraStart + header.readUInt16LE(28)
  const nameAndExtra = await read(file, nameStart, dataStart - nameStart)
  const rawName = nameAndExtra.subarray(0, entry.rawName.length)
  if (!rawName.equals(entry.rawName)) throw new Error('ZIP local path differs from directory')
  if (!Buffer.from(entry.name).equals(rawName)) throw new Error('Invalid UTF-8 archive path')
  checkExtraField(nameAndExtra.subarray(entry.rawName.length), 'local ZIP')
  if (dataStart + entry.compressedSize > directoryStart) throw new Error('ZIP data overlaps directory')
  return dataStart
}

function checkExtraField(field: Buffer, where: string): void {
  for (let at = 0; at < field.length;) {
    if (field.length - at < 4) throw new Error(`Malformed ${where} extra field`)
    const id = field.readUInt16LE(at)
    at += 4 + field.readUInt16LE(at + 2)
    if (REFUSED_EXTENSIONS.includes(id) || at > field.length) throw new Error(`Unsupported ${where} path extension`)
  }
}

/** Inflates the entry without keeping anything, and ends as soon as there is more than it claims. */
async function checkSize(file: FileHandle, { compressedSize, size, method }: Entry, start: number): Promise<void> {
  if (compressedSize === 0) {
    if (size > 0) throw new Error('ZIP entry lacks compressed data')
    return
  }
  const data = readChunks(file, start, compressedSize)
  const content: AsyncIterable<Buffer> = method === DEFLATED ? pipeline(data, createInflateRaw(), () => {}) : data
  let length = 0
  for await (const chunk of content) {
    length += chunk.length
    if (length > size) throw new Error('ZIP entry exceeds advertised size')
  }
  if (length !== size) throw new Error('ZIP entry size mismatch')
}

async function checkLink(
  file: FileHandle,
  { name, compressedSize, size, method }: Entry,
  start: number,
): Promise<void> {
  if (size > MAX_LINK_BYTES || compressedSize > 2 * MAX_LINK_BYTES) throw new Error('Invalid archive link')
  const data = await read(file, start, compressedSize)
  const target = (method === DEFLATED ? inflateRawSync(data, { maxOutputLength: MAX_LINK_BYTES }) : data).toString()
  const end = posix.join(posix.dirname(name), target)
  if (!target || UNSAFE_CHARACTERS.test(target) || target.startsWith('/') || !end.startsWith(ROOT)) {
    throw new Error('Escaping archive link')
  }
}

/** On a Mac names that differ only in case, or in how accents are written, are one file. */
const pathKey = (name: string): string => name.replace(/\/$/, '').normalize('NFC').toLowerCase()

function foldersOf(key: string): string[] {
  const segments = key.split('/')
  return segments.slice(1).map((_, index) => segments.slice(0, index + 1).join('/'))
}

async function* readChunks(file: FileHandle, start: number, length: number): AsyncGenerator<Buffer> {
  for (let done = 0; done < length; done += CHUNK_BYTES) {
    yield await read(file, start + done, Math.min(CHUNK_BYTES, length - done))
  }
}

/** Fewer bytes where the file ends before. */
async function read(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const buffer = Buffer.alloc(length)
  const { bytesRead } = await file.read(buffer, 0, length, position)
  return buffer.subarray(0, bytesRead)
}
