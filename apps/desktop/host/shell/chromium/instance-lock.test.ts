import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { lockInstance } from './instance-lock.ts'

test('a second start hands its arguments to the first, but never to another user', async ({ onTestFinished, skip }) => {
  skip(process.platform === 'win32', 'Wine gives one name to two pipes, and Windows has no numbers of users')
  const temporary = mkdtempSync(join(tmpdir(), 'lock-'))
  onTestFinished(() => rmSync(temporary, { recursive: true }))
  vi.stubEnv('TMPDIR', temporary)
  const folder = join(temporary, 'long'.repeat(25)) // too long for a socket of its own
  const heard = vi.fn<(argv: string[]) => void>()
  expect(await lockInstance(folder, [], heard)).toBe(true)
  expect(await lockInstance(folder, ['a link'], heard)).toBe(false)

  vi.spyOn(process, 'getuid').mockReturnValue(12_345)
  expect(await lockInstance(folder, ['a secret link'], heard)).toBe(true)
  expect(heard.mock.calls).toEqual([[['a link']]])
})
