import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { PlacementTab } from '../workspace/placement-tab.tsx'

beforeEach(async () => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  await page.viewport(1440, 900)
})

type Project = Awaited<ReturnType<typeof drawnProject>>

async function open({ client }: Project, canvas = true) {
  useUiStore.setState({ boardTab: 'placement' })
  const screen = await render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <PlacementTab canvas={canvas} />
      </main>
    </CoreProvider>,
  )
  await expect.element(page.getByTestId('placement-canvas')).toBeVisible()
  return screen
}

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' })
const tab = (name: string | RegExp) => page.getByRole('tab', { name })
const field = (name: string) => page.getByLabelText(name, { exact: true })

test('a part is found, moved with keys and numbers, and the layout saved', async ({ core }) => {
  const project = await drawnProject(core)
  await open(project)
  await button('Arrange').click()
  await field('Search placement parts').fill('r5')
  await button(/^R5/).click()
  await expect.element(field('X · mm')).toHaveValue('115.5')
  expect(await seriousProblems()).toEqual([])

  await userEvent.keyboard('v{ArrowRight}{Shift>}{ArrowRight}{/Shift}')
  await expect.element(field('X · mm')).toHaveValue('117')
  await field('X · mm').fill('116,25')
  await userEvent.keyboard('{Control>}z{/Control}') // belongs to the field
  await field('X · mm').fill('116,25')
  await userEvent.keyboard('{Enter}')
  await expect.element(field('X · mm')).toHaveValue('116.25')
  await expect.element(page.getByTestId('placement-canvas')).toHaveFocus()
  await userEvent.keyboard('r{Control>}z{/Control}')
  await expect.element(field('Rotation · degrees')).toHaveValue('90')

  await button('Lock position').click()
  await expect.element(field('X · mm')).toBeDisabled()
  await button('Unlock').click()
  await button('Save layout').click()
  await expect.element(page.getByText(/^Layout saved\. The original PCB is unchanged/)).toBeVisible()
  await expect.element(page.getByText('Editing placement · Layout saved')).toBeVisible()
})

test('another size of the board is shown before it is taken', async ({ core }) => {
  await open(await drawnProject(core))
  await button('Resize').click()
  await field('Width · mm').fill('2500')
  await userEvent.keyboard('{Enter}')
  await expect.element(field('Width · mm')).toHaveValue('46')
  await field('Width · mm').fill('60')
  await button('Preview resize').click()
  await expect.element(page.getByText('Preview — not applied · Resize board')).toBeVisible()
  await expect.element(button('Save layout')).toBeDisabled()
  expect(await seriousProblems()).toEqual([])

  await page.getByTestId('placement-canvas').click({ position: { x: 5, y: 5 } })
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByText(/46 × 28 mm/)).toBeVisible()
  await tab('Board').click()
  await field('Width · mm').fill('60')
  await button('Preview resize').click()
  await button('Use this layout').click()
  await expect.element(page.getByText(/60 × 28 mm/)).toBeVisible()
})
