import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { SettingsDialog } from './settings-dialog.tsx'

const ui = () => useUiStore.getState()
const button = (name: string) => page.getByRole('button', { name, exact: true })

beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  ui().setThemeId('plain-dark')
})

async function show(core: TestCore) {
  const connected = () => new CoreClient({ baseUrl: core.url, token: core.token })
  const dialogOn = (client: CoreClient) => (
    <CoreProvider client={client}>
      <SettingsDialog />
    </CoreProvider>
  )
  const client = connected()
  const screen = await render(dialogOn(client))
  return { client, reconnect: () => screen.rerender(dialogOn(connected())) }
}

test('settings are saved together, refused with a reason, and taken back with their theme', async ({ core }) => {
  const { client } = await show(core)
  ui().setSettingsOpen(true, 'voice')
  const language = page.getByRole('textbox', { name: 'Language' })
  await userEvent.fill(language, 'd')
  await button('Save').click()
  await expect.element(page.getByText('Language: Use 2 to 16 characters')).toBeVisible()
  await userEvent.fill(language, 'de')
  await client.patchSettings({ preferredRouter: 'freerouting' }) // by another screen
  await button('Save').click()
  await expect.element(page.getByText('Saved', { exact: true })).toBeVisible()
  await expect.element(button('Save')).toHaveFocus() // though there is nothing to save any more
  expect(await client.getSettings()).toMatchObject({ voice: { language: 'de' }, preferredRouter: 'freerouting' })

  await userEvent.fill(page.getByRole('textbox', { name: 'Cloud speech key' }), 'key')
  await userEvent.fill(language, 'fr')
  await button('Reset').click()
  await expect.element(language).toHaveValue('de')
  await expect.element(page.getByRole('textbox', { name: 'Cloud speech key' })).toHaveValue('key')

  const shortcut = page.getByRole('textbox', { name: 'Shortcut', exact: true })
  const heard = vi.fn<() => void>()
  addEventListener('keydown', heard)
  await shortcut.click()
  await userEvent.keyboard('{Control>}k{/Control}')
  await expect.element(page.getByText('Ctrl+K is taken: Command palette.')).toBeVisible()
  await userEvent.keyboard('a')
  await expect.element(page.getByText('A is needed for writing.')).toBeVisible()
  await expect.element(shortcut).toHaveValue('Alt+Space')
  await userEvent.keyboard('{F9}')
  await expect.element(shortcut).toHaveValue('F9')
  expect(heard).not.toHaveBeenCalled()
  removeEventListener('keydown', heard)
  await button('Shortcuts').click()
  await expect.element(page.getByRole('row', { name: 'F9 Speak to the agent' })).toBeVisible()
  await button('Voice').click()
  await button('Reset').click()

  await button('KiCad & ngspice').click()
  await userEvent.fill(page.getByRole('textbox', { name: 'kicad-cli path' }), '/nowhere/kicad-cli')
  await button('Save').click()
  await expect.element(page.getByText('Nothing can be started at /nowhere/kicad-cli')).toBeVisible()

  // Switches that change nothing here say so.
  await button('Routers').click()
  await expect.element(page.getByText('For now no step needs either of them.')).toBeVisible()
  await button('Privacy').click()
  await expect.element(page.getByText('For now nothing is sent, whatever you choose here.')).toBeVisible()

  await button('Appearance').click()
  await page.getByText('System Light').click()
  expect(ui().themeId).toBe('plain-light')
  await userEvent.keyboard('{Escape}')
  await button('Discard changes').click()
  expect(ui()).toMatchObject({ themeId: 'plain-dark', settingsOpen: false })
})

test('what isn’t saved outlasts a restart of the core service, but not the dialog, and no window closes over it', async ({
  core,
}) => {
  const mayClose = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const before = mayClose() // other tests may have left unsaved work in this page
  const { client, reconnect } = await show(core)
  await client.patchSettings({ ngspicePath: '/old' })
  ui().setSettingsOpen(true, 'kicad')
  const path = page.getByRole('textbox', { name: 'ngspice path' })
  await expect.element(path).toHaveValue('/old')
  await userEvent.fill(path, '/new')
  await reconnect()
  await expect.element(path).toHaveValue('/new')
  expect(mayClose()).toBe(false)
  await button('Reset').click()
  await expect.element(path).toHaveValue('/old')
  expect(mayClose()).toBe(before)

  await userEvent.fill(path, '/new')
  ui().setSettingsOpen(false)
  await expect.element(path).not.toBeInTheDocument()
  ui().setSettingsOpen(true, 'kicad')
  await expect.element(path).toHaveValue('/old')
})

test('agents that can’t be looked for are not left out without a word', async ({ core }) => {
  const { client } = await show(core)
  const looking = vi.spyOn(client, 'doctor').mockRejectedValue(new Error('Closed.'))
  ui().setSettingsOpen(true, 'agents')
  await expect.element(page.getByText('Could not look for agents')).toBeVisible()
  looking.mockRestore()
  await button('Try again').click()
  await expect.element(page.getByRole('region', { name: 'Codex' })).toBeVisible()
})
