/*
 * Checks against a real Git repository in a temporary folder that each file asked for gets its own
 * answer, in order, even after requests that fail.
 */
import { execFileSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { hasGit } from '../../../../tests/program.ts'
import { blobName, readBlob } from './git.ts'

test.runIf(hasGit)(
  'reads one file after another, and goes on after one that is missing, too large or a folder',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'orvenix-git-'))
    onTestFinished(() => rm(folder, { recursive: true, maxRetries: 5 }))
    execFileSync('git', ['init', '--quiet'], { cwd: folder })
    // A line break within a file must not end it, and "µ" takes two bytes, so the last holds
    // 400,000.
    const files = ['', 'one\nblob 3\n', 'µ'.repeat(200_000)].map((text) => Buffer.from(text))
    const names = files.map((input) =>
      execFileSync('git', ['hash-object', '-w', '--stdin'], { cwd: folder, input }).toString().trim(),
    )
    expect(files.map((data) => blobName(data, names[0]!))).toEqual(names)

    const tree = execFileSync('git', ['mktree'], { cwd: folder, input: `100644 blob ${names[0]}\ta` })
      .toString()
      .trim()
    const all = (names: string[]) => names.map((name) => readBlob(folder, name))
    // All are queued before Git answers. The missing name leaves its process running; the folder
    // and the limit of 100 bytes each end it, so the rest are asked anew.
    const asked = [...all([...names, 'f'.repeat(40), ...names, tree]), readBlob(folder, names[2]!, 100), ...all(names)]
    const found = await Promise.all(asked)
    const expected = [...files, undefined, ...files, undefined, undefined, ...files]
    expect(found.map((data) => data?.toString())).toEqual(expected.map((data) => data?.toString()))
  },
)
