/*
 * Runs the notes tab in a browser against a core that keeps one notes file in `file`. A test
 * changes `file` directly to play another writer, or sets `meanwhile` to act in the middle of a
 * save. The core refuses a save whose base is no longer the file's text, and the tests follow what
 * then becomes of the draft.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { NotesTab } from './notes-tab.tsx'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const editor = page.getByRole('textbox', { name: 'Project notes' })

/** The file, which others write as well. */
let file: string
/** What happens while a save is on its way. */
let meanwhile: () => void

beforeEach(async () => {
  // `true` replaces the whole state instead of merging, so no draft of an earlier test is left.
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('p')
  file = 'Two layers.'
  meanwhile = () => {}
  const { options } = coreThat(async (request, body) => {
    if (request === 'GET /projects/p/notes') return { content: file }
    // Other requests get a project that lists NOTES.md, which is why the button can read "Saved".
    if (request !== 'PUT /projects/p/notes') return { id: 'p', manifest: {}, files: [{ path: 'NOTES.md' }] }
    const { content, base } = body as { content: string; base: string }
    if (base !== file) return new Response('{}', { status: 412 })
    file = content
    // Runs after the file is written but before the answer, so the tab still counts as saving.
    meanwhile()
    return {}
  })
  await render(<NotesTab />, options)
  await expect.element(editor).toHaveValue('Two layers.')
})

/**
 * A change of `file` alone tells the tab nothing; it has to fetch again.
 */
async function recheck() {
  await page.getByLabelText('More notes tools').click()
  await button('Recheck saved notes').click()
}

test('a draft stays beside what others write, until the user chooses', async () => {
  await editor.fill('Four layers.')
  file = 'Six layers.'
  await recheck()
  await button('Review saved notes').click()
  await expect.element(page.getByRole('region', { name: 'Saved notes review' })).toHaveTextContent('Six layers.')
  await expect.element(button('Save notes')).toBeDisabled()
  await button('Keep my draft').click()
  await expect.element(editor).toHaveFocus()
  // Keeping the draft made 'Six layers.' its base, so the core accepts this save over the other
  // text.
  await userEvent.keyboard(' Green.{Control>}s{/Control}')
  await expect.poll(() => file).toBe('Four layers. Green.')
  await expect.element(button('Saved')).toBeDisabled()

  await editor.fill('Eight layers.')
  file = 'None.'
  await recheck()
  await button('Use saved notes').click()
  await expect.element(editor).toHaveValue('None.')
  expect(useUiStore.getState().notesDrafts).toEqual({})
})

test('what is typed during a save stays a draft, and what others write then is told', async () => {
  await editor.fill('One')
  // Plays typing during the save of 'One'. Its base is still the old text; the tab must move it to
  // 'One' once the save is done.
  meanwhile = () => {
    const [key = ''] = Object.keys(useUiStore.getState().notesDrafts)
    useUiStore.getState().setNotesDraft(key, { base: 'Two layers.', content: 'One, two' })
  }
  await button('Save notes').click()
  await expect
    .poll(() => Object.values(useUiStore.getState().notesDrafts))
    .toEqual([{ base: 'One', content: 'One, two' }])
  // The save itself succeeds, but the recheck finds 'Three' instead of the text that was sent.
  meanwhile = () => (file = 'Three')
  await button('Save notes').click()
  await expect.element(page.getByText('Saved notes changed again.')).toBeVisible()
  await expect.element(editor).toHaveValue('One, two')

  await button('Keep my draft').click()
  await expect.element(button('Save notes')).toBeEnabled()
  // The draft's base is 'Three' by now, so the core answers 412 and 'Four' survives.
  file = 'Four' // and nothing has told this window yet
  await button('Save notes').click()
  await expect.element(page.getByText('Saved notes changed while you were editing.')).toBeVisible()
  await expect.element(editor).toHaveValue('One, two')
  expect(file).toBe('Four')
})

test('a file of Windows keeps its line ends, and the cursor its place', async () => {
  file = 'One\r\nTwo\r\n'
  await recheck()
  await expect.element(editor).toHaveValue('One\nTwo\n')
  await editor.click()
  // Typing two characters and deleting them brings back the saved text, so the draft must vanish
  // although the field has no \r in it.
  await userEvent.keyboard('{Control>}{Home}{/Control}{End}!?{Backspace}{Backspace}')
  await expect.element(page.getByText('Saved notes stay with this project')).toBeVisible()
  // The mark lands after 'One' only if the cursor stayed there when the draft went away.
  await userEvent.keyboard('!{Enter}{Control>}s{/Control}')
  await expect.poll(() => file).toBe('One!\r\n\r\nTwo\r\n')
})
