/*
 * Checks the tables of issue codes against each other, then the grouping and counting of issues,
 * the search for a board in a message, and the verdict on export. The cases are built from two
 * small factories, with messages left empty wherever only severity and code matter.
 */
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import { expect, test } from 'vitest'
import { enclosureIssueRoute, fitProblemTitle, guidance, issueTargets } from './issue-codes.ts'
import {
  enclosureReviewGroups,
  fitIssueBoardPath,
  fitProblemCount,
  fitProblemGroups,
  topicFor,
} from './issue-groups.ts'
import { enclosureReadiness } from './readiness.ts'

/**
 * Takes any string as severity and code, as the tests also need codes that no table knows.
 */
const issue = (severity: string, code: string): EnclosureFitIssue => ({ severity, code, message: '' })
const report = (status: string, ...issues: EnclosureFitIssue[]) => ({ status, issues, boardRevisions: {} })

test('whatever can be mended has words for it and a way there', () => {
  const codes = Object.values(issueTargets).flat()
  // A set drops duplicates, so equal sizes prove that no code is listed under two targets, where
  // the route lookup would reach only the first.
  expect(new Set(codes).size).toBe(codes.length)
  expect(codes.filter((code) => !guidance[code])).toEqual([])
  expect(enclosureIssueRoute('mount-hole')).toEqual({ target: 'mounts', step: 'Start', disclosure: 'case' })
  expect(enclosureIssueRoute('detailed-open')).toEqual({ target: 'models', step: 'PCB', disclosure: null })
  expect(enclosureIssueRoute('coverage')).toBeNull()
})

test('issues of unknown kinds are told by their codes', () => {
  const codes = ['import-coverage', 'screw_head-Odd', '']
  expect(codes.map((code) => fitProblemTitle({ code }))).toEqual([
    'Import coverage',
    'Screw head Odd',
    'Fit needs review',
  ])
})

test.each([
  ['assembly-sampled', 'method'],
  ['assembly-unavailable', 'models'],
  ['assembly-obstruction', 'fit'],
  ['detailed-layers', 'method'],
  ['screw-tool-access', 'secure'],
  ['hardware-access', 'plugs'],
  ['case-size-limit', 'other'],
])('%s belongs to "%s"', (code, topic) => expect(topicFor(code)).toBe(topic))

test('groups what is to be reviewed, blocking issues first', () => {
  const issues = [
    issue('review', 'mount-none'),
    issue('review', 'coverage'),
    issue('error', 'mount-none'),
    issue('warning', 'obstacle'),
    issue('error', 'mount-none'),
  ]
  const { problems, methodIssues } = fitProblemGroups(issues)
  // The two errors share one card and come first; the same code with another severity gets a card
  // of its own. The rest keep the order in which they were reported.
  expect(problems.map(({ key, issues: { length } }) => [key, length])).toEqual([
    ['error:mount-none', 2],
    ['review:mount-none', 1],
    ['warning:obstacle', 1],
  ])
  expect(methodIssues).toEqual([issues[1]])
  // The order is that of `topics`, not of the issues, and errors are left out.
  expect(enclosureReviewGroups(issues).map(({ id }) => id)).toEqual(['secure', 'fit', 'method'])
  // Three cards and the one that is always added make 4; the errors explain the blocked status, so
  // nothing more is added.
  expect(fitProblemCount(report('blocked', ...issues))).toBe(4)
  // No cards, plus the one always added, plus one because nothing explains the block.
  expect(fitProblemCount(report('blocked'))).toBe(2)
  // A pending check hides the count altogether, whatever else was reported.
  expect(fitProblemCount(report('blocked', ...issues, issue('error', 'verification-pending')))).toBe(0)
})

test('a message names its board, or the first of two', () => {
  // The last path goes on with '2' where ': ' or ' and ' must follow, so it is not taken for the
  // shorter one.
  const messages = ['a.kicad_pcb: too high', 'a.kicad_pcb and b.kicad_pcb: too close', 'a.kicad_pcb2: no']
  expect(messages.map((message) => fitIssueBoardPath(message, ['a.kicad_pcb']))).toEqual([
    'a.kicad_pcb',
    'a.kicad_pcb',
    null,
  ])
})

const error = issue('error', 'outside-space')
// The first row holds an error as well, which shows that pending checks win over blockers. An
// empty status shows that errors block by themselves.
test.each<[string, ReturnType<typeof report> | null, string, boolean]>([
  [
    'the checks still run',
    report('blocked', error, issue('info', 'verification-pending')),
    'Fit checks not finished',
    false,
  ],
  ['nothing was checked', null, 'Make a preview to check the current layout and case.', false],
  ['one thing blocks', report('blocked', error), 'Resolve 1 blocking issue below, then preview again.', false],
  ['several do', report('', error, error), 'Resolve 2 blocking issues below, then preview again.', false],
  ['nobody says what blocks', report('blocked'), 'Resolve the failed fit check, then preview again.', false],
  ['something wants a look', report('', issue('review', 'mount-none')), 'Needs review before printing', true],
  ['only the method is told', report('', issue('review', 'coverage')), 'Ready for prototype export', true],
])('a case is exported or not when %s', (_case, checked, words, canExport) => {
  const readiness = enclosureReadiness(true, checked, false)
  // The expected words may be either the title or the detail, whichever tells the rows apart.
  expect([readiness.title, readiness.detail]).toContain(words)
  expect(readiness.canExport).toBe(canExport)
})
