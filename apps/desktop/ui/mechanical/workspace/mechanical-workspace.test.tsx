/*
 * Runs the mechanical workspace in a browser page on a project made by `drawnProject`. One test
 * follows an import through its units, a move, an undo and a second opening; one starts from a
 * layout that can't be read; one plugs in a small designer and checks what passes between it and
 * the workspace. Loading and saving are asynchronous, so the steps wait with `expect.element` or
 * `expect.poll` before they rely on a result.
 */
import { useEffect } from 'react'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import type { EnclosureController, EnclosureDesignerProps } from '../../enclosure/embed/designer.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { mechanicalItem } from '../assembly/assembly-items.ts'
import { MechanicalWorkspace } from './mechanical-workspace.tsx'

beforeEach(async () => {
  // The store and the session storage outlive a test, so both are put back. `true` replaces the
  // whole state instead of merging into what the last test left.
  useUiStore.setState(useUiStore.getInitialState(), true)
  sessionStorage.clear()
  // Some parts are hidden in a narrow container, so each test starts at the same size.
  await page.viewport(1010, 600)
})

type Project = Awaited<ReturnType<typeof drawnProject>>

const open = ({ client, projectId }: Project, designer?: (props: EnclosureDesignerProps) => null) =>
  render(
    <CoreProvider client={client}>
      <main className="zq-canvas-main h-screen">
        <MechanicalWorkspace projectId={projectId} advanced="The CAD engine" cadRuntime={null} designer={designer} />
      </main>
    </CoreProvider>,
  )

/**
 * A string has to match the whole name, so `Fit` doesn't also find `Fit review · 2`. A pattern is
 * for names that go on after the known part.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' })

/** A plate of 4 × 2 × 1, in whatever units. */
const PLATE = `v 0 0 0\nv 4 0 0\nv 4 2 0\nv 0 2 0\nv 0 0 1\nv 4 0 1\nv 4 2 1\nv 0 2 1
f 1 4 3 2\nf 5 6 7 8\nf 1 2 6 5\nf 2 3 7 6\nf 3 4 8 7\nf 4 1 5 8\n`

async function choose(name: string, content: string) {
  await expect.element(button('Fit')).toBeVisible()
  const chooser = document.querySelector<HTMLInputElement>('input[type="file"]')!
  // The chooser is disabled until the assembly is loaded and editable, so the upload has to wait
  // for that.
  await expect.poll(() => chooser.disabled).toBe(false)
  await userEvent.upload(chooser, new File([content], name))
}

test('a model is imported, gets its size, moves, and is there again with its project', async ({ core }) => {
  const project = await drawnProject(core)
  const screen = await open(project)
  await choose('plate.obj', PLATE)
  await page.getByLabelText('Imported model units').selectOptions('cm')
  await button('Confirm scale').click()
  await expect.element(button('Scale confirmed')).toBeDisabled()

  await page.getByLabelText('More model actions').click()
  await button('Position, rotation & scale').click()
  // The plate's 4 × 2 × 1 units, taken as centimetres, are multiplied by 10.
  await expect.element(page.getByText('40.0 × 20.0 × 10.0 mm · world bounds')).toBeVisible()
  const x = page.getByLabelText('Position X')
  // A decimal comma is accepted: `12,5` comes back as 12.5 at the end. Escape drops the text and
  // Enter applies it, so both are tried with the same input.
  await x.fill('12,5')
  await userEvent.keyboard('{Escape}')
  await expect.element(x).toHaveValue('0') // the model stays selected
  await x.fill('12,5')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Saved in project')).toBeVisible()
  expect(await seriousProblems()).toEqual([])

  await expect.element(page.getByTestId('mechanical-workspace')).toHaveFocus() // the keys have left the field
  await userEvent.keyboard('{Escape}')
  expect(await seriousProblems()).toEqual([])
  await button('Hide plate.obj').click()
  // Clicking the hide button left the focus inside the workspace, so its key handler gets this.
  // The undo takes back the hiding and not the earlier move, as the position read at the end
  // shows.
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(button('Hide plate.obj')).toBeVisible()
  // The first workspace is gone before the second opens, so the position found there can't come
  // from component state.
  await screen.unmount()

  await open(project)
  await page.getByLabelText('More mechanical tools').click()
  await button('Parts & arrangement').click()
  await button(/^plate\.obj/).click()
  await page.getByLabelText('More model actions').click()
  await button('Position, rotation & scale').click()
  // `x` is a locator and is looked up anew at each use, so it finds the field of the second
  // workspace.
  await expect.element(x).toHaveValue('12.5')
})

