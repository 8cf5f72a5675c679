import { createHash } from 'node:crypto'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { saveDownload } from './download.ts'

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'download-'))
  file = join(folder, 'installer.part')
})
afterEach(() => rmSync(folder, { recursive: true }))

const chunk = new Uint8Array(100_000).fill(7)
async function* body(chunks: number) {
  for (let i = 0; i < chunks; i++) yield chunk
}

test('saves what comes and returns its digest', async () => {
  const counts: number[] = []
  const digest = await saveDownload(body(3), file, { onReceived: (received) => counts.push(received) })
  expect(counts).toEqual([100_000, 200_000, 300_000])
  expect(digest).toBe(createHash('sha256').update(readFileSync(file)).digest('hex'))
})

test.for([50_000, 150_000])('a download that grows beyond %i bytes ends at once and leaves no file', async (most) => {
  const onReceived = (received: number) => {
    if (received > most) throw new Error('too large')
  }
  await expect(saveDownload(body(Infinity), file, { onReceived })).rejects.toThrow('too large')
  expect(existsSync(file)).toBe(false)
})

test('a cancelled download leaves no file', async () => {
  const cancel = new AbortController()
  const download = saveDownload(body(Infinity), file, { signal: cancel.signal, onReceived: () => cancel.abort() })
  await expect(download).rejects.toThrow('aborted')
  expect(existsSync(file)).toBe(false)
})
