/*
 * Runs the designer against a running core and checks which models the scene is given. shownDesign
 * opens a project and follows its design, moves go in through the handlers that the scene itself
 * calls, and results are read from the store of shown models or from the designer's state. roomOf
 * loads and poses a model as the scene does, so that places can be compared as boxes. Work can go
 * on after a call has returned, hence the waits until the designer isn't busy.
 */
import { base64ToBytes } from '@orvenix/common/base64'
import { Box3, Group } from 'three'
import { beforeEach, expect, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { boardProject } from '../../../../../tests/board-project.ts'
import { PLACEMENT_BOARD } from '../../../../../tests/placement-board.ts'
import { test } from '../../../../../tests/running-core.ts'
import type { CoreClient } from '../../../data/connection/client.ts'
import { mechanicalItem } from '../../mechanical/assembly/assembly-items.ts'
import { poseModel } from '../../mechanical/scene/model-pose.ts'
import type { MechanicalModelSource } from '../../mechanical/scene/model-source.ts'
import { SceneModels } from '../../mechanical/scene/scene-models.ts'
import { build, makePreview } from '../design/case-actions.ts'
import { createEnclosureDesigner } from '../design/designer.ts'
import { ProjectFiles } from '../design/project-files.ts'
import { chooseCase, scaleCase, takeImportedCase } from '../design/existing-case.ts'
import { flipStl } from './case-frame.ts'
import { selectModel, transformModel } from './scene-handlers.ts'
import { followDesign, lendModels, type ShownModels } from './shown-models.ts'

beforeEach(() => {
  // Nothing is ever found in this storage, so no test starts from what another has left there.
  const storage = { getItem: () => null, setItem: () => {}, removeItem: () => {} }
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('sessionStorage', storage)
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('navigator', { locks: {} })
  // Vitest calls a function that beforeEach returns after the test, so the globals are put back
  // each time.
  return () => vi.unstubAllGlobals()
})

/**
 * Opens a designer and keeps its models in a store, as the hook does but without a canvas. Whoever
 * calls it has to call close, which ends both the designer and the following of its design.
 */
async function shownDesign(core: CoreClient, projectId: string) {
  const designer = createEnclosureDesigner({ core, projectId })
  const shown = createStore<ShownModels>(() => ({ models: [], isWhole: false }))
  const stops = [designer.open(), followDesign(designer, shown)]
  const state = designer.view.getState
  // The first fit check has to be over as well, or its result could arrive in the middle of a
  // test. The text must match the designer's own, to the letter.
  await vi.waitUntil(() => !state().busy && state().fitState !== 'Checking fit…')
  return {
    designer,
    shown,
    state,
    // In spite of the assertion this is undefined as long as the model isn't shown, which is what
    // the waits for a model rely on.
    model: (id: string) => shown.getState().models.find(({ item }) => item.id === id)!,
    close: () => stops.forEach((stop) => stop()),
  }
}

/** The box around a model where the scene puts it. */
async function roomOf(source: MechanicalModelSource): Promise<number[]> {
  const models = new SceneModels(new Group())
  // A model that can't be loaded is reported in errors rather than thrown, so this fails here and
  // not at the lookup below.
  expect(await models.replace([source])).toMatchObject({ errors: [] })
  const { object } = models.get(source.item.id)!
  poseModel(object, source, { caseVisible: true, explode: 0, translucent: false })
  // The second argument measures the vertices themselves. Without it, the box of a turned model
  // could come out too large.
  const { min, max } = new Box3().setFromObject(object, true)
  // Rounds to hundredths, which hides float noise. Adding 0 turns -0 into 0, as toEqual tells the
  // two apart.
  return [...min, ...max].map((length) => Math.round(length * 100) / 100 + 0)
}

const BOARD = '@fit-board.kicad_pcb'

test('a board that was moved and turned in the scene stays there, and what is lent of it follows', async ({ core }) => {
  const { client, id } = await boardProject(core, { 'board.kicad_pcb': PLACEMENT_BOARD })
  const { designer, shown, state, model, close } = await shownDesign(client, id)
  const lend = vi.fn<(models: MechanicalModelSource[]) => void>()
  const stop = lendModels(designer, shown, lend)
  // Its file has it at 100 to 140 and 100 to 130, where y points down.
  expect((await roomOf(model(BOARD))).toSpliced(2, 1).toSpliced(4, 1)).toEqual([100, -130, 140, -100])

  // An edit that changes no model must keep the very same array, or a drag that is under way would
  // be interrupted.
  const before = shown.getState().models
  designer.edit({ ...state().design!, openingClearance: 0.5 })
  expect(shown.getState().models).toBe(before)

  selectModel(designer, BOARD)
  // Only the turn about Z reaches a board: the tilts of 3 and 4 are dropped, as the next line
  // expects.
  transformModel(designer, BOARD, [10, 20, 7], [3, 4, 90])
  expect(model(BOARD).item).toMatchObject({ position: [10, 20, 7], rotation: [0, 0, 90] })
  // The place is the middle of the outline. Turned by 90°, the board of 40 by 30 is 30 wide and 40
  // deep, so it begins at 10 - 15 = -5 and 20 - 20 = 0.
  expect((await roomOf(model(BOARD))).slice(0, 3)).toEqual([-5, 0, 7])
  const [[lent]] = lend.mock.lastCall!
  expect(lent).toMatchObject({ item: { name: 'board', position: [10, 20, 7] }, transformable: true })

  const [board] = state().design!.boards
  designer.edit({ ...state().design!, boards: [{ ...board!, locked: true }] })
  // The move is refused with a notice, yet the models are lent anew, since the lock has changed
  // whether the board can be moved.
  transformModel(designer, BOARD, [0, 0, 0], [0, 0, 0])
  expect(state().notice).toBe('Unlock this board before changing its position.')
  expect(lend.mock.lastCall![0][0]).toMatchObject({ item: { position: [10, 20, 7] }, transformable: false })
  stop()
  close()
})

test('a case that was built lies around its boards again when it is imported, and turns with its file', async ({
  core,
}) => {
  const { client, id } = await boardProject(core, { 'board.kicad_pcb': PLACEMENT_BOARD })
  const { designer, state, model, close } = await shownDesign(client, id)
  await designer.run('Preparing preview…', () => makePreview(designer, 'keep', true))
  const previewed = await roomOf(model('@case-base.stl'))
  await designer.run('Applying enclosure…', () => build(designer))

  const file = await client.readFileBlob(id, 'exports/enclosure.stl')
  await takeImportedCase(designer, mechanicalItem('mine.stl'), file)
  const { path } = state().design!.source!
  await vi.waitUntil(() => model(path))
  expect(await roomOf(model(path))).toEqual(previewed)

  // Moving a case changes its item but not its data. The same buffer has to stay, because models
  // are compared by it.
  const shape = model(path).data
  transformModel(designer, path, [5, 6, 7], [30, 40, 50])
  expect(model(path).data).toBe(shape)
  await vi.waitUntil(() => !state().busy) // it is put around the board again
  const { meshes } = await designer.call('preview', { design: state().design! })
  // The core works out the case from the design alone. Flipped into the scene's frame, its mesh
  // must fill the same box as the file that the scene has posed.
  const data = flipStl(base64ToBytes(meshes!.base!))
  const checked = { item: mechanicalItem('checked.stl'), data, origin: [0, 0, 0] as Triple }
  expect(await roomOf(model(path))).toEqual(await roomOf(checked))
  close()
})

test('a case in inches that lies on its side comes around the board, and its room goes where it goes', async ({
  core,
}) => {
  const { client, id } = await boardProject(core, { 'board.kicad_pcb': PLACEMENT_BOARD })
  const { designer, state, model, close } = await shownDesign(client, id)
  await designer.run('Preparing preview…', () => makePreview(designer, 'keep', true))
  const inside = state().design!.space
  await designer.run('Applying enclosure…', () => build(designer))
  const path = 'cad/imports/mine.stl'
  const file = await (await client.readFileBlob(id, 'exports/enclosure.stl')).arrayBuffer()
  await client.writeFile(id, path, new Blob([onItsSide(file)]))
  const rest = () => vi.waitUntil(() => !state().busy)

  // Starts over with no case chosen, and without mounts and openings, so that only the imported
  // file decides what follows.
  designer.edit({ ...state().design!, mode: 'imported', source: null, mounts: [], openings: [] })
  chooseCase(designer, path)
  await rest()
  // The file was divided by 25.4, so this scale brings it back to millimetres. The turn by 90°
  // below then undoes its -90° about X.
  scaleCase(designer, 25.4)
  await rest()
  await vi.waitUntil(() => model(path))
  transformModel(designer, path, model(path).item.position, [90, 0, 0])
  await rest()
  const { width, depth, height } = inside
  expect(state().design!.space).toMatchObject({ width, depth, height })
  const errors = async () => {
    const { report } = await designer.call('check', { design: state().design! })
    return report!.issues.filter(({ severity }) => severity === 'error').map(({ code }) => code)
  }
  expect(await errors()).toEqual([])

  // It is held in the middle of its room, wherever its file begins.
  const { x, y, floor } = state().design!.space
  // Y points the other way in the scene, so the middle of the room is at -(y + depth / 2) there.
  const [held, middle] = [model(path).item.position, [x + width / 2, -y - depth / 2, floor + height / 2]]
  for (const [axis, place] of held.entries()) expect(Math.abs(place - middle[axis]!)).toBeLessThan(3)
  const [atX, atY, atZ] = model(path).item.position
  transformModel(designer, path, [atX + 10, atY, atZ], model(path).item.rotation)
  // The room has to move along with its case. The board stays where it was and so ends up outside
  // of it, which the check must report.
  expect(state().design!.space.x).toBeCloseTo(x + 10)
  expect(await errors()).toContain('outside-space')
  close()
})

// Vitest's test.for hands over each row as one argument and the fixtures as the next, which is how
// core gets in beside the row.
test.for([
  ['isn’t called missing any more', ''],
  ['what else was said of it stays', 'Could not save cad/imports/mine.stl.'],
])('a case whose file was missing is shown once that is back, and %s', async ([, meanwhile], { core }) => {
  const { client, id } = await boardProject(core, { 'board.kicad_pcb': PLACEMENT_BOARD })
  const { designer, state, model, close } = await shownDesign(client, id)
  const files = new ProjectFiles(designer)
  const path = 'cad/imports/mine.stl'
  const source = { path, scale: 1, position: [0, 0, 0] as Triple, rotation: [0, 0, 0] as Triple }
  designer.edit({ ...state().design!, mode: 'imported', source })
  // Both errors must be there first, or the end of the test would prove nothing about their going
  // away.
  await vi.waitUntil(() => state().error && state().fitError)
  await files.follow(await client.getProject(id), 1)
  if (meanwhile) designer.set({ error: meanwhile })

  // The corners of a small tetrahedron, with three edges of 9 along the axes. Its four faces list
  // them counterclockwise as seen from outside.
  const [base, x, y, z] = ['0 0 0', '9 0 0', '0 9 0', '0 0 9']
  const faces = [[base, y, x], [base, x, z], [x, y, z], [base, z, y]] // prettier-ignore
  const facets = faces.map((corners) =>
    ['facet', ...corners.map((corner) => `vertex ${corner}`), 'endfacet'].join('\n'),
  )
  await client.writeFile(id, path, `solid mine\n${facets.join('\n')}\nendsolid mine`)
  // The project is fetched again after the write, so that this call, unlike the first, is told of
  // a project that has the file.
  await files.follow(await client.getProject(id), 2)
  await vi.waitUntil(() => model(path))
  expect(state()).toMatchObject({ error: meanwhile, fitError: '' })
  close()
})

/** An STL file in inches, turned by -90° about X. */
function onItsSide(file: ArrayBuffer): ArrayBuffer {
  const view = new DataView(file)
  // A binary STL has 84 bytes before its first facet, and 50 for each: 12 for the normal, three
  // corners of 12 and 2 more.
  for (let at = 84; at < file.byteLength; at += 50) {
    for (let corner = at + 12; corner < at + 48; corner += 12) {
      const [x, y, z] = [0, 4, 8].map((offset) => view.getFloat32(corner + offset, true) / 25.4) as Triple
      // Writes into the buffer that was passed in. A corner at (25.4, 50.8, 76.2) becomes (1, 3,
      // -2).
      for (const [index, value] of [x, z, -y].entries()) view.setFloat32(corner + index * 4, value, true)
    }
  }
  return file
}

type Triple = [number, number, number]
