/*
 * Tests both faces of the home page, the start page and the full list, against canned answers.
 * Each test may prepare the stores, then calls open, which renders ProjectHome with the answers,
 * and finally checks the page or the UI store. The page's own callbacks do nothing here, so what
 * is observed comes from opening entries and from the loaded data.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectHome } from './project-home.tsx'

// Has to run before anything renders, as the home components look into SCREENS and leave out what
// is absent there.
fillScreens()
// Both stores outlive a test, so each is replaced with its initial state.
beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  useRunsStore.setState(useRunsStore.getInitialState(), true)
})

const project = (id: string, name: string, isDraft = false) => ({
  id,
  name,
  isDraft,
  path: `/home/ada/${name}`,
  updatedAt: '2026-03-14T12:00:00Z',
})
/**
 * Both threads belong to 'lamp', the one draft among the projects, so that opening it has to
 * choose between them.
 */
const thread = (id: string, updatedAt: string) => ({
  id,
  projectId: 'lamp',
  title: id,
  archived: false,
  createdAt: '',
  updatedAt,
})
/**
 * Keyed by method and path, the form in which open looks them up.
 */
const ANSWERS: Record<string, unknown> = {
  'GET /health': { coreId: 'c1' },
  'GET /projects': [project('amp', 'Amp'), project('lamp', 'Desk lamp', true), project('usb', 'USB timer')],
  'GET /projects/lamp': { files: [] },
  'GET /threads': [thread('older', '2026-03-01'), thread('newer', '2026-03-02')],
  'GET /jobs': [],
}

/**
 * Answers passed in win over the common ones with the same key, so a test names just what differs.
 */
async function open(listing: boolean, answers: Record<string, unknown> = {}) {
  const { options } = coreThat((request) => ({ ...ANSWERS, ...answers })[request])
  const nothing = () => {}
  await render(
    <main className="h-150">
      <ProjectHome
        listing={listing}
        onViewProjects={nothing}
        onCreate={nothing}
        onImport={nothing}
        onBrowse={nothing}
      />
    </main>,
    options,
  )
}
const button = (name: string | RegExp) => page.getByRole('button', { name })

test('home begins with what was open last, and an idea goes on with its newest conversation', async () => {
  // The key ends in 'c1', the coreId that GET /health answers.
  useUiStore.setState({ recentProjectsByEndpoint: { 'core:c1': ['lamp'] } })
  await open(false)
  await expect.element(page.getByTestId('conversation')).toBeVisible()
  await expect.element(button(/^Desk lamp.*Draft.*Idea draft · Saved Mar 14, 2026/)).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  await button(/^Desk lamp/).click()
  // 'newer' is second in the answer but was updated on 2026-03-02, a day after 'older', so the
  // order of the answer can't be what decides.
  expect(useUiStore.getState()).toMatchObject({ activeProjectId: 'lamp', activeThreadId: 'newer', boardOpen: true })
})

test('in the list a project is found and opened with the keyboard', async () => {
  await open(true)
  // Matches one of the three projects, hence the count of 1 below.
  await page.getByRole('searchbox', { name: 'Find a project or idea' }).fill('usb')
  await expect.element(page.getByText('1 saved workspaces · Opened recently first')).toBeVisible()
  // One Tab from the search field has to reach the row, with nothing else to stop at between them.
  await userEvent.keyboard('{Tab}')
  await expect.element(button(/^USB timer/)).toHaveFocus()
  expect(await seriousProblems()).toEqual([])
  await userEvent.keyboard('{Enter}')
  expect(useUiStore.getState().activeProjectId).toBe('usb')
})

test('a list that can’t be read says so, tasks that can’t be read leave it as it is', async () => {
  const refused = () => new Response('{}', { status: 400 })
  // Refuses the jobs alone. The projects are still answered, so their rows must stay beside the
  // notice.
  await open(true, { 'GET /jobs': refused() })
  await expect.element(page.getByText('Task status unavailable. Open a project to retry its activity.')).toBeVisible()
  await expect.element(button(/^USB timer/)).toBeVisible()
})
