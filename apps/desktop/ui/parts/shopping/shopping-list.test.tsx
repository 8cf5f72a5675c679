/*
 * Runs the parts tab in a browser against a small cloud in memory. `openList` renders the tab,
 * signs in and returns `team`, through which a test plays the other members: it changes the items
 * behind the screen, refuses a request or holds the answers back. What the tab sends to change the
 * list is collected in `team.sent`, so a test can compare what the user sees with what was sent.
 * Drafts outlive the components, so tests that leave one with changes discard it at their end.
 */
import { THEME_IDS } from '@orvenix/common/themes'
import type { CartItem, ProjectBomSnapshot } from '@orvenix/model/core-answers'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { signIn } from '../../../../../tests/signed-in.ts'
import { applyThemeId } from '../../state/theme.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ShoppingListTab } from './shopping-list-tab.tsx'

/**
 * The part number is the id too, so a test finds the item under the same name on screen and in a
 * request's path. `fields` comes last and can replace any default.
 */
const item = (mpn: string, fields: Partial<CartItem> = {}): CartItem => ({
  id: mpn,
  kind: 'part',
  mpn,
  quantity: 5,
  destinationId: 'builtin:lcsc',
  status: 'needed',
  ...fields,
})

/**
 * Incomplete on purpose, with an issue to show. One source with a multiplier of 2 and 12
 * components makes the 2 boards and 24 parts that the dialog speaks of.
 */
const BOM: ProjectBomSnapshot = {
  contract: 'tallvine.project-bom.v1',
  projectId: 'p',
  revision: 'a'.repeat(64),
  capturedAt: '2027-01-01T12:00:00Z',
  complete: false,
  manifestSha256: null,
  lines: [{ source: 'board', kind: 'pcb', refs: ['R1'], name: '1k', qty: 1 }],
  coverage: [{ sourceId: null, name: 'Lamp', status: 'native-schematic', multiplier: 2, componentCount: 12 }],
  hardwareIssue: 'project.parts.json is damaged.',
}

/** Opens the shopping list of a team. Others of it change `cart.items` and `refuse` the next request. */
async function openList(items: CartItem[]) {
  // The same object as `team.cart`, so a change through either name is in the next answer.
  const cart = { name: 'First batch', repos: [], fabDestinationId: 'builtin:jlcpcb', items }
  const team = {
    cart,
    sent: [] as [string, unknown][],
    refuse: undefined as number | undefined,
    /** Until then nobody gets an answer to a change. */
    answers: Promise.resolve(),
    status: {
      available: true,
      signedIn: true,
      orgs: [{ id: 'team', name: 'Garden Lab', personal: false }],
      activeOrgId: 'team',
    } as object,
  }
  const { options, cloudChanged } = coreThat(async (request, body) => {
    const [verb, path = ''] = request.split(' ')
    if (path === '/tools/bom_read') return { result: { json: BOM } }
    if (path === '/cloud/status') return team.status
    if (path === '/cloud/destinations') return { destinations: [] }
    // Requests that don't matter to these tests get an empty answer.
    if (!path.startsWith('/projects/p/shopping-list')) return {}
    // A copy, as an answer over the network would be. Otherwise a test that changes the cart in
    // place would change what the screen already holds.
    if (verb === 'GET') return { cart: structuredClone(team.cart) }
    // Noted before the wait and the refusal, so refused attempts are in the list too.
    team.sent.push([request, body])
    await team.answers
    // Read after the wait and then cleared, so a refusal meets one request and the next attempt
    // goes through.
    const status = team.refuse
    team.refuse = undefined
    if (status) return Response.json({ error: 'Changed.' }, { status })
    // Split at its slashes, `/projects/p/shopping-list/items/LM358` gives an empty first piece and
    // the id at index 5.
    const id = path.split('/')[5]
    // Only a PATCH changes the cart. A POST is noted and answered, but adds nothing, so tests look
    // for new items in `team.sent` and not in the list.
    if (verb === 'PATCH') cart.items = cart.items.map((one) => (one.id === id ? { ...one, ...(body as object) } : one))
    return { summary: { parts: 1, added: 1, removed: 0, matched: 4, pcbAdded: true } }
  })
  await render(
    <div className="h-screen">
      <ShoppingListTab />
    </div>,
    options,
  )
  signIn('mira')
  // A newly mounted tab begins with the BOM, so tests call this again after each change of
  // account.
  await showShopping()
  return { team, cloudChanged }
}

