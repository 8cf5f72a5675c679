/*
 * Builds small ZIP archives in memory, some sound and others false in some point, and feeds them
 * to validateCadArchive. A TestEntry gives the true content, while its `local` and `directory`
 * parts override what the two headers claim; End does the same for the record that closes the
 * archive. The zip function turns these into bytes, and check writes them to a temporary folder
 * shared by the tests and runs the validator. The table pairs a lie with the exact refusal it must
 * meet.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { deflateRawSync } from 'node:zlib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { validateCadArchive } from './archive-check.ts'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orvenix-archive-'))
})
afterAll(() => rm(folder, { recursive: true }))

/** What both headers of an entry say of it. Each can be made to lie. */
interface Header {
  signature: number
  flags: number
  method: number
  compressedSize: number
  size: number
  name: string | Buffer
  /**
   * Hex digits, as in '55540100aa': the id 0x5455, a length of 1 and then that one byte.
   */
  extra: string
}

interface TestEntry {
  name: string
  text?: string
  deflated?: boolean
  /** The Unix mode, by default none. */
  mode?: number
  directory?: Partial<Header>
  local?: Partial<Header>
}

interface End {
  disk?: number
  entries?: number
  size?: number
  comment?: string
  /** Bytes between the directory and its end record. */
  gap?: string
  /**
   * Bytes after the comment that its length does not count, so that no end record fits the end of
   * the file.
   */
  rest?: string
}

const uint = (bytes: number, ...values: number[]) =>
  Buffer.concat(
    values.map((value) => {
      const buffer = Buffer.alloc(bytes)
      buffer.writeUIntLE(value, 0, bytes)
      return buffer
    }),
  )

function zip(entries: TestEntry[], end: End = {}): Buffer {
  const files: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0
  for (const { name, text = '', deflated = false, mode = 0, ...lies } of entries) {
    const data = deflated ? deflateRawSync(text) : Buffer.from(text)
    const truth = { flags: 0, method: deflated ? 8 : 0, compressedSize: data.length, size: Buffer.byteLength(text) }
    // The overrides are spread last, so they win over the true values, the signature and the name
    // included.
    const local: Header = { signature: 0x04034b50, ...truth, name, extra: '', ...lies.local }
    const central: Header = { signature: 0x02014b50, ...truth, name, extra: '', ...lies.directory }
    const fields = (header: Header) => {
      const [rawName, extra] = [Buffer.from(header.name as string), Buffer.from(header.extra, 'hex')]
      const { flags, method, compressedSize, size } = header
      // Both headers hold these fields in the same order. Time, date and checksum stay zero, since
      // the validator reads none of them.
      const common = [
        uint(2, flags, method, 0, 0),
        uint(4, 0, compressedSize, size),
        uint(2, rawName.length, extra.length),
      ]
      return { common: Buffer.concat(common), names: Buffer.concat([rawName, extra]) }
    }
    const file = fields(local)
    files.push(uint(4, local.signature), uint(2, 20), file.common, file.names, data)
    const record = fields(central)
    directory.push(uint(4, central.signature), uint(2, 20, 20), record.common, uint(2, 0, 0, 0))
    // `offset` still points at this entry's local header here. The mode is multiplied, because
    // `0xa1ff << 16` would be negative and writeUIntLE refuses that.
    directory.push(uint(4, mode * 0x10000, offset), record.names)
    // Where the next entry begins and, after the last one, where the directory begins, which the
    // end record states.
    offset = Buffer.concat(files).length
  }
  // The gap counts towards the default size, so the end record stays consistent and the surplus
  // shows only once the entries are read.
  const records = Buffer.concat([...directory, Buffer.from(end.gap ?? '')])
  const { disk = 0, size = records.length, comment = '', rest = '' } = end
  const count = end.entries ?? entries.length
  const counts = [uint(2, disk, 0, count, count), uint(4, size, offset), uint(2, comment.length)]
  return Buffer.concat([...files, records, uint(4, 0x06054b50), ...counts, Buffer.from(comment + rest)])
}

async function check(archive: Buffer, maxBytes = 1_000): Promise<void> {
  const file = join(folder, 'runtime.zip')
  await writeFile(file, archive)
  await validateCadArchive(file, maxBytes)
}

const APP = 'CADRuntime.app/'
const file = (lies: Partial<TestEntry> = {}): TestEntry => ({ name: `${APP}a`, text: 'text', ...lies })
/**
 * 0xa1ff is the link kind 0xa000 with the permissions 0777. The text of a link is its target.
 */
const link = (name: string, text: string): TestEntry => ({ name: APP + name, text, mode: 0xa1ff })

// The comment puts a false end mark 35 bytes before the end of the file. The backward search meets
// it first and has to go on, because the length it reads there is not the 13 that would fit. The
// contents add up to 826 bytes, below the limit of 1,000.
test('an application with folders, links, both kinds of files and a misleading comment passes', async () => {
  const entries = [
    { name: APP, mode: 0x41ed },
    { name: `${APP}Contents/Grüße`, text: 'x'.repeat(800), deflated: true, mode: 0x81a4 },
    { name: `${APP}Contents/empty`, directory: { extra: '55540100aa' } },
    link('Contents/Current', '../Contents/Grüße'),
    { ...link('Contents/packed', 'Current'), deflated: true },
  ]
  await expect(
    check(zip(entries, { comment: 'PK\u0005\u0006 and more than twenty-two bytes' })),
  ).resolves.toBeUndefined()
})

