/*
 * Runs the catalog list and the project page side by side in a browser, with a fake core that
 * answers their requests. The two parts meet in the UI store: a click in the list sets the active
 * id, and the page follows it. The tests take a remix through success, a page that is left early,
 * a project that is still open and a failed request. The table at the end checks the initials
 * without any page.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { catalogInitials } from './catalog-labels.ts'
import { OpenSourceList } from './open-source-list.tsx'
import OpenSourceView from './open-source-view.tsx'

// The store outlives a single test. `true` replaces the whole state instead of merging, so nothing
// stays behind from the test before.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

const timer = {
  id: 'mira/usb-timer',
  name: 'USB timer',
  ownerSlug: 'mira',
  slug: 'usb-timer',
  description: 'Switches a lamp.',
  source: { owner: 'Mira' },
}
/**
 * The nested readme comes first, so a search that ignored folders would pick it; the first test
 * expects `README.md`.
 */
const files = ['docs/readme.md', 'README.md'].map((path) => ({ path }))

/**
 * Answers are looked up by request line, such as `GET /opensource`. Those of the test win over the
 * defaults, and a request in neither gets undefined.
 */
async function open(answers: Record<string, unknown> = {}) {
  const core = coreThat((request) =>
    request in answers
      ? answers[request]
      : {
          'GET /opensource': { projects: [timer] },
          'GET /opensource/projects/mira/usb-timer': timer,
          'POST /opensource/projects/mira/usb-timer/remix': { project: { id: 'mine', files }, sourceId: timer.id },
        }[request],
  )
  const catalog = (
    <main className="grid h-[600px] grid-cols-[280px_1fr]">
      <div>
        <OpenSourceList />
      </div>
      <OpenSourceView />
    </main>
  )
  await render(catalog, core.options)
  return core
}
const entry = page.getByRole('button', { name: 'USB timer' })
const remix = page.getByTestId('remix')

test('a design is looked at and remixed into a project of one’s own', async () => {
  await open()
  // `UT` are the initials shown in place of a picture, from USB and timer; text content joins them
  // to the name without a space.
  await expect.element(entry).toHaveTextContent('UTUSB timerMira / usb-timer')
  await userEvent.click(entry)
  await expect.element(page.getByRole('heading', { name: 'USB timer' })).toBeVisible()
  await expect.element(page.getByText('No 3D preview yet.')).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  await userEvent.click(remix)
  await expect.poll(() => useUiStore.getState().activeProjectId).toBe('mine')
  expect(useUiStore.getState()).toMatchObject({
    activeOpenSourceId: null,
    sidebarListTab: 'projects',
    boardTab: 'files',
    fileToReveal: { projectId: 'mine', path: 'README.md' },
  })
})

test('a tall picture leaves room for the description', async () => {
  const picture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="900"/>'
  const { client } = await open()
  // Set before the click, so the project's page gets this address when it first renders.
  client.openSourcePreviewUrl = () => picture
  await userEvent.click(entry)
  const hero = (await page.getByAltText('USB timer 3D preview').findElement()) as HTMLImageElement
  // The picture has to be decoded first, so that its height of 900 has its effect on the layout
  // measured next.
  await hero.decode()
  const { top } = page.getByText('Switches a lamp.').element().getBoundingClientRect()
  expect(hero.getBoundingClientRect().bottom).toBeLessThan(top)
})

test('a remix that nobody waits for any more opens nothing', async () => {
  let finish: (result: unknown) => void = () => {}
  const cloning = new Promise((resolve) => (finish = resolve))
  const { answersArrive } = await open({ 'POST /opensource/projects/mira/usb-timer/remix': cloning })
  await userEvent.click(entry)
  await userEvent.click(remix)
  await expect.element(remix).toHaveTextContent('Cloning…')
  // Leaves the page while the clone is still pending, so the answer that `finish` gives finds
  // nobody waiting.
  useUiStore.getState().setActiveOpenSourceId(null)
  finish({ project: { id: 'mine', files }, sourceId: timer.id })
  await answersArrive()
  expect(useUiStore.getState().activeProjectId).toBeNull()
})

test('an open project is closed first', async () => {
  // With an active project in the store, `remix` asks for its exit and returns before it sends a
  // request, hence no POST below.
  useUiStore.getState().setActiveProject('lamp')
  const { requests } = await open()
  await userEvent.click(entry)
  await expect.element(remix).toHaveTextContent('Close project to remix')
  await userEvent.click(remix)
  expect(useUiStore.getState().projectExitRequested).toBe(true)
  expect(requests.filter((request) => request.startsWith('POST'))).toEqual([])
})

test('failures say so, and what to do', async () => {
  await open({
    'GET /opensource': new Response('', { status: 400 }),
    'POST /opensource/projects/mira/usb-timer/remix': new Response('No space left.', { status: 400 }),
  })
  await expect.element(page.getByRole('button', { name: 'Retry catalog' })).toBeVisible()
  // The list has failed and offers no row to click, so the id goes straight into the store.
  useUiStore.getState().setActiveOpenSourceId(timer.id)
  await userEvent.click(remix)
  await expect.element(page.getByRole('article').getByRole('alert')).toBeVisible()
  await expect.element(remix).toBeEnabled()
})

test.each([
  ['Open Keyboard', 'OK'],
  ['esp32-devkit', 'ED'],
  ['a', 'A'],
  ['tiny', 'TI'],
  ['–!–', '?'],
])('%s is shown as %s', (name, initials) => expect(catalogInitials(name)).toBe(initials))
