/*
 * Tests the project picker and the rename and delete dialogs in a browser. The first two tests
 * work against a running core, so they check both the UI store and what the core has saved; the
 * last one uses canned answers, as it needs a shared project. The store is shared by the whole
 * module and is reset before each test. Within a test the steps build on each other: the project
 * chosen or renamed in one is the starting point of the next.
 */
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectActionDialog } from './project-action-dialog.tsx'
import { ProjectPickerDialog } from './project-picker-dialog.tsx'

// The true replaces the state instead of merging into it, so that no key set by an earlier test
// stays behind.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

/**
 * A function, because a snapshot kept in a variable would not show later changes.
 */
const ui = () => useUiStore.getState()
const button = (name: string) => page.getByRole('button', { name })

test('a new conversation begins in a chosen project, or in the open one only', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Lamp')
  // A second project, so that typing 'lamp' has to pick between two.
  await client.createProject('Radio')
  await render(
    <CoreProvider client={client}>
      <ProjectPickerDialog />
    </CoreProvider>,
  )
  useUiStore.setState({ projectPickerOpen: true })
  // Keys go to whatever has the focus, so typing has to wait until the list has it.
  await expect.element(page.getByRole('option').first()).toHaveFocus()
  await userEvent.keyboard('lamp{Enter}')
  expect(ui()).toMatchObject({ activeProjectId: id, projectPickerOpen: false })

  // Lamp is still active from the step before, which is why the picker now offers that project
  // alone. The thread is set to see it cleared to null.
  useUiStore.setState({ projectPickerOpen: true, activeThreadId: 'chat' })
  await expect.element(page.getByRole('dialog')).toHaveTextContent('Start in Lamp, or return to Home')
  await userEvent.click(button('Start conversation here'))
  expect(ui()).toMatchObject({ activeProjectId: id, activeThreadId: null, projectPickerOpen: false })
})

test('a project is renamed and taken off the list, but not while it is open', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Scale')
  // A mock that closes nothing: the dialog stays mounted after each save, and the same field can
  // be used again.
  const onClose = vi.fn<() => void>()
  // The key changes with the action and forces a new mount. The name passed in stays 'Scale'
  // throughout, whatever the core has by then.
  const dialog = (action: 'rename' | 'delete') => (
    <CoreProvider client={client}>
      <ProjectActionDialog key={action} project={{ id, name: 'Scale', action }} onClose={onClose} />
    </CoreProvider>
  )
  const { rerender } = await render(dialog('rename'))
  const field = page.getByRole('textbox', { name: 'Project name' })
  // A rename from elsewhere while the dialog still holds 'Scale'. The untouched field equals the
  // name it began with, so Save sends nothing and 'Bathroom scale' survives.
  await client.updateProject(id, { name: 'Bathroom scale' })
  await userEvent.click(button('Save'))
  await expect.poll(() => onClose.mock.calls).toHaveLength(1)
  expect(await client.getProject(id)).toMatchObject({ name: 'Bathroom scale' })
  await userEvent.fill(field, ' ')
  await expect.element(button('Save')).toBeDisabled()
  await userEvent.fill(field, ' Kitchen scale ')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => onClose.mock.calls).toHaveLength(2)
  expect(await client.getProject(id)).toMatchObject({ name: 'Kitchen scale' })

  // Open, so that deleting is held back at first; pinned, so that the removal of the pin can be
  // seen later.
  ui().setActiveProject(id)
  ui().setProjectPinned(id, true)
  await rerender(dialog('delete'))
  await userEvent.click(button('Close project · Home'))
  expect([ui().projectExitRequested, (await client.getProject(id)).id]).toEqual([true, id])

  // No rerender follows: the dialog has to switch to deleting by itself when the store changes.
  ui().closeProject()
  await userEvent.click(button('Delete'))
  // The pin goes after the core has answered the removal, so once it is gone the list can be read
  // without polling.
  await expect.poll(() => ui().pinnedProjectIds).toEqual([])
  expect((await client.listProjects()).some((project) => project.id === id)).toBe(false)
})

test('whoever removes a shared project hears that its page stays open', async () => {
  const share = { visibility: 'unlisted', shareId: 'a'.repeat(32), publishedAt: '2027-01-01T12:00:00Z', revision: '1' }
  // Answers the one request for the share settings and gives null for the others.
  const { options } = coreThat((request) => (request === 'GET /projects/scale/share' ? share : null))
  await render(
    <ProjectActionDialog project={{ id: 'scale', name: 'Scale', action: 'delete' }} onClose={() => {}} />,
    options,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('Its shared page stays open')
})