const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * A locator is looked up at each use, so it still works when the editor has been mounted anew.
 */
const notes = page.getByRole('textbox', { name: /^Notes/ })
const showShopping = () => page.getByTestId('bom-view-shopping').click()

beforeEach(async () => {
  await page.viewport(1200, 800)
  // `true` replaces the state instead of merging it, so nothing from the test before is left in
  // this store.
  useUiStore.setState({ ...useUiStore.getInitialState(), activeProjectId: 'p' }, true)
})

test('two people change an item at once: both see it, and nothing is overwritten unseen', async () => {
  const { team } = await openList([item('LM358', { notes: 'Old' }), item('NE555')])
  await button(/^Edit LM358/).click()
  await expect.element(page.getByRole('spinbutton', { name: 'Quantity' })).toHaveFocus()
  await notes.fill('Mine')
  await expect.element(button('Sync from BOM')).toBeDisabled()

  // The notes clash with what the user typed. The status doesn't, as the user left it alone, and
  // is simply taken over.
  team.cart.items[0] = item('LM358', { notes: 'Theirs', status: 'ordered' })
  // 412 is the HTTP status for a failed precondition: the notes sent as seen are no longer the
  // current ones.
  team.refuse = 412
  await button('Save changes').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent(/item’s notes while you.*Latest: notes: Theirs/)
  await expect.element(notes).toHaveValue('Mine')
  // The typed text stays, but can't be saved until the user has decided about the conflict.
  await expect.element(button('Save changes')).toBeDisabled()

  await button('Keep my changes').click()
  await expect.element(page.getByRole('spinbutton', { name: 'Quantity' })).toHaveFocus()
  await button('Save changes').click()
  await expect.element(page.getByText('Changes saved.')).toBeVisible()
  // The name ends with the other person's status, so saving the notes hasn't set it back.
  await expect.element(button(/^Edit LM358.*Ordered$/)).toHaveFocus()
  // The first attempt was based on "Old". Keeping the changes takes the latest item as the base,
  // so the second one names "Theirs" as seen.
  expect(team.sent.map(([, body]) => body)).toEqual([
    { notes: 'Mine', seen: { notes: 'Old' } },
    { notes: 'Mine', seen: { notes: 'Theirs' } },
  ])
})

test('what somebody types into an item that another one removes can be added again', async () => {
  const { team } = await openList([item('LM358'), item('NE555')])
  await button(/^Edit LM358/).click()
  await notes.fill('From the drawer')
  // Removed behind the screen, which still shows the item until the save is refused.
  team.cart.items.shift()
  team.refuse = 404
  await button('Save changes').click()
  await expect.element(page.getByText(/^Someone removed LM358/)).toBeVisible()
  await button('Add it again').click()
  await expect.element(page.getByText(/^Someone removed LM358/)).not.toBeInTheDocument()
  // The item is sent without its id, and otherwise with its former values and the typed notes.
  const { id: _removed, ...added } = item('LM358', { notes: 'From the drawer' })
  expect(team.sent.at(-1)).toEqual(['POST /projects/p/shopping-list/items', { items: [added] }])
})

test('another account finds nothing of what was being typed, and the first one finds it again', async () => {
  await openList([item('LM358')])
  await button(/^Edit LM358/).click()
  await notes.fill('Half a sen')
  // An item that is just being added is unfinished work as well, and has to come back like the
  // notes.
  await button('Add item').click()
  await page.getByTestId('shopping-add-label').fill('Stand')

  signIn('jonas')
  await showShopping()
  await expect.element(button(/^Edit LM358/)).toBeVisible()
  await expect.element(notes).not.toBeInTheDocument()
  // With a begun item the button would read "Continue adding".
  await expect.element(button('Add item')).toBeVisible()

  signIn('mira')
  await showShopping()
  await expect.element(notes).toHaveValue('Half a sen')
  await button('Continue adding').click()
  await expect.element(page.getByTestId('shopping-add-label')).toHaveValue('Stand')
  // Both drafts are given up, or a later test with the same account, team and project could meet
  // them.
  await button('Cancel adding item').click()
  await button('Discard changes').click()
})

