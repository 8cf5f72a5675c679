/*
 * Runs the inventory view in a browser against a core that the tests answer themselves.
 * openInventory mounts the view, signs in and hands back the switches with which a test makes
 * later requests fail, break off or wait. Bodies of writes are collected in sent, so the tests can
 * compare what went out with what the screen shows. Signing in under another name stands in for
 * closing the view, since that mounts it anew.
 */
import type { InventoryItem } from '@orvenix/model/core-answers'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { signIn } from '../../../../../tests/signed-in.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { InventoryView } from './inventory-view.tsx'

async function openInventory(items: InventoryItem[]) {
  const stock = { sent: [] as unknown[], refuses: false, isCut: false, answers: Promise.resolve() }
  const { options, ...core } = coreThat((request, body) => {
    // Thrown, as fetch does when there is no connection; a refusal is instead a reply with a
    // status and a message.
    if (stock.isCut) throw new TypeError('Failed to fetch')
    if (request === 'GET /cloud/status') {
      return { available: true, signedIn: true, orgs: [{ id: 'o', name: 'Garden Lab' }], activeOrgId: 'o' }
    }
    // Cloned because a step changes the item in place below. Without the copy, data already handed
    // to the view would change along with it, and the test couldn't tell whether the stock was
    // read again.
    if (request.startsWith('GET')) return { items: request.endsWith('q=nut') ? [] : structuredClone(items) }
    // Recorded before the refusal is decided, so refused attempts are counted as well.
    stock.sent.push(body)
    if (stock.refuses) return new Response('{"error":"The drawer is full."}', { status: 424 })
    const { delta } = body as { delta?: number }
    // Steps go to the first item whatever the address says, so a test that takes or adds should
    // list a single one. A new item has no delta and changes nothing here.
    if (delta) items[0]!.quantity += delta
    return stock.answers.then(() => ({}))
  })
  await render(
    <div className="h-screen">
      <InventoryView />
    </div>,
    options,
  )
  signIn('mira')
  // The name of the organisation comes with the status, so once it is visible the view is past its
  // access check.
  await expect.element(page.getByText('Garden Lab')).toBeVisible()
  // The spread copies the switches as they are now. To change an answer later a test has to set it
  // on stock itself; sent is the same array either way.
  return { ...stock, stock, ...core }
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (name: string) => page.getByLabelText(name)

beforeEach(async () => {
  await page.viewport(1200, 800)
  // With true the state is replaced and not merged, so nothing set by an earlier test is left
  // over.
  useUiStore.setState(useUiStore.getInitialState(), true)
})

test('a part is found, taken from and added to', async () => {
  const { requests, sent, stock } = await openInventory([
    { id: 'm3', name: 'M3 screw', quantity: 1, unit: 'pcs', tags: ['lab'], images: [] },
  ])
  const row = page.getByTestId('inventory-item-m3')
  await button('Use one').click()
  // Quantity and unit are neighbouring elements without a blank between them, hence "0pcs".
  await expect.element(row).toHaveTextContent('0pcs')
  await expect.element(button('Use one')).toBeDisabled()
  await button('Add one').click()
  await expect.element(row).toHaveTextContent('1pcs')
  expect(sent).toEqual([{ delta: -1 }, { delta: 1 }])
  expect(await seriousProblems()).toEqual([])

  stock.refuses = true
  await button('Add one').click()
  await expect.element(row.getByRole('alert')).toHaveTextContent('The drawer is full.')
  // The refused step was not counted on screen: it is still 1, not 2.
  await expect.element(row).toHaveTextContent('1pcs')

  await field('Search inventory').fill(' nut ')
  await expect.element(page.getByText('Nothing matches "nut".')).toBeVisible()
  expect(requests).toContain('GET /cloud/inventory?q=nut')
})

test('what colleagues save meanwhile is looked for', async () => {
  // Timers set while the view mounts are gathered here instead of started, so the test can run a
  // round at once and needn't wait for it. push returns the new length, which passes for a timer
  // id.
  const rounds: (() => void)[] = []
  const setInterval = vi
    .spyOn(window, 'setInterval')
    .mockImplementation(((work: () => void) => rounds.push(work)) as never)
  const { requests } = await openInventory([])
  setInterval.mockRestore()
  // Mounting has already asked for the status, so the requests up to here are left out of the
  // comparison.
  const before = requests.length
  for (const round of rounds) round()
  await expect.poll(() => requests.slice(before)).toContain('GET /cloud/status')
})

test('the inventory stays in sight while the core service gives no answer', async () => {
  const { stock, cloudChanged, answersArrive } = await openInventory([])
  await expect.element(field('Search inventory')).toBeVisible()
  // The status was read before the connection is cut; the search field has to stay on the strength
  // of that earlier answer.
  stock.isCut = true
  await cloudChanged()
  await answersArrive()
  await expect.element(field('Search inventory')).toBeVisible()
})

test('stock that could not be read is not called empty', async () => {
  const { options } = coreThat((request) =>
    request === 'GET /cloud/status'
      ? { available: true, signedIn: true, orgs: [], activeOrgId: null }
      : new Response('{"error":"The drawer is stuck."}', { status: 424 }),
  )
  await render(<InventoryView />, options)
  await expect.element(page.getByRole('alert')).toHaveTextContent('The drawer is stuck.')
  // Asked after the alert is there, so the text isn't missing merely because the stock is still
  // loading.
  await expect.element(page.getByText(/^No inventory yet/)).not.toBeInTheDocument()
})

test('what is typed for a new part is sent without blanks, and kept until it is', async () => {
  const { stock, sent } = await openInventory([])
  await expect.element(page.getByText(/^No inventory yet/)).toBeVisible()
  await button('Add item').click()
  await expect.element(field('Name *')).toHaveFocus()
  // Typed without a click, which works because the name field takes the focus when the form opens.
  await userEvent.keyboard(' Op amp ')
  await field('Quantity').fill('')
  await field('MPN').fill('  ')
  await field('Tags, comma separated').fill('smd, , dual ,')

  // Another account mounts the view anew, so the form is closed and has to be opened again each
  // time. The draft of the first account must not show for the second, and must be there on
  // return.
  signIn('jonas')
  await button('Add item').click()
  await expect.element(field('Name *')).toHaveValue('')
  signIn('mira')
  await button('Add item').click()
  await expect.element(field('Name *')).toHaveValue(' Op amp ')

  stock.refuses = true
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('The drawer is full.')
  stock.refuses = false
  // Pressed without going back to the field, so the focus has to outlast the refusal.
  await userEvent.keyboard('{Enter}')
  await expect.element(field('Name *')).not.toBeInTheDocument()
  await expect.element(button('Add item')).toHaveFocus()
  // An emptied quantity counts as 0, the MPN of blanks is left out, and "smd, , dual ," leaves two
  // tags.
  const expected = { name: 'Op amp', quantity: 0, source: 'orvenix', tags: ['smd', 'dual'] }
  expect(sent).toEqual([expected, expected])
})

test('a part that is still on its way is not offered to be added once more', async () => {
  const { stock, sent } = await openInventory([])
  // The function given to Promise runs at once, so answer is the real resolve before the form is
  // opened.
  let answer = () => {}
  stock.answers = new Promise((resolve) => (answer = resolve))
  await button('Add item').click()
  await field('Name *').fill('Op amp')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => sent).toHaveLength(1)
  signIn('jonas')
  await expect.element(field('Name *')).not.toBeInTheDocument() // as when the inventory is closed
  signIn('mira')
  await button('Add item').click()
  await expect.element(field('Name *')).toBeDisabled()
  answer()
  // The form that sent the item is long gone, yet its success still clears the draft, and the new
  // form shows that.
  await expect.element(field('Name *')).toHaveValue('')
  await expect.element(field('Name *')).toBeEnabled()
})
