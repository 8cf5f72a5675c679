/*
 * Shows the fit review panel next to the callouts of the 3D view, both fed by one real designer
 * whose state is written directly instead of coming from a fit check. Clicks in the panel have to
 * change that state, and the callouts have to follow it. The camera's scene is a stub with just a
 * projection, so labels get a place without any 3D drawing.
 */
import type { BoardFeatures, EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import type { MechanicalCore } from '../../../data/accessors/mechanical.ts'
import { createEnclosureDesigner } from '../design/designer.ts'
import { defaultEnclosureDesign } from '../geometry/default-design.ts'
import { ReviewCallouts } from '../scene/review-callouts.tsx'
import { FitReviewPanel } from './fit-review-panel.tsx'

/**
 * A part of 2 by 2 mm around its position: `x` of 10 gives bounds from 9 to 11, and `y` is 10 for
 * each part.
 */
const part = (ref: string, x: number) => ({
  ref,
  x,
  y: 10,
  bounds: { minX: x - 1, minY: 9, maxX: x + 1, maxY: 11 },
  heightMm: 2,
  bottom: false,
})
const features: BoardFeatures = {
  pcbRevision: '1',
  thicknessMm: 1.6,
  outline: { minX: 0, minY: 0, maxX: 40, maxY: 20, widthMm: 40, heightMm: 20 },
  holes: [],
  components: [part('U1', 10), part('U2', 30)],
}
const design = defaultEnclosureDesign(features)

const issue = (severity: string, code: string, message: string): EnclosureFitIssue => ({ severity, code, message })
/**
 * The error comes second on purpose, since its card has to be listed first. The two errors share a
 * code and so make one card with two findings. Their texts name the board and the parts.
 */
const ISSUES = [
  issue('review', 'screw-head-unknown', 'board.kicad_pcb: the screws have no size.'),
  issue('error', 'outside-space', 'board.kicad_pcb: U1 and U2 stand in the wall.'),
  issue('error', 'outside-space', 'board.kicad_pcb: U2 reaches through the lid.'),
]

/**
 * The core is an empty object, so a test that uses this must stay clear of actions that call it.
 * The default status, together with an empty list, makes a report that explains nothing.
 */
async function review(issues: EnclosureFitIssue[], status = 'blocked') {
  const designer = createEnclosureDesigner({ core: {} as MechanicalCore, projectId: 'timer' })
  const report = { status, issues, boardRevisions: { 'board.kicad_pcb': '1' } }
  designer.update({ design, fitBoards: [{ placement: design.boards[0]!, features }], report, reviewOpen: true })
  // Ten units on screen for each unit of the scene, with y turned round: (10, 10) becomes (100,
  // -100).
  const projectPoint = (x: number, y: number) => ({ x: 10 * x, y: -10 * y })
  designer.camera.scene = { projectPoint } as unknown as NonNullable<typeof designer.camera.scene>
  await render(
    <div className="zq-enclosure" style={{ position: 'relative', width: 800, height: 400 }}>
      <div className="zq-case-canvas" style={{ position: 'absolute' }} />
      <ReviewCallouts designer={designer} />
      <aside className="zq-enclosure-review" style={{ position: 'absolute', left: 500, width: 300, height: 400 }}>
        <FitReviewPanel designer={designer} />
      </aside>
    </div>,
  )
  // Hands out the getter, not a snapshot, so `state()` reads what is current after each click.
  return { designer, state: designer.view.getState }
}

/**
 * The name says "Show" only while a card is closed, so finding it also proves that the card is
 * shut.
 */
const solution = (title: string) => page.getByRole('button', { name: `Show solution: ${title}` })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const callout = page.getByRole('group', { name: 'Part reviews' }).getByRole('button')

test('findings are looked at one after the other, each with its parts and a label in the view', async () => {
  const { designer, state } = await review(ISSUES)
  const cards = page.getByRole('article')
  // The third card is there although no issue asks for it, because physical fit always needs
  // checking once a report is complete.
  expect(cards.elements().map((card) => card.ariaLabel)).toEqual([
    'More room is needed — required fix',
    'Add your screw dimensions',
    'Physical fit needs checking',
  ])
  await expect.element(callout).not.toBeInTheDocument()

  await solution('More room is needed').click()
  // `toBe` checks identity, which the cards depend on to find the focused issue in their group.
  expect(state().focusedIssue).toBe(ISSUES[1])
  await expect.element(callout).toHaveTextContent('More room is needed · U1')
  expect(await seriousProblems()).toEqual([])
  // The first message names both U1 and U2, which gives the picker two places to choose from.
  await page.getByLabelText('Part to review').selectOptions('U2')
  await expect.element(callout).toHaveTextContent('More room is needed · U2')
  const [label, panel] = [callout.element(), page.getByRole('complementary').element()]
  // The label may not run under the review panel, which lies over the right side of the view.
  expect(label.getBoundingClientRect().right).toBeLessThan(panel.getBoundingClientRect().left)

  await button('Next finding').click()
  expect(state().focusedIssue).toBe(ISSUES[2])
  await expect.element(cards.nth(0)).toHaveTextContent('2 of 2')
  // This card stands for no part, so the callout goes. Reopening the first card afterwards has to
  // bring back its second finding, not its first.
  await solution('Physical fit needs checking').click()
  await expect.element(callout).not.toBeInTheDocument()
  await solution('More room is needed').click()
  expect(state().focusedIssue).toBe(ISSUES[2])

  // The guidance leads out of the review: it closes the panel, opens the options at the boards
  // step and selects the board that the message names.
  await button('Move board or resize case').click()
  expect(state()).toMatchObject({
    advanced: true,
    reviewOpen: false,
    step: 'PCB',
    selectedBoard: 'board.kicad_pcb',
    placementMode: 'translate',
    issueControl: { target: 'placement', boardPath: 'board.kicad_pcb' },
  })
  designer.set({ advanced: false })
})

test('a check that failed or says nothing is told as well', async () => {
  const { designer } = await review([])
  await solution('Fit check needs attention').click()
  await expect.element(page.getByText('Make a preview to check the current layout and case.')).toBeVisible()
  // Opening the coverage card shuts the unexplained one, which is then offered with "Show
  // solution" again.
  await solution('Physical fit needs checking').click()
  await expect.element(solution('Fit check needs attention')).toBeVisible()

  // Without a report the failure has the only card, which opens by its own state as no issue
  // belongs to it.
  designer.update({ report: null, fitError: 'The board is damaged.' })
  await solution('Fit check could not finish').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('The board is damaged.')
  const pending = issue('review', 'verification-pending', 'Wait.')
  designer.update({ report: { status: 'review', issues: [pending], boardRevisions: {} }, fitError: '' })
  await expect.element(page.getByRole('status')).toHaveTextContent('Checking fit...')
  // While checks are pending there are no cards at all, not even the one for physical fit.
  await expect.element(page.getByRole('article')).not.toBeInTheDocument()
})