test('without a way to the cloud the last list stays, and what is typed never shows in another one', async () => {
  const { team, cloudChanged } = await openList([item('LM358')])
  await button(/^Edit LM358/).click()
  await notes.fill('Mine')
  // Still signed in, with an error beside it, so the list isn't replaced by a notice.
  team.status = { ...team.status, error: 'No way to the server.' }
  await cloudChanged()
  await expect.element(page.getByText('No way to the server.')).toBeVisible()
  await expect.element(notes).toHaveValue('Mine')

  const { items } = team.cart
  // Another team is another key for drafts, so the one for LM358 must not turn up there.
  team.status = { ...team.status, activeOrgId: 'mira', error: undefined }
  team.cart.items = []
  await cloudChanged()
  await expect.element(page.getByText('Everything for your next build')).toBeVisible()
  // `query` looks once without waiting, which is enough because the empty list is already visible.
  // An item that is missing in another team's list wasn't removed.
  expect(page.getByText(/^Someone removed/).query()).toBeNull()

  team.status = { ...team.status, activeOrgId: 'team' }
  team.cart.items = items
  await cloudChanged()
  await expect.element(notes).toHaveValue('Mine')
  await button('Discard changes').click()
})

test('an incomplete parts list is taken in only when the user says so', async () => {
  const { team } = await openList([item('LM358')])
  await button('Sync from BOM').click()
  await expect.element(page.getByText('2 declared boards · 24 included parts')).toBeVisible()
  await expect.element(page.getByText('project.parts.json is damaged.')).toBeVisible()
  await expect.element(button('Sync shopping list')).toBeDisabled()
  await page.getByRole('checkbox', { name: 'Sync only the listed parts' }).click()
  // One refusal with 409, a conflict. The dialog stays open and shows it, and the same button
  // succeeds the second time.
  team.refuse = 409
  await button('Sync shopping list').click()
  await expect.element(page.getByRole('dialog').getByRole('alert')).toHaveTextContent(/has changed/)
  await button('Sync shopping list').click()
  await expect
    .element(page.getByText('Synced 1 part lines · 1 added · 0 removed · 4 kept their edits · Board added'))
    .toBeVisible()
  // The revision that was read goes along with the sync, together with the consent to a partial
  // list.
  expect(team.sent.at(-1)?.[1]).toEqual({ expectedRevision: BOM.revision, allowPartial: true })
})

test('new items go one after another, and show whatever was searched for', async () => {
  // No supplier has the id `gone`, so its group is named by the id itself.
  const { team } = await openList([item('LM358'), item('NE555', { status: 'received', destinationId: 'gone' })])
  await button('Received 1').click()
  await expect
    .element(page.getByRole('region', { name: 'gone items' }))
    .toHaveTextContent('1 of 1 items · 5 units shown')
  // LM358 fits the words but not the status, and NE555 the status but not the words, so neither is
  // left.
  await page.getByLabelText('Search shopping list').fill('lm358')
  await expect.element(page.getByText('No matching items')).toBeVisible()
  await button('Add item').click()
  // Typed without a click into the field: opening the form has to focus it, and so does each
  // successful adding.
  await userEvent.keyboard('USB-C connector{Enter}')
  await expect.element(page.getByText('Item added to your list.')).toBeVisible()
  await expect.element(page.getByTestId('shopping-add-label')).toHaveFocus()
  await userEvent.keyboard('STM32F103C8T6{Enter}')
  // The second request is still on its way when the keys have been pressed.
  await expect.poll(() => team.sent.length).toBe(2)
  const place = { kind: 'part', quantity: 1, destinationId: 'builtin:jlcpcb' }
  // What looks like a part number is sent as `mpn`, the plain words as `description`.
  expect(team.sent.map(([, body]) => body)).toEqual([
    { items: [{ ...place, description: 'USB-C connector' }] },
    { items: [{ ...place, mpn: 'STM32F103C8T6' }] },
  ])
  await expect.element(page.getByText('Shared with Garden Lab')).toBeVisible()
  await button('Cancel adding item').click()
})

