import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { expect, test } from 'vitest'
import { sha256Text } from '../../../data/inspections/digests.ts'
import { DEFAULT_OPTIONS, readReviewPackage, reviewPackageName } from './review-package.ts'

/**
 * Of these fields readReviewPackage compares only mode and manifestSha256, and it copies both into
 * the index.
 */
const sources: ProjectBoardSources = {
  projectId: 'p',
  mode: 'assembly',
  assembly: null,
  manifestSha256: 'a'.repeat(64),
  sources: [],
  observedAt: '',
  editing: 'explicit-source-tools',
}
const files = ['NOTES.md', 'orvenix.json'].map((path) => ({ path, size: 3, mtime: '' }))

/**
 * Each file holds its own path as its content, so the digest of the path is also the right one for
 * the file. `now` is the answer about the board sources at packing time, which a test can make
 * differ from those in the order.
 */
const core = (now: ProjectBoardSources) => ({
  readFileBlob: async (_: string, path: string) => new Blob([path]),
  outputReceipts: async (_: string, paths: string[]) => ({
    receipts: {},
    digests: Object.fromEntries(await Promise.all(paths.map(async (path) => [path, await sha256Text(path)]))),
  }),
  inspectBoardSources: async () => now,
  getProject: async () => ({ name: 'My board / rev B' }) as never,
})
const order = { projectId: 'p', files, sources, options: DEFAULT_OPTIONS }

test('a package ends with an index of exactly what it holds', async () => {
  const { name, entries } = await readReviewPackage(core(sources), order)
  expect(name).toBe('Tallvine-My-board-rev-B-review.zip')
  expect(entries.map((entry) => entry.name)).toEqual(['NOTES.md', 'orvenix.json', 'review-package.json'])
  const text = new TextDecoder().decode(entries.at(-1)?.data)
  // The time differs from run to run, so it is taken out and checked only for its ISO form.
  const { createdAt, ...index } = JSON.parse(text)
  expect(text).toBe(`${JSON.stringify(JSON.parse(text), null, 2)}\n`)
  expect(createdAt).toBe(new Date(createdAt).toISOString())
  expect(index).toEqual({
    project: 'My board / rev B',
    purpose: 'Review of selected saved files; not a validated manufacturing release or a complete dependency archive.',
    sourceMode: 'assembly',
    manifestSha256: sources.manifestSha256,
    files: ['NOTES.md', 'orvenix.json'],
    options: { outputs: true, sources: false, notes: true, checks: true },
  })
})

test('an assembly that is edited meanwhile fails the package', async () => {
  // The mode stays the same, so the changed digest alone must be enough to fail.
  const edited = core({ ...sources, manifestSha256: 'b'.repeat(64) })
  await expect(readReviewPackage(edited, order)).rejects.toThrow('Board ownership changed while preparing the package.')
})

// In the first row " (" and ")" each become one dash, and the second of them meets the dash before
// "review". In the next, 70 letters are cut to 60.
test.each([
  ['Board rev B (final)', 'Tallvine-Board-rev-B-final--review.zip'],
  ['x'.repeat(70), `Tallvine-${'x'.repeat(60)}-review.zip`],
  ['', 'Tallvine-project-review.zip'],
])('%s is saved as %s', (project, name) => expect(reviewPackageName(project)).toBe(name))
