/*
 * Tests the making of a Gerber package with scripted tool answers instead of a core. packageOf
 * starts the sequence, hands out one answer per step in the order of the calls and records what
 * was asked. The fixtures fit together as one good run, and the failing cases swap single answers.
 */
import { expect, test } from 'vitest'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import type { ToolRunState } from '../../../data/inspections/tool-reply.ts'
import { exportGerberPackage, gerberPackageFilename } from './gerber-package.ts'

const done = (...files: string[]): ToolRunState => ({ status: 'done', result: { json: { files } } })
/**
 * Backslashes are normalised before the name is taken. The job file is packed but doesn't count as
 * a layer, so the .gtl file is what passes that check.
 */
const GERBERS = done('exports/gerbers/a-F_Cu.gtl', 'exports\\gerbers\\a-job.gbrjob')
/**
 * Repeats a-F_Cu.gtl from the layers: four reported paths become three names.
 */
const DRILLS = done('exports/gerbers/a.drl', 'exports/gerbers/a-F_Cu.gtl')
const ZIP = done('gerbers/a-F_Cu.gtl', 'gerbers/a-job.gbrjob', 'gerbers/a.drl')

function packageOf(answers: ToolRunState[], isCurrent = () => true) {
  const calls: [tool: string, args: object][] = []
  const made = exportGerberPackage({
    board: rootBoard('p'),
    sourceSha256: 'f'.repeat(64),
    filename: 'a-gerbers.zip',
    run: (tool, args) => {
      calls.push([tool, args])
      // This call is already recorded, so length - 1 is its own index. A step beyond the scripted
      // answers fails.
      return Promise.resolve(answers[calls.length - 1] ?? { status: 'failed' })
    },
    isCurrent,
    onPhase: () => {},
  })
  // made is handed out as a pending promise, so a test can expect its rejection and still look at
  // the calls.
  return { made, calls }
}

test('a package is made of the captured board, and holds each file once', async () => {
  const { made, calls } = packageOf([GERBERS, DRILLS, ZIP])
  expect((await made).files).toHaveLength(3)
  const common = { projectId: 'p', expectedSourceSha256: 'f'.repeat(64) }
  expect(calls).toEqual([
    ['export_gerbers', common],
    ['export_drill', common],
    ['export_zip', { ...common, filename: 'a-gerbers.zip', gerberFiles: ['a-F_Cu.gtl', 'a-job.gbrjob', 'a.drl'] }],
  ])
})

// The last column is a part of the message, which toThrow looks for. In 'one entry more' the ZIP
// has three entries, as many as were asked for, so the comparison by name is what refuses it:
// a-job.gbrjob is absent.
test.each<[string, ToolRunState[], string]>([
  ['only a job file', [done('exports/gerbers/a.gbrjob')], 'did not report any Gerber layers'],
  ['no drill file', [GERBERS, done()], 'did not report a drill file'],
  ['a file elsewhere', [GERBERS, done('exports/gerbers/../a.drl')], 'outside this board’s manufacturing folder'],
  ['one entry more', [GERBERS, DRILLS, done('readme', 'gerbers/a-F_Cu.gtl', 'gerbers/a.drl')], 'do not match'],
  ['a failure with its reason', [GERBERS, { status: 'failed', error: 'No outline.' }], 'No outline.'],
  [
    'a refusal',
    [GERBERS, { status: 'done', result: { isError: true, text: 'The board has changed.' } }],
    'The board has changed. Exporting drill files did not finish. Existing files are retained; review before downloading.',
  ],
])('there is no package after %s', async (_case, answers, message) => {
  await expect(packageOf(answers).made).rejects.toThrow(message)
})

test('leaving the project ends the sequence before its next step', async () => {
  let steps = 0
  // isCurrent is asked once before each step: 0 and 1 pass, 2 doesn't, so the ZIP step throws
  // before its tool runs.
  const { made, calls } = packageOf([GERBERS, DRILLS, ZIP], () => steps++ < 2)
  await expect(made).rejects.toThrow('Project changed.')
  expect(calls).toHaveLength(2)
})

// The 160 characters that a long name keeps don't include the suffix. A name with nothing usable
// in it becomes "board".
test.each([
  ['My Board (rev 2)', 'My-Board-rev-2-gerbers.zip'],
  ['Über', 'U-ber-gerbers.zip'],
  ['???', 'board-gerbers.zip'],
  ['._x', 'x-gerbers.zip'],
  ['a'.repeat(200), `${'a'.repeat(160)}-gerbers.zip`],
])('%s is packed as %s', (name, filename) => expect(gerberPackageFilename(name)).toBe(filename))
