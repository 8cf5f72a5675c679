/*
 * Tests the file routes against a running core service, over HTTP and with a look at the project's
 * folder on disk. They check that bytes survive unchanged, that large files stream, and that a
 * refused, concurrent, killed or failed write leaves whole files and no remains. Most tests share
 * the pattern of making a project, putting a file and comparing what comes back. The kill and
 * full-disk tests start core services of their own, since they break the process or its disk.
 */
import { execFileSync } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { mkdir, mkdtemp, readdir, readFile, rm, stat, truncate, writeFile } from 'node:fs/promises'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { expect } from 'vitest'
import { test } from '../../../../tests/running-core.ts'
import { startCore, type TestCore } from '../../../../tests/core-process.ts'

const MiB = 2 ** 20

/**
 * Binds fetch to one core service and its token. The headers are set last, so headers given in
 * "init" are lost.
 */
function asking({ url, token }: TestCore) {
  const headers = { authorization: `Bearer ${token}` }
  return (path: string, init: RequestInit & { duplex?: 'half' } = {}) => fetch(url + path, { ...init, headers })
}

async function newProject(core: TestCore): Promise<{ id: string; path: string }> {
  const answer = await asking(core)('/projects', { method: 'POST', body: JSON.stringify({ name: 'Timer' }) })
  return (await answer.json()) as { id: string; path: string }
}

/**
 * Chunks are pulled one after another, so a generator can act between them. Such a body has no
 * known length, and fetch demands "duplex" with it.
 */
const streamOf = (chunks: AsyncIterable<Buffer>) => Readable.toWeb(Readable.from(chunks)) as ReadableStream

test('files come back byte for byte under any name', async ({ core }) => {
  const ask = asking(core)
  const { id } = await newProject(core)
  const sign = process.platform === 'win32' ? '!' : '?' // Windows has no such names
  // "a%2Fb" is a literal folder name. It is sent as "a%252Fb" and must be decoded just once: a
  // second decoding would turn it into "a/b".
  for (const name of [`notes/a%2Fb/100% sure${sign}.txt`, 'Gehäuse #1 + deckel.stl', 'empty.bin']) {
    const bytes = name === 'empty.bin' ? Buffer.alloc(0) : randomBytes(200_000)
    // Split first, so that slashes between folders stay separators while each part is escaped.
    const address = `/projects/${id}/files/${name.split('/').map(encodeURIComponent).join('/')}`
    expect((await ask(address, { method: 'PUT', body: bytes })).status).toBe(204)
    expect(Buffer.from(await (await ask(address)).arrayBuffer()).equals(bytes)).toBe(true)
  }
  const missing = await ask(`/projects/${id}/files/none.txt`)
  expect([missing.status, missing.headers.get('content-type')]).toEqual([404, 'application/json'])
  expect((await ask(`/projects/${id}/files/none.txt?missing=empty`)).status).toBe(204)
})

