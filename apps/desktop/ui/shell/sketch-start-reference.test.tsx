/*
 * Tries the saved sketch reference in a browser page, with one drawing that can be edited and one
 * photo. The faked core answers for the project and its pictures, and what the tools do is read
 * from the UI store. Rendering `reference` again with another argument acts as a parent that
 * passes on a new attachment.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../tests/page-screens.tsx'
import { SketchStartReference } from './sketch-start-reference.tsx'
import { useUiStore } from '../state/ui-store.ts'

const drawing = 'sketches/plan.excalidraw.png'
/**
 * The capital extension also tests that the type is found regardless of case: `image/jpeg` is
 * expected below.
 */
const photo = 'sketches/case.JPG'

const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>'
/**
 * Whatever isn't the project itself gets the picture, so any image request succeeds.
 */
const { options } = coreThat((request) =>
  request === 'GET /projects/amp'
    ? { id: 'amp', name: 'Amp', manifest: {} }
    : new Response(picture, { headers: { 'content-type': 'image/svg+xml' } }),
)

const reference = (attached?: string) => (
  <SketchStartReference
    projectId="amp"
    paths={[drawing, photo]}
    preferred={drawing}
    checking={false}
    failed={false}
    conversation={false}
    assistantOpen={false}
    attached={attached}
  />
)

const sketch = page.getByRole('button', { name: 'Select saved sketch' })
const tool = (name: string) => page.getByRole('button', { name })
const picker = page.getByRole('combobox')

fillScreens()
beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('amp')
})

test('a sketch goes along with the message, once', async () => {
  await render(reference(), options)
  await picker.selectOptions('case.JPG')
  await sketch.click()
  await tool('Use in message').click()
  // The second click adds no second attachment but asks for the focus again, hence one entry and a
  // count of 2.
  await tool('Use in message').click()
  expect(useUiStore.getState()).toMatchObject({
    attachments: { '__new__:amp': [{ path: photo, mime: 'image/jpeg', label: 'case.JPG' }] },
    composerFocusNonce: 2,
  })
  await tool('Sketch tools').click() // a photo has no drawing to go on with
  expect(useUiStore.getState()).toMatchObject({ sketchOpen: true, sketchSourcePath: null })

  // The reference still belongs to `amp`, so its tools must do nothing while another project is
  // active.
  useUiStore.setState({ activeProjectId: 'radio' })
  await tool('View file').click()
  expect(useUiStore.getState().fileToReveal).toBeNull()
})

test('the tools belong to the chosen sketch, and Escape puts them away', async () => {
  await render(reference(), options)
  await sketch.click()
  await tool('Open drawing copy').click()
  expect(useUiStore.getState().sketchSourcePath).toBe(drawing)
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('toolbar')).not.toBeInTheDocument()
  // The focus comes back an animation frame later, so this has to wait.
  await expect.element(sketch).toHaveFocus()
  await sketch.click()
  await picker.selectOptions('case.JPG')
  await expect.element(page.getByRole('toolbar')).not.toBeInTheDocument()
})

test('a newly attached sketch takes over once', async () => {
  const { rerender } = await render(reference(), options)
  await rerender(reference(photo))
  await expect.element(picker).toHaveValue(photo)
  await picker.selectOptions('plan.excalidraw.png')
  // The same attachment again is no news, so the user's own choice stays.
  await rerender(reference(photo))
  await expect.element(picker).toHaveValue(drawing)
})
