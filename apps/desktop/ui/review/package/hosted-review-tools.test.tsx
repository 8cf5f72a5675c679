/*
 * Goes through both entrances of HostedReviewTools in a browser page with a running core behind
 * it. The first half comes from the share button, changes the choice of files, and reads the ZIP
 * back from the Blob that was offered. The second half comes from the menu and ends with a
 * question drafted for the chat.
 */
import { storedEntry } from '@orvenix/common/zip'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { HostedReviewTools } from './hosted-review-tools.tsx'

const button = (name: string) => page.getByRole('button', { name, exact: true })

// The second argument replaces the whole state instead of merging into it, so nothing that an
// earlier test added stays behind.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

test('the chosen files are packed for a reviewer, who comes from sharing or from the review tools', async ({
  core,
}) => {
  const { client, projectId, read } = await drawnProject(core)
  await client.writeFile(projectId, 'NOTES.md', 'Two layers.')
  // The key changes with shareButton, so the later rerender mounts a new instance, whose view and
  // options start afresh.
  const tools = (shareButton: boolean) => (
    <CoreProvider client={client}>
      <HostedReviewTools key={String(shareButton)} projectId={projectId} shareButton={shareButton} />
    </CoreProvider>
  )
  const { rerender } = await render(tools(true))
  await button('Share project').click() // nobody is signed in
  await page.getByText('More options').click()
  await button('Download review ZIP').click()
  await expect.element(page.getByRole('dialog', { name: 'Share for review' })).toBeVisible()
  // With the default options 2 files are chosen. Ticking the design sources adds the three KiCad
  // files, which makes the 5 below.
  await expect.element(page.getByText('2 saved files · Project definition included')).toBeVisible()
  await page.getByLabelText('Native design sources and local libraries').click()
  await expect.element(page.getByText('5 saved files · Project definition included')).toBeVisible()
  expect(await seriousProblems()).toEqual([])

  // The first spy lets the call through and records the Blob. The second replaces the click, so
  // that the browser starts no download.
  const saved = vi.spyOn(URL, 'createObjectURL')
  const clicked = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {})
  await button('Download review ZIP').click()
  // The ZIP is made after the click has returned, so the link has to be waited for.
  await expect
    .poll(() => clicked.mock.contexts.map((link) => (link as HTMLAnchorElement).download))
    .toEqual(['Tallvine-Timer-review.zip'])
  const zip = saved.mock.lastCall?.[0] as Blob
  const archive = new Uint8Array(await zip.arrayBuffer())
  const textOf = (name: string) => new TextDecoder().decode(storedEntry(archive, name))
  expect(textOf('board.kicad_pcb')).toBe(await read('board.kicad_pcb'))
  // The index lists the five files but not itself.
  expect(JSON.parse(textOf('review-package.json')).files).toEqual([
    'board.kicad_pcb',
    'board.kicad_sch',
    'NOTES.md',
    'orvenix.json',
    'power.kicad_sch',
  ])

  await userEvent.keyboard('{Escape}')
  await rerender(tools(false))
  await page.getByText('Review tools').click()
  await button('Review repository changes…').click()
  await button('Prepare a push review').click()
  expect(Object.values(useUiStore.getState().drafts)).toEqual([expect.stringContaining('Do not push anything.')])
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})