test.runIf(process.platform === 'linux')('large files pass through without filling the memory', async ({ core }) => {
  const ask = asking(core)
  const { id } = await newProject(core)
  const { pid } = (await (await ask('/health')).json()) as { pid: number }
  // VmHWM is the highest resident memory so far, in kB, here turned into MiB. As a peak it doesn't
  // fall again, so a short spike is caught too.
  const memory = async () => Number(/VmHWM:\s+(\d+)/.exec(await readFile(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024
  const before = await memory()
  const bytes = randomBytes(100 * MiB)
  await ask(`/projects/${id}/files/model.glb`, { method: 'PUT', body: bytes })
  const hash = createHash('sha256')
  // Hashed chunk by chunk as it arrives.
  for await (const chunk of (await ask(`/projects/${id}/files/model.glb`)).body ?? []) hash.update(chunk)
  expect(hash.digest('hex')).toBe(createHash('sha256').update(bytes).digest('hex'))
  // 100 MiB went in and out again. Had the service held the file as a whole, its peak would have
  // grown by more than 60 MiB.
  expect((await memory()) - before).toBeLessThan(60)
})

test('a file over the limit is refused with a sentence, announced or not, and leaves nothing behind', async ({
  core,
}) => {
  const ask = asking(core)
  const { id, path } = await newProject(core)
  const piece = Buffer.alloc(MiB)
  // 140 MiB in pieces without an announced length, so the service can notice the excess only by
  // counting. This and the 129 MiB below must both stay above FILE_LIMIT.
  async function* endless() {
    for (let count = 0; count < 140; count++) yield piece
  }
  const announced = await ask(`/projects/${id}/files/big.bin`, { method: 'PUT', body: Buffer.alloc(129 * MiB) })
  const streamed = await ask(`/projects/${id}/files/big.bin`, {
    method: 'PUT',
    body: streamOf(endless()),
    duplex: 'half',
  })
  for (const answer of [announced, streamed]) {
    expect([answer.status, await answer.json()]).toMatchObject([413, { error: { code: 'too_large' } }])
  }
  // Just the manifest is left: neither a cut-off file nor what was received so far.
  expect(await readdir(path)).toEqual(['orvenix.json'])
})

test('of two files that arrive under one name at once, one is left, and whole', async ({ core }) => {
  const ask = asking(core)
  const { id, path } = await newProject(core)
  const address = `/projects/${id}/files/board.kicad_pcb`
  // Each version is one letter repeated, so a mixture or a shortened file equals none of them.
  const versions = ['a', 'b', 'c'].map((letter) => letter.repeat(5 * MiB))
  await Promise.all(versions.map((body) => ask(address, { method: 'PUT', body })))
  expect(versions.includes(await (await ask(address)).text())).toBe(true)
  expect(await readdir(path)).toEqual(['board.kicad_pcb', 'orvenix.json'])
})

test('who reads a file while it is saved gets all of the old one or of the new one', async ({ core }) => {
  const ask = asking(core)
  const { id } = await newProject(core)
  const address = `/projects/${id}/files/board.kicad_pcb`
  // 5 and 200,000 characters: a cut or mixed answer would match neither.
  const versions = ['short', 'long '.repeat(40_000)]
  let saves = 0
  // The counter rises as a save starts, and its parity picks the version: 0 is short, 1 is long, 2
  // is short again.
  const save = () => ask(address, { method: 'PUT', body: versions[saves++ % 2]! })
  const write = async () => {
    while (saves < 60) await save()
  }
  const read = async () => {
    while (saves < 60) expect(versions.includes(await (await ask(address)).text())).toBe(true)
  }
  // The file must exist before the readers start, or they would get the text of a 404. This save
  // counts as the first, so the writer makes 59 more.
  await save()
  await Promise.all([write(), read(), read(), read(), read()])
})

test('nobody waits for the rest of a file that an editor has made shorter while it is read', async ({ core }) => {
  const ask = asking(core)
  const { id, path } = await newProject(core)
  await ask(`/projects/${id}/files/model.glb`, { method: 'PUT', body: Buffer.alloc(30 * MiB) })
  const answer = await ask(`/projects/${id}/files/model.glb`)
  // The answer has begun but its body hasn't been read. The file now shrinks from 30 MiB to 1 MiB,
  // and the next line must still come to an end.
  await truncate(join(path, 'model.glb'), MiB)
  expect((await answer.arrayBuffer()).byteLength).toBeLessThanOrEqual(30 * MiB) // on Windows it has been read already
})

test('no path leads out of the project or into its Git folder', async ({ core }) => {
  const { id } = await newProject(core)
  // fetch would tidy the address up before sending it.
  const status = (verb: string, path: string) =>
    new Promise<string>((resolve) => {
      const socket = connect(Number(new URL(core.url).port), '127.0.0.1')
      const head = `${verb} /projects/${id}/files/${path} HTTP/1.1`
      socket.write(
        `${head}\r\nhost: localhost\r\nauthorization: Bearer ${core.token}\r\ncontent-length: 1\r\nconnection: close\r\n\r\nx`,
      )
      // An answer starts with "HTTP/1.1 404", so characters 9 to 11 are the status.
      socket.once('data', (data) => resolve(String(data).slice(9, 12)))
    })
  // Steps upwards, plain and escaped, an empty part, absolute paths, a null character, a broken
  // escape, and a name longer than the 255 that common file systems take.
  const paths = [
    '../../home/core.json',
    '..%2f..%2fhome%2fcore.json',
    '%2e%2e/x',
    'a//b',
    '/etc/passwd',
    'c:%5cx',
    '%00',
    '%zz',
    'a'.repeat(256),
  ]
  for (const path of paths) {
    // The path stands in both arrays so that a failure shows which one it was.
    expect([path, await status('GET', path)]).toEqual([path, expect.stringMatching(/40[04]/)])
    expect([path, await status('PUT', path)]).toEqual([path, expect.stringMatching(/40[04]/)])
  }
  expect(await status('PUT', '.git/hooks/pre-commit')).toBe('403')
  // The Git folder is refused at any depth and in any case of letters.
  expect(await status('PUT', 'lib/.GIT/config')).toBe('403')
})

test('a core service killed in the middle of a write leaves the old file, and the next one tidies up', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-killed-'))
  try {
    const first = await startCore({ folder })
    const { id, path } = await newProject(first)
    await asking(first)(`/projects/${id}/files/board.kicad_pcb`, { method: 'PUT', body: 'old' })
    async function* slow() {
      yield Buffer.alloc(MiB)
      // Waits for a third entry beside the board and the manifest: the file being received. The
      // kill thus falls in the middle of the write.
      while ((await readdir(path)).length < 3) await new Promise((resolve) => setTimeout(resolve, 10))
      process.kill(first.pid, 'SIGKILL')
    }
    const write = asking(first)(`/projects/${id}/files/board.kicad_pcb`, {
      method: 'PUT',
      body: streamOf(slow()),
      duplex: 'half',
    })
    await expect(write).rejects.toThrow('fetch failed')
    await first.stop()

    const second = await startCore({ folder })
    const detail = (await (await asking(second)(`/projects/${id}`)).json()) as { files: { path: string }[] }
    expect(detail.files.map((file) => file.path)).toEqual(['board.kicad_pcb', 'orvenix.json'])
    expect(await (await asking(second)(`/projects/${id}/files/board.kicad_pcb`)).text()).toBe('old')
    // The folder itself is counted, as the list above might leave out a remaining partial file.
    expect(await readdir(path)).toHaveLength(2)
    await second.stop()
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
})

/**
 * Awaited at the top level because runIf needs the result while the tests are being collected.
 */
const smallDisk = await mountSmallDisk()

test.runIf(smallDisk)('a full disk costs neither the old file nor the core service', async () => {
  const core = await startCore({ folder: smallDisk, stderr: 'ignore' })
  const ask = asking(core)
  const post = (path: string, json: object) => ask(path, { method: 'POST', body: JSON.stringify(json) })
  try {
    const { id, path } = await newProject(core)
    await ask(`/projects/${id}/files/board.kicad_pcb`, { method: 'PUT', body: 'old' })
    // 2 MiB can't fit on the disk of 1 MiB, so the write has to fail partway.
    const full = await ask(`/projects/${id}/files/board.kicad_pcb`, { method: 'PUT', body: Buffer.alloc(2 * MiB) })
    expect(await full.text()).toContain('no space left on device')
    expect(await (await ask(`/projects/${id}/files/board.kicad_pcb`)).text()).toBe('old')
    expect(await readdir(path)).toHaveLength(2)

    const filling = join(smallDisk, 'filling')
    // Meant to fail: what gets written before that uses up the remaining space.
    await writeFile(filling, Buffer.alloc(2 * MiB)).catch(() => {})
    expect((await post('/threads', { agentId: 'claude' })).status).toBe(500)
    expect((await post('/projects', { name: 'Next' })).status).toBe(500)
    // The thread that couldn't be saved isn't kept in the list either.
    expect(await (await ask('/threads')).json()).toEqual([])
    await rm(filling)
    // The name is the same as in the failed attempt, and the folder is still called "Next".
    expect(await (await post('/projects', { name: 'Next' })).json()).toMatchObject({ path: join(path, '../Next') })

    // From here on every write to the disk fails, even with space left.
    execFileSync('mount', ['-o', 'remount,ro', smallDisk])
    const closed = await ask(`/projects/${id}/files/exports/gerbers/a.gbr`, { method: 'PUT', body: 'new' })
    expect(await closed.text()).toMatch(/read-only file system\. Copy the project/)
  } finally {
    // The service stops before its disk goes. The folder is removed after unmounting, when it is
    // an ordinary one again.
    await core.stop()
    execFileSync('umount', ['--lazy', smallDisk])
    await rm(smallDisk, { recursive: true })
  }
})

/** The folder of a disk of 1 MiB, or "" where the tests may not mount one. */
async function mountSmallDisk(): Promise<string> {
  // The process id keeps test processes that run side by side apart.
  const folder = join(tmpdir(), `orvenix-disk-${process.pid}`)
  await mkdir(folder)
  try {
    // Throws where there is no such command or no right to mount; the folder is then removed and
    // the test skipped.
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=1m', 'tmpfs', folder], { stdio: 'ignore' })
    return (await stat(folder)).isDirectory() ? folder : ''
  } catch {
    await rm(folder, { recursive: true })
    return ''
  }
}
