/*
 * Runs the PCB tab in a real browser against a running core and follows a pin through its life:
 * drafted, saved, asked about, answered, resolved and opened again from elsewhere. The steps of
 * the first test build on each other, since each needs the pin as the last one left it. The second
 * test measures the layout: the panel covers the drawing without moving it.
 */
import type { ReactNode } from 'react'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { PcbTab } from '../tab/svg-tab.tsx'

beforeEach(async () => {
  // The second argument replaces the whole state instead of merging, so nothing from an earlier
  // test stays behind.
  useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true)
  await page.viewport(1280, 720)
})

/**
 * Without exact, "Comment" would also match "Close comments".
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * The start of the name tells the drawing from the frame around it, whose label begins with
 * "Drawing viewport".
 */
const drawing = page.getByRole('group', { name: /^Drawing canvas/ })
const question = page.getByRole('textbox', { name: 'Comment question' })
const row = (name: RegExp) => page.getByRole('option', { name })
const panel = page.getByRole('complementary', { name: 'Pinned comments' })

test('questions are pinned to the board, answered by the agent and resolved', async ({ core }) => {
  const { client, projectId, call } = await drawnProject(core, 'render_pcb_svg')
  const show = (view: ReactNode) => (
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">{view}</main>
    </CoreProvider>
  )
  const { rerender } = await render(show(<PcbTab />))
  await button('Comment').click()
  await drawing.click({ position: { x: 40, y: 40 } })
  await expect.element(question).toHaveFocus()
  await userEvent.keyboard('What is this?')
  // A question not yet saved registers itself as a reason not to leave the project.
  expect(Object.values(useUiStore.getState().projectExitBlocks)).toMatchObject([{ projectId }])

  // A question outlives a look at another view, and the failure to save it.
  await rerender(show(null))
  // Waiting until the field is gone shows that the text comes back from outside the unmounted tab.
  await expect.element(question).not.toBeInTheDocument()
  await rerender(show(<PcbTab />))
  await expect.element(question).toHaveValue('What is this?')
  // Only the first call fails. The typed question must survive that, so that the same button can
  // try again.
  const pinComment = vi.spyOn(client, 'pinComment').mockRejectedValueOnce(new Error('The disk is full.'))
  await button('Save pin').click()
  await expect.element(panel.getByRole('alert')).toHaveTextContent('The disk is full.')
  await expect.element(question).toHaveValue('What is this?')
  pinComment.mockRestore()
  await button('Save pin').click()
  await expect.element(row(/What is this\?.*Pending/)).toHaveAttribute('aria-selected', 'true')
  // The form and its button are gone after saving, so the focus has to land on something that is
  // still there.
  await expect.element(button('Add another pin')).toHaveFocus()
  expect(await seriousProblems()).toEqual([])

  await button('Ask Tallvine about 1 pin').click()
  const { drafts, draftBoardContexts } = useUiStore.getState()
  const { comments } = await client.listComments(projectId)
  // A native anchor holds the same number as x and as xMm.
  expect(comments[0]?.anchor).toMatchObject({ coordinateSystem: 'kicad-pcb-mm', xMm: comments[0]?.anchor.x })
  expect(drafts[`__new__:${projectId}`]).toContain('What is this?')
  // The question goes into the user's draft, while the id the agent needs travels apart from it,
  // in the board context.
  expect(draftBoardContexts[`__new__:${projectId}`]?.[0]?.instruction).toContain(comments[0]?.id)

  // The answer comes in through the agent's tool and not through the panel, which has to show it
  // without being reloaded.
  await call('comment_answer', { commentId: comments[0]?.id, answer: 'The USB plug.' })
  await expect.element(panel.getByText('The USB plug.')).toBeVisible()
  await expect.element(row(/Answered/)).toBeVisible()
  await button('Resolve').click()
  await expect.element(row(/Resolved/)).toBeVisible()
  await expect.element(button('Reopen')).toBeVisible()

  // Escape is handled by the viewer, so the key must be pressed inside it.
  drawing.element().focus()
  await userEvent.keyboard('{Escape}')
  await expect.element(panel).not.toBeInTheDocument()
  await expect.element(button('Comment')).toHaveFocus()

  useUiStore.getState().openBoardComment(comments[0]!.id, 'pcb')
  await expect.element(row(/What is this\?/)).toHaveAttribute('aria-selected', 'true')
  // The request to reveal a comment is cleared once it is met.
  expect(useUiStore.getState().commentToReveal).toBeNull()

  // The list gets shorter for the details of a pin; its row stays in sight.
  const { anchor } = comments[0]!
  // Adds pins 2 to 15, enough to make the list scroll.
  for (let number = 2; number < 16; number++) await client.pinComment(projectId, { anchor, question: `Pin ${number}` })
  await row(/Pin 15/).click()
  await expect.element(row(/Pin 15/)).toHaveAttribute('aria-selected', 'true')
  await expect.element(row(/Pin 15/)).toBeInViewport({ ratio: 0.9 })
})

test('the comments lie over the drawing, which stays where it is and can be pushed out from under them', async ({
  core,
}) => {
  const { client } = await drawnProject(core, 'render_pcb_svg')
  await render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <PcbTab />
      </main>
    </CoreProvider>,
  )
  await expect.element(drawing).toBeVisible()
  const place = () => drawing.element().getBoundingClientRect().toJSON()
  const before = place()
  await button('Comment').click()
  await expect.element(panel).toBeVisible()
  // Compares position and size, so opening the panel may neither shift the drawing nor shrink it.
  expect(place()).toEqual(before)
  const frame = drawing.element().closest('.zq-svg-viewport')!
  // A smooth scroll would still be under way when the next line measures.
  frame.scrollBy({ left: 1000, behavior: 'instant' })
  // The right edge of the drawing has to pass the left edge of the panel, so that no part of it
  // stays covered.
  expect(place().right).toBeLessThan(panel.element().getBoundingClientRect().left)
})
