/*
 * Walks through the order screen against a core whose answers the tests set beforehand and change
 * on the way. Reads get the current readiness, and a POST gets the plan of the vendor named in its
 * body. The tests follow a plan from the choice to the opened page, then check that it goes away
 * with another choice or an outdated package.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { nullHost } from '../../../bridge/contract/app-host.ts'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { OrderFlow } from './order-flow.tsx'

const vendor = (id: string, enabled = true) => ({ id, label: id.toUpperCase(), enabled })
const steps = [{ title: 'Upload', body: 'Choose the ZIP.' }]

/**
 * Both are looked up at each request, so assigning a new value changes the next answer while the
 * view stays mounted.
 */
let order: object
let plans: Record<string, object>
const openExternal = vi.fn<(url: string) => void>()

beforeEach(() => {
  // The reset has to come first, as it would undo the project and the open flow set after it.
  // Without an active project the flow shows no more than a prompt to choose one.
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('p')
  useUiStore.getState().setOrderFlowOpen(true)
  order = {
    ready: true,
    reasons: [],
    warnings: [],
    vendors: [vendor('jlcpcb'), vendor('pcbway'), vendor('cnc', false)],
  }
  plans = {}
  // The mock is shared by the tests, and calls left from one would spoil the exact count in
  // another.
  openExternal.mockClear()
})

async function open() {
  const core = coreThat(
    (request, body) => (request.startsWith('POST') ? plans[(body as { vendor: string }).vendor] : order),
    { ...nullHost, openExternal },
  )
  await render(<OrderFlow />, core.options)
  return core
}

test('a manufacturer’s instructions lead to its page, until another one is chosen', async () => {
  plans = {
    jlcpcb: { label: 'JLCPCB', enabled: true, steps, orderUrl: 'https://jlcpcb.example/quote' },
    pcbway: new Response('{"error":"No instructions."}', { status: 500 }),
  }
  await open()
  expect(page.getByTestId('order-vendor-cnc').query()).toBeNull()
  await page.getByTestId('order-vendor-jlcpcb').click()
  // Title and body are neighbouring elements, so their texts join without a blank.
  await expect.element(page.getByRole('listitem').last()).toHaveTextContent('UploadChoose the ZIP.')
  await page.getByRole('button', { name: 'Open JLCPCB' }).click()
  expect(openExternal).toHaveBeenCalledExactlyOnceWith('https://jlcpcb.example/quote')
  expect(await seriousProblems()).toEqual([])

  await page.getByTestId('order-vendor-pcbway').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  // The second request failed, and the steps of the first manufacturer must not stay beside its
  // error.
  expect(page.getByText('Choose the ZIP.').query()).toBeNull()
  expect(page.getByRole('button', { name: /^Open / }).elements()).toHaveLength(1) // the export files
})

test('what stands in the way is told, and leads to the checks', async () => {
  order = { ...order, ready: false, reasons: ['No ZIP yet.', 'Not checked.'], warnings: ['Old Gerbers'] }
  await open()
  await expect.element(page.getByTestId('order-blockers')).toHaveTextContent('No ZIP yet.Not checked.')
  await expect.element(page.getByTestId('order-warnings')).toHaveTextContent('Old Gerbers')
  await expect.element(page.getByTestId('order-vendor-jlcpcb')).toBeDisabled()
  await page.getByRole('button', { name: 'Review board checks' }).click()
  // The button does two things at once: it selects the tab with the checks and closes the flow
  // that lies over it.
  expect(useUiStore.getState()).toMatchObject({ boardTab: 'drc', orderFlowOpen: false })
})

test('instructions for a package that is out of date are withdrawn, and don’t come back with the next one', async () => {
  plans = { jlcpcb: { label: 'JLCPCB', enabled: true, steps, orderUrl: 'https://jlcpcb.example/quote' } }
  const { filesChanged } = await open()
  await expect.element(page.getByTestId('order-vendor-jlcpcb')).toBeEnabled()
  // The view still holds the earlier answer that the order is ready, so the click goes through and
  // a plan is prepared. The readiness read afterwards says otherwise, and the plan must not be
  // shown.
  order = { ...order, ready: false, reasons: ['The fabrication ZIP is out of date.'] }
  await page.getByTestId('order-vendor-jlcpcb').click()
  await expect.element(page.getByTestId('order-blockers')).toBeVisible()
  expect(page.getByText('Choose the ZIP.').query()).toBeNull()

  order = { ...order, ready: true, reasons: [] }
  await filesChanged()
  await expect.element(page.getByTestId('order-vendor-jlcpcb')).toBeEnabled()
  // The buttons are on again, so the view knows that the order is ready; the old plan would show
  // here if it had merely been hidden.
  expect(page.getByText('Choose the ZIP.').query()).toBeNull()
})