test('an item that is still on its way is not offered to be added once more', async () => {
  const { team } = await openList([item('LM358')])
  let answer = () => {}
  // A promise runs its function at once, so `answer` is already the real one when the first
  // request waits for it.
  team.answers = new Promise((resolve) => (answer = resolve))
  await button('Add item').click()
  await userEvent.keyboard('USB-C connector{Enter}')
  await expect.poll(() => team.sent).toHaveLength(1)
  // Leaving the view takes the form away while its request is still open. What is on its way has
  // to be known when the view comes back.
  await page.getByTestId('bom-view-project').click()
  await showShopping()
  await expect.element(button('Continue adding')).toBeDisabled()
  answer()
  await expect.element(button('Continue adding')).toBeEnabled()
  await button('Continue adding').click()
  // Once the answer is there, the text that was sent is no longer offered.
  await expect.element(page.getByTestId('shopping-add-label')).toHaveValue('')
  await button('Cancel adding item').click()
})

test('the arrow keys lead through all suppliers, and a status is changed in place', async () => {
  // Far more rows than fit on the screen, and one item of a second supplier after them.
  const many = Array.from({ length: 3000 }, (_, index) => item(`P${index}`, { refs: [`R${index}`] }))
  const { team } = await openList([...many, item('SCREW', { destinationId: 'builtin:manual' })])
  await button(/^Edit P0,/).click()
  // Nothing was changed, so Escape closes the editor at once and the focus returns to the row's
  // button.
  await userEvent.keyboard('{Escape}')
  await expect.element(button(/^Edit P0,/)).toHaveFocus()
  // The last row belongs to the other supplier and is out of view until the key leads to it.
  await userEvent.keyboard('{End}')
  await expect.element(button(/^Edit SCREW/)).toHaveFocus()
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(button(/^Edit P2999/)).toHaveFocus()
  // Of 3001 rows only those near the view and those that must be kept are in the page.
  expect(document.querySelectorAll('[data-row]').length).toBeLessThan(120)

  await page.getByLabelText('Order status for P2999').selectOptions('Ordered')
  await expect.element(button(/^Edit P2999.*Ordered$/)).toBeVisible()
  // One request, with the status alone and what it was before, though no editor was opened.
  expect(team.sent).toEqual([
    ['PATCH /projects/p/shopping-list/items/P2999', { status: 'ordered', seen: { status: 'needed' } }],
  ])
})

test('an open item takes no text while its status is saved: it closes afterwards', async () => {
  const { team } = await openList([item('LM358')])
  await button(/^Edit LM358/).click()
  // Taken while the editor is there, so that it can still be asked after it has left the page.
  const editor = notes.element().closest('form')!.parentElement!
  let answer = () => {}
  team.answers = new Promise((resolve) => (answer = resolve))
  await page.getByLabelText('Order status for LM358').selectOptions('Ordered')
  await expect.poll(() => editor.inert).toBe(true)
  answer()
  await expect.element(button(/^Edit LM358.*Ordered$/)).toBeVisible()
  // The editor has been removed and not just hidden, as its draft is gone.
  expect(editor.isConnected).toBe(false)
})

test.each(THEME_IDS)('the list can be read and operated by everybody: %s', async (theme) => {
  applyThemeId(theme)
  // One item of each status, so the colours of all three are checked in each theme.
  await openList([item('LM358'), item('NE555', { status: 'received' }), item('USB', { status: 'ordered' })])
  // With an editor and the form for a new item open, their fields are checked along with the list.
  await button(/^Edit LM358/).click()
  await button('Add item').click()
  // An item's button is named by a sentence, in which its texts stand apart.
  const problems = (await seriousProblems()).filter((problem) => !problem.startsWith('label-content-name-mismatch'))
  expect(problems).toEqual([])
  await button('Cancel adding item').click()
})
