/*
 * Drives the update badge, and the release notes link with its dialog, in a browser against hosts
 * built on nullHost. The first test keeps the listener that the badge registers and calls it to
 * play the host, so download states arrive in the order the test chooses. The second lets link and
 * dialog meet through the shared UI store and reads that store at the end.
 */
import type { UpdateCheckResult, UpdateDownloadState } from '@orvenix/model/releases'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { nullHost } from '../../../bridge/contract/app-host.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { UpdateBadge } from './update-badge.tsx'
import { WhatsNewDialog } from './whats-new-dialog.tsx'
import { WhatsNewLink } from './whats-new-link.tsx'

// With true the state is replaced, not merged. The store outlives a test, so a whatsNewSeenId left
// behind could hide the link from the next one.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

test('the badge follows the host to the installer, and says so when that can’t be opened', async () => {
  const asset = { filename: 'tallvine.deb', url: 'https://tallvine.example/deb', size: 1 }
  const check = { currentVersion: '1.2.3', latest: { version: '1.3.0' }, updateAvailable: true, asset }
  // Does nothing until the badge subscribes and puts its own listener here.
  let tell = (_state: UpdateDownloadState) => {}
  const downloadUpdate = vi.fn<() => Promise<UpdateDownloadState>>(async () => ({ state: 'idle' }))
  const host = {
    ...nullHost,
    downloadUpdate,
    updateStatus: async () => check as UpdateCheckResult,
    onUpdateDownload: (listener: typeof tell) => {
      tell = listener
      return () => {}
    },
    openUpdate: async () => 'No program opens it.',
  }
  await render(<UpdateBadge />, coreThat(() => [], host).options)
  // The click waits for the button, which appears once updateStatus has answered. The badge
  // subscribes in the same effect, so tell reaches it from here on.
  await page.getByRole('button', { name: 'Update 1.3.0' }).click()
  expect(downloadUpdate).toHaveBeenCalledOnce()
  const of = { version: '1.3.0', filename: 'tallvine.deb' }
  tell({ state: 'downloading', ...of, received: 1, total: 4, percent: 0.25, bytesPerSecond: null })
  await expect.element(page.getByRole('button', { name: 'Downloading update 1.3.0, 25 percent' })).toBeVisible()
  tell({ state: 'done', ...of, path: '/downloads/tallvine.deb', sha256: '' })
  await page.getByRole('button', { name: 'Install 1.3.0' }).click()
  await expect
    .element(page.getByRole('button', { name: 'Update failed · retry' }))
    .toHaveAttribute('aria-description', 'No program opens it. Click to retry.')
})

test('what is new is offered until it was read', async () => {
  const sections = [{ title: 'Boards', items: ['They are round.'] }]
  const common = { previousTag: null, source: 'hand' as const, sections }
  const releaseNotes = { id: '1.3.0+abcdef0', version: '1.3.0', date: 'in spring', ...common }
  await render(
    <>
      <WhatsNewLink />
      <WhatsNewDialog />
    </>,
    coreThat(() => [], { ...nullHost, releaseNotes }).options,
  )
  const link = page.getByTestId('whats-new-link')
  await link.click()
  // The text of date, version, heading and item runs together, as no whitespace stands between the
  // elements.
  await expect.element(page.getByTestId('whats-new-dialog')).toHaveTextContent('in spring1.3.0BoardsThey are round.')
  // Opening alone does not count as reading.
  await expect.element(link).toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  await expect.element(link).not.toBeInTheDocument()
  expect(useUiStore.getState()).toMatchObject({ whatsNewOpen: false, whatsNewSeenId: '1.3.0+abcdef0' })
})
