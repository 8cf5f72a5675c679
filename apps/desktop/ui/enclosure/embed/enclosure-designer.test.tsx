/*
 * Runs the enclosure designer in a browser page, inside the mechanical workspace and on a project
 * from `drawnProject`. `openAssembly` only renders the workspace, while `open` goes on through the
 * tools menu until the designer can be seen. Controls are found by their accessible names, and
 * names that carry a state, such as "Preview — Locked", double as checks of how far the case has
 * come. Calls through `project.call` and `client` change the project from outside the designer, as
 * somebody else would.
 */
import type { CadFitAnswer } from '@orvenix/model/enclosure-fit'
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { MechanicalWorkspace } from '../../mechanical/workspace/mechanical-workspace.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { defaultEnclosureDesign } from '../geometry/default-design.ts'
import { EnclosureDesigner } from './enclosure-designer.tsx'

// The UI store and both storages outlive a test, so a draft or an open panel left there would
// change how the next one starts. `true` replaces the whole store state instead of merging into
// it. The page size is fixed because the designer folds its tools away by width.
beforeEach(async () => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  sessionStorage.clear()
  localStorage.clear()
  await page.viewport(1300, 800)
})

/**
 * Without `exact` a name matches as a part of others too: "Preview" would also find "Preview case"
 * and "Preview — Locked".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * A locator looks its element up anew at each use, so it can be made before anything is rendered
 * and still holds after a remount.
 */
const designer = page.getByTestId('enclosure-designer')

const openAssembly = ({ client, projectId }: Awaited<ReturnType<typeof drawnProject>>) =>
  render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <MechanicalWorkspace projectId={projectId} advanced="" cadRuntime={null} designer={EnclosureDesigner} />
      </main>
    </CoreProvider>,
  )

/**
 * Gives back the rendered screen so that a test can unmount it and open the same project again.
 */
async function open(project: Awaited<ReturnType<typeof drawnProject>>) {
  const screen = await openAssembly(project)
  await page.getByLabelText('More mechanical tools').click()
  await button('Generate enclosure').click()
  await expect.element(designer).toBeVisible()
  return screen
}

test('a case is made step by step up to its files, and each step can be taken back', async ({ core }) => {
  await open(await drawnProject(core))
  await expect.element(button('Preview')).toBeEnabled()
  expect(await seriousProblems()).toEqual([])
  await button('More options').click()
  await button('Back').click()
  await expect.element(button('Preview — Locked')).toBeDisabled()
  await button('Create case').click()

  await expect.element(button('Save design files')).toBeEnabled()
  await expect.element(button('Preview — Current')).toHaveAttribute('aria-current', 'step')
  expect(await seriousProblems()).toEqual([])
  // Undoing takes the preview away, and `correctedStep` then turns "Review" into "Start", which is
  // labelled "Case".
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(designer.getByText('Undid: Auto arrange boards')).toBeVisible()
  await expect.element(button('Case — Current')).toBeVisible() // there is no preview any more
  await userEvent.keyboard('{Control>}y{/Control}')
  const thickness = designer.getByText('Thickness & origin')
  // The thickness field lies two sections deep, so the outer one has to be opened before the inner
  // one can be clicked.
  await designer.getByText(/^Size & thickness/).click()
  await thickness.click()
  await expect.element(page.getByLabelText('Lid thickness')).toBeVisible()
  await button('Preview case').click()

  await expect.element(button('Save design files')).toBeEnabled()
  await button('Case — Complete').click()
  await expect.element(page.getByLabelText('Lid thickness')).toBeVisible() // where it was left
  await button('Preview — Ready').click()
  await button('Save design files').click()
  await expect.element(button('Download files')).toBeEnabled()
  await button('Done').click()
  await expect.element(page.getByLabelText('Preview actions').getByText('Applied')).toBeVisible()

  await page.getByRole('button', { name: /^Fit review/ }).click()
  await button('Show solution: Add your screw dimensions').click()
  await button('Set screw dimensions').click()
  await expect.element(page.getByText(/^PCB holes & screw posts/)).toBeVisible() // it lay in closed sections
  await button('Done').click()

  await page.getByLabelText('More mechanical tools').click()
  await button('Parts & arrangement').click()
  // An inactive designer is hidden, not unmounted, so its applied case is still there when it is
  // shown again and "Download" appears at once.
  await expect.element(designer).not.toBeVisible()
  await page.getByLabelText('More mechanical tools').click()
  await button('Generate enclosure').click()
  await expect.element(button('Download')).toBeVisible()
})

test('changes that were never saved wait for a decision when others have saved meanwhile', async ({ core }) => {
  const project = await drawnProject(core)
  const screen = await open(project)
  const clearance = page.getByLabelText('Clearance')
  // The decimal comma is part of the test: "1,5" has to come back as "1.5" once the draft is
  // restored.
  await clearance.fill('1,5')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Unsaved enclosure changes')).toBeVisible()
  await screen.unmount()
  const { json } = (await project.call('cad_fit', { action: 'status' })) as { json: CadFitAnswer<'status'> }
  const saved = defaultEnclosureDesign(json.board ?? null)
  // The clearance saved here is 2 and the draft has 1.5, so the value in the field at the end
  // tells which of them won.
  const design = { ...saved, space: { ...saved.space, clearance: 2 } }
  await project.call('cad_fit', { action: 'save', design, expectedDesignRevision: null })

  await open(project)
  await expect.element(page.getByRole('heading', { name: 'Resume your unsaved work?' })).toBeVisible()
  await expect.element(button('Done')).toBeDisabled()
  await button('Restore draft').click()
  await button('Done').click()
  await expect.element(clearance).toHaveValue('1.5')

  await button('Collapse enclosure controls').click()
  // The chooser accepts .stl, .step and .stp, but the upload hands the file over regardless, and
  // that has to end in a message.
  await page.getByLabelText('Enclosure file to import').upload(new File(['solid'], 'case.obj'))
  await expect.element(page.getByRole('alert')).toBeVisible()
  await button('Dismiss enclosure notice').click()
  await button('Expand enclosure controls').click()

  await button('More options').click()
  // The focused button goes with the undo. Keys are handled on the designer's section, so the
  // focus must move there or the redo that follows would not be heard.
  button('Save draft').element().focus()
  await userEvent.keyboard('{Control>}z{/Control}') // and so the button goes
  await expect.element(designer).toHaveFocus()
  await userEvent.keyboard('{Control>}y{/Control}')
  await expect.element(button('Save draft')).toBeVisible()
})

test('a board that can’t be read is named before anybody opens the designer, and shown once it is repaired', async ({
  core,
}) => {
  const project = await drawnProject(core)
  const { client, projectId } = project
  const board = await client.readFile(projectId, 'board.kicad_pcb')
  // The first 3000 characters break off within the board, which makes the file incomplete.
  await client.writeFile(projectId, 'board.kicad_pcb', board.slice(0, 3000))
  // The designer is not opened through the menu here, since the message has to come while it is
  // still inactive.
  await openAssembly(project)
  const reason = page.getByRole('alert')
  await expect.element(reason).toHaveTextContent("board.kicad_pcb can't be read: Incomplete KiCad file.")
  await client.writeFile(projectId, 'board.kicad_pcb', board)
  await expect.element(reason).not.toBeInTheDocument()
})
