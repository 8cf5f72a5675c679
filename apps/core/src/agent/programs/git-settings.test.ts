import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { hasGit } from '../../../../../tests/program.ts'
import { harmlessGit } from './git-settings.ts'

/** A repository in which a file has had several texts. */
async function repository(texts: string[]) {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-git-'))
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 5 }))
  const git = (args: string[], env = {}) =>
    execFileSync('git', args, { cwd: folder, encoding: 'utf8', stdio: 'pipe', env: { ...process.env, ...env } })
  git(['init', '--quiet'])
  for (const text of texts) {
    await writeFile(join(folder, 'notes.txt'), `${text}\n`)
    git(['add', '.'])
    git(['-c', 'user.name=Ada', '-c', 'user.email=ada@example.com', 'commit', '--quiet', '-m', text])
  }
  return { folder, git }
}

test.runIf(hasGit)('whoever only looks at a repository starts no program that it names', async () => {
  const { folder, git } = await repository(['one', 'two'])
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

test.runIf(hasGit)('whoever looks at a partial clone starts no program that is to fetch the rest', async () => {
  const { folder, git } = await repository(['one'])
  const blob = git(['rev-parse', 'HEAD:notes.txt']).trim()
  await rm(join(folder, '.git/objects', blob.slice(0, 2), blob.slice(2)), { force: true })
  const hasRun = join(folder, 'has-run')
  for (const [name, value] of [
    ['core.repositoryFormatVersion', '1'],
    ['extensions.partialClone', 'origin'],
    ['remote.origin.url', folder],
    ['remote.origin.promisor', 'true'],
    ['remote.origin.uploadpack', `touch "${hasRun.replaceAll('\\', '/')}"; false`],
  ] as const) {
    git(['config', name, value])
  }
  const env = await harmlessGit(folder)
  expect(() => git(['log', '-p'], env)).toThrow('lazy fetching disabled')
  expect(existsSync(hasRun)).toBe(false)
  expect(() => git(['log', '-p'])).toThrow('remote repository')
  expect(existsSync(hasRun)).toBe(true)
})
