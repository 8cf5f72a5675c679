/*
 * Runs the workspace without React against a running core, with partial fakes in place of the
 * enclosure designer's controller. Each test saves an assembly in a new project, then acts as user
 * or designer and reads the view store. Much of it turns on whether the user has gone anywhere
 * yet, since only before that may a loaded assembly or a saved case choose the panel.
 */
import { expect, vi } from 'vitest'
import { test } from '../../../../../tests/running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import type { EnclosureController } from '../../enclosure/embed/designer.ts'
import { MECHANICAL_LAYOUT_PATH, type MechanicalItem, mechanicalItem } from '../assembly/assembly-items.ts'
import { currentModel, projectSaveState, reviewCount } from './mechanical-view.ts'
import { createWorkspace } from './workspace.ts'

const BASE = mechanicalItem('exports/enclosure.stl', 'base', 'Enclosure base')
const FOOT = mechanicalItem('cad/imports/1-foot.stl', 'import', 'Foot')
const VOLUME = { x: 0, y: 0, z: 0, width: 40, depth: 20, height: 2 }

/** The workspace of a project whose saved assembly has these models. */
async function begun({ url, token }: { url: string; token: string }, items: MechanicalItem[], hasDesigner = false) {
  const core = new CoreClient({ baseUrl: url, token })
  const { id } = await core.createProject('Lamp')
  // Written before any session opens, because `session.open()` is what loads the saved items into
  // the view.
  await core.writeFile(id, MECHANICAL_LAYOUT_PATH, JSON.stringify({ version: 1, items }))
  return createWorkspace({ core, projectId: id, withCase: false, hasDesigner })
}

test('an assembly with a case begins with its parts, unless the user is elsewhere by then', async ({ core }) => {
  const closed = await begun(core, [BASE, FOOT])
  await closed.session.open()
  expect(closed.view.getState()).toMatchObject({ panel: 'assembly', selected: null })

  const open = await begun(core, [FOOT])
  await open.session.open()
  expect(open.view.getState().panel).toBe('add')

  const left = await begun(core, [BASE, FOOT])
  // This counts as going somewhere, so the load that follows keeps panel "add" although the
  // assembly has a case.
  left.openReview()
  await left.session.open()
  expect(left.view.getState()).toMatchObject({ panel: 'add', report: 'review' })
  left.selectModel(FOOT.id)
  expect(left.view.getState().report).toBeNull()
  expect(currentModel(left.view.getState())?.name).toBe('Foot')
})

test('the enclosure designer answers for the case once it has boards of its own', async ({ core }) => {
  const { designerProps, openExport, openReview, session, view } = await begun(core, [FOOT], true)
  await session.open()
  // Only `openReview` is faked: an export handed to the designer would fail here, which shows that
  // it stays in the assembly while no boards are lent.
  const controller = { openReview: vi.fn<() => void>() }
  designerProps.controllerRef.current = controller as Partial<EnclosureController> as EnclosureController
  openExport()
  expect(view.getState()).toMatchObject({ panel: 'add', report: 'export' })
  expect(projectSaveState(view.getState())).toBe('Saved in project')

  const board = mechanicalItem('@fit-board.kicad_pcb', 'board', 'Timer')
  designerProps.onStatusChange('Preview · not applied')
  designerProps.onReviewCountChange(2)
  // From this report on the designer answers, so the save state and the review count come from it.
  designerProps.onAssemblyModelsChange([{ item: board, volume: VOLUME }])
  expect(projectSaveState(view.getState())).toBe('Preview · not applied')
  expect(reviewCount(view.getState())).toBe(2)
  expect(view.getState().listed.map(({ name }) => name)).toEqual(['Foot', 'Timer'])
  openReview()
  expect(controller.openReview).toHaveBeenCalledOnce()
  expect(view.getState().panel).toBe('design')
})

test('the boards of a product are shown at once, by their names, or else chosen in the designer', async ({ core }) => {
  const { designerProps, nameBoards, showBoards, view } = await begun(core, [], true)
  const id = '@fit-boards/sensor/board.kicad_pcb'
  // Lends the board from inside `showBoards`, before that returns true, so the workspace has no
  // reason to open the designer and the panel stays "add".
  const lend = () =>
    designerProps.onAssemblyModelsChange([{ item: mechanicalItem(id, 'board', 'boards/sensor/board'), volume: VOLUME }])
  const controller = { showBoards: () => (lend(), true), openGenerator: vi.fn<() => void>() }
  designerProps.controllerRef.current = controller as Partial<EnclosureController> as EnclosureController
  showBoards()
  expect(view.getState().panel).toBe('add')
  // Names are applied when the list is built, so naming a board that was lent earlier lists it
  // anew.
  nameBoards(new Map([[id, 'Sensor']]))
  expect(view.getState().listed.map(({ name }) => name)).toEqual(['Sensor'])

  // False means that the boards can't be shown at once; the workspace then goes to the designer
  // and calls `openGenerator`.
  controller.showBoards = () => false
  showBoards()
  expect(view.getState().panel).toBe('design')
})

test('a case that was designed and saved is there again at once, unless the user is elsewhere by then', async ({
  core,
}) => {
  const saved = { panel: 'generator', preview: 'unapplied', busy: false, saved: true } as const
  const here = await begun(core, [FOOT], true)
  await here.session.open()
  // The tab is "assembly" already, so this report isn't taken as a move of the user. Otherwise the
  // saved case below wouldn't open.
  here.designerProps.onConnectionsChange(false)
  // Without a preview there is no case to return to, even with `saved` set.
  here.designerProps.onViewChange({ ...saved, preview: 'none' })
  expect(here.view.getState().panel).toBe('add')
  here.designerProps.onViewChange(saved)
  expect(here.view.getState().panel).toBe('design')

  const elsewhere = await begun(core, [FOOT], true)
  await elsewhere.session.open()
  // Selecting a part is a move of the user, so the same report now leaves the panel alone.
  elsewhere.selectModel(FOOT.id)
  elsewhere.designerProps.onViewChange(saved)
  expect(elsewhere.view.getState().panel).toBe('add')
})
