/*
 * Checks against a real temporary folder that CoreLog moves its file aside once that has outgrown
 * the limit.
 */
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { CoreLog } from './core-log.ts'

test('a full log begins anew, and the one before stays beside it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-log-'))
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 5 }))
  const log = new CoreLog(join(folder, 'logs/core.log'))
  onTestFinished(() => log.close())
  // The size is checked before each write, so the long text still lands in the first file and only
  // the third write moves it.
  for (const text of ['first', 'x'.repeat(11_000_000), 'second']) log.write(text)
  expect(await readFile(log.file, 'utf8')).toMatch(/^\S+ second\n$/)
  expect((await stat(`${log.file}.old`)).size).toBeGreaterThan(11_000_000)
})