// A lone file() takes 30 + 16 bytes of header and name and 4 of content, so the directory starts
// at 50, and a compressed size of 99 would reach 145. The link target '..' from Contents resolves
// to 'CADRuntime.app' without its slash, which is the application and not something in it. In the
// last row the link follows the file below it, so the validator can find the conflict only after
// it has read all entries.
test.each<[refusal: string, case_: string, entries: TestEntry[], end?: End]>([
  ['Unsupported runtime ZIP', 'a byte after the end', [file()], { rest: '!' }],
  ['Unsupported runtime ZIP', 'one of several disks', [file()], { disk: 1 }],
  ['Invalid runtime ZIP directory', 'the mark of large archives', [file()], { entries: 0xffff }],
  ['Invalid runtime ZIP directory', 'a directory that ends too early', [file()], { size: 20 }],
  ['Invalid ZIP entry', 'another record', [file({ directory: { signature: 1 } })]],
  ['Invalid ZIP entry', 'fewer entries than said', [file()], { entries: 2 }],
  ['Unsupported ZIP entry', 'encryption', [file({ directory: { flags: 1 } })]],
  ['Unsupported ZIP entry', 'another compression', [file({ directory: { method: 12 } })]],
  ['Unsupported ZIP entry', 'a size that stands elsewhere', [file({ directory: { size: 0xffffffff } })]],
  ['Unsafe archive path', 'a path outside', [{ name: 'Other.app/a' }]],
  ['Unsafe archive path', 'a way up', [{ name: `${APP}../a` }]],
  ['Unsafe archive path', 'an empty folder name', [{ name: `${APP}/a` }]],
  ['Unsafe archive path', 'a backslash', [{ name: `${APP}..\\a` }]],
  ['Unsafe archive path', 'a line break', [{ name: `${APP}\n` }]],
  ['Invalid ZIP local header', 'another compression in the second header', [file({ local: { method: 8 } })]],
  ['Invalid ZIP local header', 'a name of another length', [file({ local: { name: `${APP}long` } })]],
  ['ZIP local path differs from directory', 'another name', [file({ local: { name: 'CADRuntime.app/b' } })]],
  [
    'Invalid UTF-8 archive path',
    'a name in another encoding',
    [
      file({
        directory: { name: Buffer.from(`${APP}ü`, 'latin1') },
        local: { name: Buffer.from(`${APP}ü`, 'latin1') },
      }),
    ],
  ],
  ['Malformed local ZIP extra field', 'half a record', [file({ local: { extra: '5554' } })]],
  ['Unsupported local ZIP path extension', 'another name in an extension', [file({ local: { extra: '75700000' } })]],
  ['Malformed ZIP extra field', 'half a record', [file({ directory: { extra: '5554' } })]],
  ['Unsupported ZIP path extension', 'another size in an extension', [file({ directory: { extra: '01000000' } })]],
  ['Unsupported ZIP path extension', 'a record without end', [file({ directory: { extra: '5554ff00' } })]],
  ['ZIP data overlaps directory', 'data as long as the archive', [file({ directory: { compressedSize: 99 } })]],
  ['Duplicate archive path', 'another case', [file(), file({ name: `${APP}A` })]],
  ['Duplicate archive path', 'a folder and a file', [file(), file({ name: `${APP}a/` })]],
  ['Duplicate archive path', 'an accent written apart', [{ name: `${APP}\u00e9` }, { name: `${APP}e\u0301` }]],
  [
    'ZIP entry exceeds advertised size',
    'a bomb',
    [file({ text: '0'.repeat(5_000_000), deflated: true, directory: { size: 10 } })],
  ],
  ['ZIP entry size mismatch', 'less than said', [file({ directory: { size: 10 } })]],
  ['ZIP entry lacks compressed data', 'nothing', [file({ text: '', directory: { size: 10 } })]],
  ['Special file in runtime archive', 'a device', [file({ mode: 0x21ff })]],
  [
    'Runtime archive exceeds advertised installed size',
    'together a byte too much',
    [file({ text: 'x'.repeat(500) }), { name: `${APP}b`, text: 'x'.repeat(501) }],
  ],
  ['Invalid archive link', 'a target without end', [link('a', 'x'.repeat(5_000))]],
  ['Escaping archive link', 'the application itself', [link('Contents/a', '..')]],
  ['Escaping archive link', 'a way out', [link('Contents/a', '../../etc')]],
  ['Escaping archive link', 'an absolute target', [link('a', '/etc/passwd')]],
  ['Escaping archive link', 'no target', [link('a', '')]],
  ['Unexpected ZIP directory data', 'something after the entries', [file()], { gap: 'more' }],
  ['Archive writes through a symlink', 'a file below a link', [{ name: `${APP}A/b/c` }, link('a', 'b')]],
])('"%s": %s', async (refusal, _case, entries, end) => {
  // A link of 5,000 bytes would exceed the limit of 1,000 before checkLink saw it, so the rows
  // about links get more room.
  const maxBytes = refusal.includes('link') ? 10_000 : 1_000
  // Given an Error, toThrow compares the whole message, where a string would also match a part of
  // it.
  await expect(check(zip(entries, end), maxBytes)).rejects.toThrow(new Error(refusal))
})
