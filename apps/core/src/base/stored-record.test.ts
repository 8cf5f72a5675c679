/*
 * Exercises a stored record against real files in a temporary folder: broken JSON, a change made
 * through a second record, and a path that can't be read.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import * as z from 'zod'
import { storedRecord } from './stored-record.ts'

test('a record that cannot be read is kept for repair, and one that another process has written is seen', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-home-'))
  try {
    const file = join(folder, 'theme.json')
    const Theme = z.object({ theme: z.enum(['light', 'dark']) })
    await writeFile(file, '{"theme": "dar')
    const record = storedRecord(file, Theme, { theme: 'light' })
    expect(record.get()).toEqual({ theme: 'light' })
    // The failed read has already renamed the broken file, so this writes a new one beside it.
    record.set({ theme: 'light' })
    const [kept = ''] = (await readdir(folder)).filter((name) => name.includes('unreadable'))
    expect(await readFile(join(folder, kept), 'utf8')).toBe('{"theme": "dar')

    // "dark" is one byte shorter than "light", so the file's stamp differs and the first record
    // reads again.
    storedRecord(file, Theme, { theme: 'light' }).set({ theme: 'dark' })
    expect(record.get()).toEqual({ theme: 'dark' })

    // What the system doesn't let us read, such as a file that a virus scanner holds, may be sound.
    await mkdir(join(folder, 'closed.json'))
    // A folder in the file's place fails with EISDIR, not ENOENT, so `get` throws instead of
    // renaming or using the initial value.
    expect(() => storedRecord(join(folder, 'closed.json'), Theme, { theme: 'light' }).get()).toThrow('EISDIR')
    expect(await readdir(folder)).toContain('closed.json')
  } finally {
    await rm(folder, { recursive: true })
  }
})
