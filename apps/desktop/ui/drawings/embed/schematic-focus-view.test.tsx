import { afterEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { schematicFocusFromResult } from '../../state/schematic-focus.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { SchematicFocusView } from './schematic-focus-view.tsx'

afterEach(() => useUiStore.setState({ activeProjectId: null, schematicFocus: null }))

test('a component is marked on its sheet until a file of the schematic changes', async ({ core }) => {
  const { client, projectId, call, read } = await drawnProject(core)
  const focus = schematicFocusFromResult(await call('schematic_focus', { reference: 'J1' }))!
  const endpoint = client.baseUrl
  useUiStore.setState({ schematicFocus: { focus, endpoint, returnTo: null } })
  await render(
    <CoreProvider client={client}>
      <div style={{ position: 'relative', height: 500 }}>
        <SchematicFocusView focus={focus} endpoint={endpoint} />
      </div>
    </CoreProvider>,
  )
  const marker = page.getByRole('img', { name: /^J1 unit 1 saved origin at/ })
  const displayStatus = () =>
    Object.values(useUiStore.getState().assistantSurfaces).map(({ details }) => JSON.parse(details).displayStatus)
  await expect.element(marker).toBeInViewport()
  await expect.poll(displayStatus).toEqual(['verified saved component anchor highlighted on canvas'])

  const other = focus.sourceFiles!.find(({ path }) => path !== focus.sourcePath)!.path
  const saved = await read(other)
  await client.writeFile(projectId, other, `${saved}\n`)
  await expect.element(page.getByText(/^Source or preview changed/)).toBeVisible()
  await expect.element(marker).not.toBeInTheDocument()
  await client.writeFile(projectId, other, saved)
  await expect.element(marker).toBeInViewport()

  await page.getByRole('button', { name: 'Focus again' }).click()
  await userEvent.keyboard('{Escape}')
  expect(useUiStore.getState().schematicFocus).toBeNull()
})
