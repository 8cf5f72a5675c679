import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { harmlessGit } from './git-settings.ts'

test('whoever only looks at a repository starts no program that it names', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-git-'))
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 5 }))
  const git = (args: string[], env = {}) =>
    execFileSync('git', args, { cwd: folder, encoding: 'utf8', stdio: 'pipe', env: { ...process.env, ...env } })
  git(['init', '--quiet'])
  for (const text of ['one', 'two']) {
    await writeFile(join(folder, 'notes.txt'), `${text}\n`)
    git(['add', '.'])
    git(['-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', 'commit', '--quiet', '-m', text])
  }
  await writeFile(join(folder, 'notes.txt'), 'three\n')
  await writeFile(join(folder, '.gitattributes'), '*.txt filter=Own.one diff=own\n')

  const program = join(folder, 'program.sh')
  const hasRun = join(folder, 'has-run')
  await writeFile(program, `#!/bin/sh\ntouch "${hasRun}"\n`, { mode: 0o755 })
  await writeFile(join(folder, '.git/hooks/post-index-change'), `#!/bin/sh\ntouch "${hasRun}"\n`, { mode: 0o755 })
  const names = [
    'core.fsmonitor',
    'filter.Own.one.clean',
    'filter.Own.one.smudge',
    'diff.own.textconv',
    'diff.external',
  ]
  for (const name of names) git(['config', name, program])
  git(['config', 'filter.Own.one.required', 'true'])

  const env = await harmlessGit(folder)
  expect(git(['status', '--short'], env)).toContain(' M notes.txt')
  expect(git(['log', '-p'], env)).toContain('+two')
  expect(git(['diff'], env)).toContain('+three')
  expect(existsSync(hasRun)).toBe(false)
  git(['status'])
  expect(existsSync(hasRun)).toBe(true)
})