test('an assembly that can’t be read is left as it is, and can be opened once it is repaired', async ({ core }) => {
  const project = await drawnProject(core)
  const { client, projectId, read } = project
  await client.writeFile(projectId, 'cad/assembly-layout.json', '{"version":2,"items":[]}')
  await open(project)
  await expect.element(page.getByText('Not loaded')).toBeVisible()
  await expect.element(page.getByRole('alert')).toHaveTextContent(/Check version: /)
  await expect.element(button(/^Import 3D model/)).toBeDisabled()
  // The unreadable file must keep its exact text: no empty layout may be saved over it.
  expect(await read('cad/assembly-layout.json')).toBe('{"version":2,"items":[]}')

  // `Try again` has to remain on offer after the error is dismissed, as it is what loads the
  // repaired file.
  await button('Dismiss error').click()
  await client.writeFile(projectId, 'cad/assembly-layout.json', '{"version":1,"items":[]}')
  await button('Try again').click()
  await expect.element(page.getByText('Saved in project')).toBeVisible()
})

test('an enclosure designer lends its boards and answers for the case', async ({ core }) => {
  // Records the calls that the workspace makes to the designer; none of these functions does
  // anything.
  const controller = {
    openAssembly: vi.fn<() => void>(),
    openConnections: vi.fn<() => void>(),
    openGenerator: vi.fn<() => void>(),
    showBoards: vi.fn<() => boolean>(),
    openReview: vi.fn<() => void>(),
    openExport: vi.fn<() => void>(),
    transformBoard: vi.fn<EnclosureController['transformBoard']>(),
    undo: vi.fn<EnclosureController['undo']>(),
    saveDraft: vi.fn<() => void>(),
    useImportedCase: vi.fn<EnclosureController['useImportedCase']>(async () => {}),
  }
  const board = {
    ...mechanicalItem('@fit-board.kicad_pcb', 'board', 'Timer'),
    position: [1, 2, 3] as [number, number, number],
  }
  const volume = { x: 0, y: 0, z: 0, width: 40, depth: 20, height: 2 }
  function Designer({ controllerRef, ...props }: EnclosureDesignerProps) {
    const { onStatusChange, onAssemblyModelsChange, onReviewCountChange } = props
    // The reports go out in an effect, since calling the parent during render would update it
    // while rendering. The controller is set first, so it is there by the time the board is listed
    // and can be moved.
    useEffect(() => {
      controllerRef.current = controller
      onStatusChange('Preview · not applied')
      onAssemblyModelsChange([{ item: board, volume, transformable: true }])
      onReviewCountChange(2)
    }, [controllerRef, onStatusChange, onAssemblyModelsChange, onReviewCountChange])
    return null
  }
  const project = await drawnProject(core)
  await open(project, Designer)
  await expect.element(page.getByText('Preview · not applied')).toBeVisible()
  await page.getByLabelText('More mechanical tools').click()
  await button('Parts & arrangement').click()
  await button(/^Timer/).click()
  const x = page.getByLabelText('Position X')
  await x.fill('5')
  await userEvent.keyboard('{Enter}')
  // Only X was typed. Y and Z come from the board's position `[1, 2, 3]`, and the move goes to the
  // designer, which owns this board.
  expect(controller.transformBoard).toHaveBeenCalledWith(board.id, [5, 2, 3], [0, 0, 0])
  await expect.element(page.getByLabelText('Rotation X')).toBeDisabled()
  expect(await seriousProblems()).toEqual([])

  // The 2 is the count the designer reported. It answers for the review because it lends a board
  // and the assembly has no case of its own.
  await button('Fit review · 2').click()
  expect(controller.openReview).toHaveBeenCalledOnce()
  await page.getByRole('tab', { name: 'Connections' }).click()
  expect(controller.openConnections).toHaveBeenCalledOnce()
  // With the designer on show, neither the view tools nor the foot's tools are rendered.
  await expect.element(button('Fit')).not.toBeInTheDocument()
})
