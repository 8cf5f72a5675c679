/*
 * Checks that drafts come back from the device's database after a restart, and that closing is
 * held up when they can't be stored there. A restart is played by setting the store to older
 * contents and calling `keepDrafts` again.
 */
import { expect, test, vi } from 'vitest'
import { useUiStore } from '../../state/ui-store.ts'
import { draftsDatabase, keepDrafts } from './kept-drafts.ts'

/** As when the page starts with what the plain storage had a minute ago. */
async function startAgain(old: string): Promise<Record<string, string>> {
  // Set before `keepDrafts` listens, so this old text isn't taken for a new change.
  useUiStore.setState({ drafts: { t: old }, activeThreadId: 'other' })
  const stop = await keepDrafts()
  stop()
  return useUiStore.getState().drafts
}

test('what was typed before a crash of the browser is back, unless something newer is there', async () => {
  useUiStore.setState({ drafts: {}, activeProjectId: 'lamp', activeThreadId: 't' })
  const stop = await keepDrafts()
  useUiStore.getState().setDraft('t', 'Move R1 to the')
  useUiStore.getState().setDraft('t', 'Move R1 to the left')
  // Writing waits a moment after the first change and then takes the latest text, hence the
  // polling.
  await expect.poll(() => draftsDatabase.read('all')).toMatchObject({ drafts: { t: 'Move R1 to the left' } })
  stop()
  // Removes the time of the last change too, so it counts as 0 and the database is the newer one.
  localStorage.clear()
  expect(await startAgain('Move')).toMatchObject({ t: 'Move R1 to the left' })
  expect(useUiStore.getState()).toMatchObject({ activeProjectId: 'lamp', activeThreadId: 't' })

  // A time one second ahead is later than the kept one, so nothing is restored.
  localStorage.setItem('orvenix-drafts-changed', String(Date.now() + 1000))
  expect(await startAgain('Sent later')).toEqual({ t: 'Sent later' })
})

test('what the device can’t keep is asked about before the window closes', async () => {
  useUiStore.setState({ drafts: {}, notesDrafts: {}, attachments: {} })
  const stop = await keepDrafts()
  // `dispatchEvent` gives false when a listener has prevented the default, which is how a page
  // asks before closing.
  const mayClose = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const full = vi.spyOn(draftsDatabase, 'write').mockRejectedValue(new Error('No space.'))
  useUiStore.getState().setNotesDraft('lamp', { base: '', content: 'Four layers.' })
  const isAtRisk = () => useUiStore.getState().draftsAtRisk
  await expect.poll(isAtRisk).toBe(true)
  expect(mayClose()).toBe(false)
  full.mockRestore()
  mayClose() // tries once more, and there is room again
  await expect.poll(isAtRisk).toBe(false)
  stop()
})
