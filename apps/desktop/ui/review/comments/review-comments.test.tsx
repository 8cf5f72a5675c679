/*
 * Runs the comments page in a browser against a running core, with comments and board files
 * created through its client. The tests follow a pinned question through answer, resolving and
 * reopening, then the separate discussions of an assembly's boards, then a list that fails to
 * load. They check the page together with the UI store, because asking about a comment or showing
 * it takes effect there.
 */
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import type { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { newChatDraftKey } from '../../state/draft-key.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ReviewComments } from './review-comments.tsx'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const question = (name: string) => page.getByRole('heading', { name })
const anchor = { view: 'pcb', coordinateSystem: 'kicad-pcb-mm', x: 110, y: 80, xMm: 110, yMm: 80 } as const

beforeEach(async () => {
  // The store outlives a single test. Passing true replaces the whole state instead of merging, so
  // no draft, tab or chosen board is carried over.
  useUiStore.setState(useUiStore.getInitialState(), true)
  await page.viewport(1440, 920)
})

const show = (client: CoreClient) =>
  render(
    <CoreProvider client={client}>
      <ReviewComments />
    </CoreProvider>,
  )

test('a pinned question is answered by an agent, resolved and opened again', async ({ core }) => {
  const { client, projectId, call } = await drawnProject(core)
  await client.pinComment(projectId, { question: 'Which side?', anchor: { view: '3d', ref: 'SW1' } })
  const { comment } = await client.pinComment(projectId, { question: 'Enough for the lamp?', anchor })
  await show(client)
  await expect.element(page.getByText('PCB · (110, 80) mm')).toBeVisible()
  // Both comments are listed, but the one on the 3D view has no drawing to show its pin, which
  // leaves one button.
  expect(button('Show on drawing').elements()).toHaveLength(1)

  await button('Ask about this').last().click()
  // Asking only prepares a draft for a new chat. The comment's id has to be in it, so that an
  // agent can answer that very comment.
  const draft = useUiStore.getState().draftBoardContexts[newChatDraftKey(projectId)]
  expect(JSON.stringify(draft)).toContain(comment.id)
  await call('comment_answer', { commentId: comment.id, answer: 'Yes, half an ampere.' })
  await expect.element(page.getByText('Yes, half an ampere.')).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  ;(button('Resolve').first().element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowDown}')
  // The arrow leads to the same button of the next comment, not to the neighbouring button in the
  // row.
  await expect.element(button('Resolve').last()).toHaveFocus()

  // Resolves the second comment, which then leaves the active list together with the focused
  // button.
  await userEvent.keyboard('{Enter}')
  await expect.element(question('Enough for the lamp?')).not.toBeInTheDocument()
  // One Resolve button is left, and the focus must have moved to it rather than being dropped.
  await expect.element(button('Resolve')).toHaveFocus()
  // The option's text includes the count, so this also checks that the resolved comment was
  // counted.
  await userEvent.selectOptions(page.getByLabelText('Filter comments'), 'Resolved (1)')
  await button('Reopen').click()
  await expect.element(page.getByText('No resolved comments yet. Switch back to the active discussion.')).toBeVisible()
  await button('View active comments').click()
  await expect.element(page.getByText('Yes, half an ampere.')).toBeVisible()

  await button('Show on drawing').click()
  expect(useUiStore.getState()).toMatchObject({ boardTab: 'pcb', commentToReveal: { id: comment.id, view: 'pcb' } })
})

test('each board of an assembly has its own discussion, beside that of the project from before', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core)
  // Pinned before there is a manifest and without a board, which makes it a legacy comment once
  // the project becomes an assembly.
  await client.pinComment(projectId, { question: 'From before?', anchor })
  await client.writeFile(projectId, 'left/board.kicad_pcb', await read('board.kicad_pcb'))
  // The name is the only part that varies. Writing it with another name changes the manifest, and
  // so its hash, but leaves the sources alone.
  const manifest = (name: string) => ({
    contract: 'tallvine.assembly.v1',
    sources: ['left', 'right'].map((id) => ({ id, name: id, location: 'project', directory: id })),
    instances: ['left', 'right'].map((id) => ({ id, sourceId: id, name })),
  })
  await client.writeFile(projectId, 'tallvine.assembly.json', JSON.stringify(manifest('First')))
  // A board is addressed by its source id together with the hash of the manifest, so the hash can
  // be read only after the manifest is written.
  const { manifestSha256 } = await client.inspectBoardSources(projectId)
  const board = { sourceId: 'left', manifestSha256: manifestSha256! }
  await client.pinComment(projectId, { question: 'On the left?', anchor }, board)

  await show(client)
  await expect.element(question('On the left?')).toBeVisible()
  await button('Show on drawing').click()
  expect(useUiStore.getState()).toMatchObject({
    commentToReveal: { board },
    assemblyBoardByProject: { [projectId]: board },
  })

  const source = page.getByRole('combobox', { name: 'Comment board source' })
  // Only the left directory was given a board file, so the right source is listed as unavailable.
  await userEvent.selectOptions(source, 'right · unavailable')
  await expect.element(page.getByText('Comments are never loaded from another board in its place.')).toBeVisible()
  await expect.element(button('Select source again')).toBeDisabled()
  await userEvent.selectOptions(source, 'Legacy project comments')
  await expect.element(question('From before?')).toBeVisible()
  // A legacy comment belongs to no particular board of the assembly, so there is no drawing to
  // open for it, even though its anchor is on the PCB.
  await expect.element(button('Show on drawing')).not.toBeInTheDocument()

  // After a change of the assembly the user says again which board is meant.
  await userEvent.selectOptions(source, 'left')
  // The selection made a moment ago holds the hash of the first manifest and no longer fits,
  // although the left board itself is unchanged.
  await client.writeFile(projectId, 'tallvine.assembly.json', JSON.stringify(manifest('Second')))
  await button('Select source again').click()
  await expect.element(question('On the left?')).toBeVisible()
})

test('comments that can’t be loaded aren’t counted', async ({ core }) => {
  const { client } = await drawnProject(core)
  // Replaced before rendering, so the page never receives a list.
  vi.spyOn(client, 'listComments').mockRejectedValue(new Error('Closed.'))
  await show(client)
  await expect.element(page.getByText('Could not load comments')).toBeVisible()
  // Without a list the options carry no numbers. "Active (0)" would claim that there are no
  // comments.
  await expect.element(page.getByLabelText('Filter comments')).toHaveTextContent(/^ActiveResolvedAll$/)
})
