/*
 * Renders the placement tab against a running core and follows what the user reads as the project
 * and its board change. The client that writes the files is also the one given to the provider, so
 * a write or a mocked failure reaches the tab through its own queries.
 */
import { beforeEach, expect, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { test } from '../../../../../tests/page-running-core.ts'
import { board, footprint, PLACEMENT_BOARD } from '../../../../../tests/placement-board.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreHttpError } from '../../../data/connection/http-error.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { PlacementTab } from './placement-tab.tsx'

// The second argument replaces the whole state instead of merging, so a project chosen in one test
// is gone before the next.
beforeEach(() => useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true))

test('the editor opens as soon as there is a board, and follows it', async ({ core }) => {
  await page.viewport(1280, 800) // a phone has no room for the size of the board
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  await render(
    <CoreProvider client={client}>
      <PlacementTab canvas />
    </CoreProvider>,
  )
  await expect.element(page.getByText('Arrange your board')).toBeVisible()
  const { id } = await client.createProject('Lamp')
  useUiStore.getState().setActiveProject(id)
  await expect.element(page.getByText('Choose a saved PCB first')).toBeVisible()
  // Nothing is rendered again by hand: the mounted tab has to notice the new file and leave its
  // empty state.
  await client.writeFile(id, 'board.kicad_pcb', PLACEMENT_BOARD)
  await expect.element(page.getByText('40 × 30 mm · 2 parts')).toBeVisible()
  // The same path is written again with one part instead of two, so the count shows whether the
  // new content was read.
  await client.writeFile(id, 'board.kicad_pcb', board(footprint('R1', 110, 110)))
  await expect.element(page.getByText('40 × 30 mm · 1 parts')).toBeVisible()
})

test('a board that could not be read is not called missing', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'board.kicad_pcb', PLACEMENT_BOARD)
  // The file exists and only reading it fails. The mock is in place before the render, so the
  // tab's first read already meets the error.
  vi.spyOn(client, 'readFileBlob').mockRejectedValue(new CoreHttpError(500, 'board.kicad_pcb', 'The disk is failing.'))
  useUiStore.getState().setActiveProject(id)
  await render(
    <CoreProvider client={client}>
      <PlacementTab canvas />
    </CoreProvider>,
  )
  await expect.element(page.getByText('Could not read the saved PCB')).toBeVisible()
})
