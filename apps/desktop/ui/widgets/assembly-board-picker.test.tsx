/*
 * Drives the picker as a user would, through its summary and buttons, against an assembly of three
 * boards. The project that is open comes from the shared UI store, so the test sets it before
 * acting and changes it midway to see that an open menu no longer leads anywhere.
 */
import { ProjectBoardSources } from '@orvenix/model/assembly'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { type AssemblySelection, captureAssemblySelection } from '../../data/inspections/assembly.ts'
import { useUiStore } from '../state/ui-store.ts'
import { AssemblyBoardPicker } from './assembly-board-picker.tsx'

/**
 * One id serves as name and directory too, so main lies in the folder main.
 */
const source = (id: string) => ({ id, name: id, location: 'project', directory: id })
/**
 * The sensor's source is missing while its instance is still listed, which gives the menu a row
 * that can't be chosen.
 */
const boards = ProjectBoardSources.parse({
  projectId: 'p',
  observedAt: '2027-01-01T00:00:00Z',
  mode: 'assembly',
  editing: 'explicit-source-tools',
  manifestSha256: 'a'.repeat(64),
  assembly: {
    contract: 'tallvine.assembly.v1',
    sources: ['main', 'display', 'sensor'].map(source),
    instances: ['main', 'display', 'sensor'].map((id) => ({ id, sourceId: id, name: `The ${id} board` })),
  },
  sources: ['main', 'display', 'sensor'].map((id) => ({
    source: source(id),
    status: id === 'sensor' ? 'missing' : 'available',
  })),
})

// The store outlives each test, so the open project is cleared for the next one.
afterEach(() => useUiStore.setState({ activeProjectId: null }))

test('leads to every board that can be shown, while its project is open', async () => {
  useUiStore.setState({ activeProjectId: 'p' })
  const onChoose = vi.fn<(selection: AssemblySelection) => void>()
  const onBack = vi.fn<() => void>()
  const selection = captureAssemblySelection(boards, 'main')
  await render(<AssemblyBoardPicker projectId="p" data={boards} {...{ selection, onChoose, onBack }} />)
  const row = (name: string) => page.getByRole('button', { name })
  const open = () => userEvent.click(document.querySelector('summary')!)

  await open()
  // Disabled because it is the current board; the sensor below is disabled because its source is
  // missing.
  await expect.element(row('The main board')).toBeDisabled()
  await expect.element(row('The sensor board')).toBeDisabled()
  await row('The display board').click()
  expect(onChoose).toHaveBeenCalledExactlyOnceWith(captureAssemblySelection(boards, 'display'))

  await open()
  // The project changes while the menu is open. The button is still enabled, so only the check
  // made at the click keeps onBack from being called.
  useUiStore.setState({ activeProjectId: 'another' })
  await row('← All boards').click()
  expect(onBack).not.toHaveBeenCalled()
})
