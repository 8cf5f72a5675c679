/*
 * Checks how an issue finds its places on the boards, and how the focus survives a new report. All
 * cases share one turned and shifted board, so the expected points also prove the conversion from
 * board to case coordinates.
 */
import type { BoardFeatures, EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import { expect, test } from 'vitest'
import { type DesignerState, INITIAL_STATE } from '../design/designer-state.ts'
import { defaultEnclosureDesign } from '../geometry/default-design.ts'
import { followReport, reviewItems, selectedItem } from './review-focus.ts'
import { enclosureReviewTargets, mentions } from './review-targets.ts'

/**
 * J1 hangs below and is a connector as well as a component, U2 sits on top, and the third part has
 * no reference to be named by.
 */
const features: BoardFeatures = {
  pcbRevision: '1',
  thicknessMm: 2,
  outline: { minX: 0, minY: 0, maxX: 40, maxY: 20, widthMm: 40, heightMm: 20 },
  holes: [],
  components: [
    { ref: 'J1', x: 3, y: 10, bounds: { minX: 0, minY: 7, maxX: 6, maxY: 13 }, heightMm: 4, bottom: true },
    { ref: 'U2', x: 20, y: 10, bounds: { minX: 18, minY: 8, maxX: 22, maxY: 12 }, heightMm: 1, bottom: false },
    { ref: '', x: 30, y: 10, bounds: { minX: 29, minY: 9, maxX: 31, maxY: 11 }, heightMm: 1, bottom: false },
  ],
  connectors: [
    { ref: 'J1', x: 3, y: 10, edge: 'minX', widthMm: 6, heightMm: 4, bounds: { minX: 0, minY: 7, maxX: 6, maxY: 13 } },
  ],
}
const path = 'board.kicad_pcb'
/**
 * The quarter turn takes a board point (x, y) to (-y, x) before the shift: the middle (20, 10)
 * becomes (-10, 20) and lands at (0, 40).
 */
const placement = { path, x: 10, y: 20, z: 5, rotation: 90 }
const design = { ...defaultEnclosureDesign(features), boards: [placement] }
const boards = [{ placement, features }]
const issue = (message: string, change: Partial<EnclosureFitIssue> = {}): EnclosureFitIssue => ({
  code: 'obstacle',
  severity: 'error',
  message,
  ...change,
})
const box = { x: 1, y: 2, z: 3, width: 4, depth: 6, height: 8 }

// A full stop may end a sentence, but a reference that goes on after a dot, hyphen or digit is
// another part.
test.each([
  ['J1 is too tall', true],
  ['Move J1.', true],
  ['the socket (j1) is hidden', true],
  ['J10 is too tall', false],
  ['J1.2 is hidden', false],
  ['U3-J1 is hidden', false],
  ['J1-A is hidden', false],
])('"%s" names J1: %s', (message, names) => expect(mentions(message, 'J1')).toBe(names))

test('a part is found by whatever is written on the board', () => {
  // These hold characters with a meaning in regular expressions, which must be matched as they are
  // written.
  for (const reference of ['USB-C', 'J*', 'R?', 'X/1', 'C{3}']) {
    expect(mentions(`${reference} is too tall`, reference)).toBe(true)
  }
})

test('an issue leads to its places, else to the parts that it names, else to its board', () => {
  const targets = (...of: Parameters<typeof issue>) =>
    enclosureReviewTargets(issue(...of), design, boards).map(({ kind, point, reference, boardPath }) => [
      kind,
      point.map((length) => Math.round(length * 100) / 100),
      ...(reference ? [reference] : []),
      ...(boardPath ? [] : ['no board']),
    ])
  // J1 is taken at its edge, (0, 10), which lands at (0, 20), and half its height below the board:
  // 5 - 2 = 3. U2 is centred above it: 5 + 2 + 0.5 = 7.5.
  expect(targets(`${path}: J1 and U2 collide`)).toEqual([
    ['connector', [0, 20, 3], 'J1'], // it hangs below the board, and is plugged in at its edge
    ['component', [0, 40, 7.5], 'U2'],
  ])
  // J10 is not on the board and must not pass for J1, so the board's own middle is left, at height
  // 5 + 1 = 6.
  expect(targets(`${path}: J10 is missing`)).toEqual([['board', [0, 40, 6]]])
  expect(targets('other.kicad_pcb: J1 is hidden')).toEqual([])
  // Regions give their centres, 1 + 4 / 2 = 3 along x for instance; the one without width is
  // dropped.
  expect(targets('Two places', { regions: [box, { ...box, width: 0 }, { ...box, z: 13 }] })).toEqual([
    ['regions', [3, 5, 7], 'no board'],
    ['regions', [3, 5, 17], 'no board'],
  ])
  expect(targets(`${path}: J1`, { code: 'coverage' })).toEqual([])
})

test('the same finding is looked at when the report is put together anew', () => {
  const message = `${path}: J1 and U2 collide`
  const state: DesignerState = { ...INITIAL_STATE, design, fitBoards: boards }
  const reported = (...issues: EnclosureFitIssue[]) => ({ status: 'blocked', issues, boardRevisions: {} })
  const old = issue(message)
  const focusedTarget = enclosureReviewTargets(old, design, boards)[1]!
  const looking = { ...state, focusedIssue: old, focusedTarget }

  // The finding returns as a new object and at another index, so it can be recognised only by its
  // contents.
  const next = { ...looking, report: reported(issue('New'), issue(message)) }
  const followed = { ...next, ...followReport(next) }
  // `toBe` compares identity: the focus has to move to the new report's object, not keep the old
  // one.
  expect(followed.focusedIssue).toBe(next.report.issues[1])
  expect(followed.focusedTarget).toMatchObject({ reference: 'U2' })
  const items = reviewItems(followed)
  expect(items.map(({ id, label }) => [id, label])).toEqual([
    ['1:0', 'Parts are too close · J1'],
    ['1:1', 'Parts are too close · U2'],
  ])
  expect(selectedItem(items, followed)).toBe(1)
  // When the finding is gone, its place is let go as well.
  expect(followReport({ ...looking, report: reported() })).toEqual({ focusedIssue: null, focusedTarget: null })
})
