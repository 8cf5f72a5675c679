/*
 * Opens the menu of an imported board in project p and checks where its entries lead: to a file,
 * to a drafted question or to taking over a changed original. One fake core answers with the
 * project for all requests but the adoption, which gets an empty success. The active project is
 * set before each test because the menu opens files only for the project that is active.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ImportedBoardIdentity } from './imported-board-identity.tsx'

beforeEach(() => useUiStore.setState({ ...useUiStore.getInitialState(), activeProjectId: 'p' }, true))

const menu = page.getByText('main board', { exact: true })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const importedBoard = { path: 'kicad/main-board/lamp.kicad_pcb', adoptedAt: '2027-01-01', pcbSha256: 'a'.repeat(64) }

/**
 * The path appears both in the manifest and among the files, next to the working board and an
 * older version. The second argument adds fields such as changedOriginal.
 */
const projectOf = (path: string, more = {}) =>
  coreThat((request) =>
    request.endsWith('/adopt-board')
      ? new Response(null, { status: 204 })
      : {
          id: 'p',
          manifest: { importedBoard: { ...importedBoard, path } },
          files: ['board.kicad_pcb', 'v1/old.kicad_pcb', path].map((file) => ({ path: file })),
          ...more,
        },
  )

test('leads to both files of an imported board, and asks about them once', async () => {
  const core = projectOf(importedBoard.path)
  await render(<ImportedBoardIdentity projectId="p" />, core.options)
  await menu.click()
  await button('Show imported file in Files').click()
  expect(useUiStore.getState()).toMatchObject({ boardTab: 'files' })
  // The pattern below allows a single full stop, at the very end, so a question drafted twice
  // would fail it.
  for (const _twice of [1, 2]) {
    await menu.click()
    await button('Ask about this board').click()
  }
  const { drafts, draftBoardContexts } = useUiStore.getState()
  expect(Object.values(drafts).join()).toMatch(/^Explain the selected imported board[^.]*\.$/)
  expect(JSON.stringify(draftBoardContexts)).toContain('workingSource')
})

test('what was saved under the old name since is told, and taken over when the user wants that', async () => {
  const core = projectOf(importedBoard.path, { changedOriginal: importedBoard.path })
  await render(<ImportedBoardIdentity projectId="p" />, core.options)
  await expect.element(page.getByText('saved since', { exact: true })).toBeVisible()
  // A width of 390 is under the 600 pixel limit at which the label is truncated and its warning
  // text is left to screen readers.
  await page.viewport(390, 844)
  // A phone has to show the board's views beside it.
  expect(document.querySelector('summary')!.offsetWidth).toBeLessThan(130)
  await menu.click()
  await button('Take over what was saved…').click()
  await button('Work on it').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  expect(core.requests).toContain('POST /projects/p/adopt-board')
})
