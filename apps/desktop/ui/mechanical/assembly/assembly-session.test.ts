/*
 * Runs assembly sessions against a running core, with real projects and files. A test makes a
 * project, opens a session on it, edits through the session, and then compares the session's view
 * state with the layout file read back from the core. Saving goes on after an edit has returned,
 * so `isSaved` has to be awaited before the file is read. Where something must fail, wait or
 * answer differently, a spy on the client's `writeFile` or `callTool` takes the place of the
 * core's answer. Changes made from outside reach a session through `follow`, which is given the
 * project's list of files.
 */
import { readFile } from 'node:fs/promises'
import { Box3, type Object3D, Raycaster, Vector3 } from 'three'
import { expect, vi } from 'vitest'
import { test as base } from '../../../../../tests/running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { loadPcbDisplay } from '../models/pcb-model-cache.ts'
import { decodeModel } from '../scene/decode-model.ts'
import type { MechanicalModelSource } from '../scene/model-source.ts'
import {
  BOARD_ENVELOPE,
  MAX_ITEMS,
  MECHANICAL_LAYOUT_PATH,
  type MechanicalItem,
  mechanicalItem,
} from './assembly-items.ts'
import { type AssemblyScene, type AssemblySession, createAssemblySession } from './assembly-session.ts'
import { boardHeight } from './case-status.ts'
import { type AssemblyDesigner, assemblyItems } from './designer-boards.ts'
import { importModel, type ImportTarget, retryStepPreview } from './import-model.ts'

interface Fixtures {
  client: CoreClient
  /** Makes a project with these files. */
  project: (files?: Record<string, string>) => Promise<string>
}

const test = base.extend<Fixtures>({
  client: async ({ core }, provide) => provide(new CoreClient({ baseUrl: core.url, token: core.token })),
  project: async ({ client }, provide) =>
    provide(async (files = {}) => {
      const { id } = await client.createProject('Weather station')
      for (const [path, content] of Object.entries(files)) await client.writeFile(id, path, content)
      return id
    }),
})

/**
 * The path is relative to the working directory, so the tests have to be started at the root of
 * the repository.
 */
const lamp = await readFile('apps/core/src/board/fixtures/lamp.kicad_pcb', 'utf8')
const BRACKET = mechanicalItem('cad/imports/bracket.stl')
/**
 * One facet is enough for a model that can be decoded. Its third corner lies 1 higher, so its box
 * is 9 × 9 × 1 and not flat.
 */
const TRIANGLE = `solid one
facet normal 0 0 1
outer loop
vertex 0 0 0
vertex 9 0 0
vertex 0 9 1
endloop
endfacet
endsolid one`

/**
 * Takes any objects, not just items, so that tests can also write what the schema refuses or
 * drops.
 */
const layout = (...items: object[]) => JSON.stringify({ version: 1, items })

async function opened(core: CoreClient, projectId: string, withCase = false): Promise<AssemblySession> {
  const session = createAssemblySession({ core, projectId, withCase })
  await session.open()
  return session
}

/**
 * The state changes some time after the edit, so it is asked again until it fits or the poll's
 * time is over.
 */
const isSaved = ({ view }: AssemblySession) => expect.poll(() => view.getState().saveState).toBe('Saved in project')

async function savedItems(client: CoreClient, id: string): Promise<MechanicalItem[]> {
  // Parsed without the schema, which would drop unknown fields: a test sees what really stands in
  // the file.
  return (JSON.parse(await client.readFile(id, MECHANICAL_LAYOUT_PATH)) as { items: MechanicalItem[] }).items
}

const filesOf = async (client: CoreClient, id: string) => (await client.getProject(id)).files.map(({ path }) => path)

/** Decodes models as the real scene does, without drawing them. */
const scene = {
  setModels: async () => {},
  fit: () => {},
  // No model has a known extent here. A test that aligns models gives bounds of its own.
  bounds: () => null,
  // Rejects when the content can't be decoded, which is how an import learns that a file is
  // broken.
  validate: async (source: MechanicalModelSource) => {
    await decodeModel(source)
  },
  exportModelStl: () => new Blob(),
} satisfies AssemblyScene

test('a new assembly begins with the board in its case, and is saved once it is edited', async ({
  client,
  project,
}) => {
  const id = await project({ 'board.kicad_pcb': lamp })
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  const session = await opened(client, id, true)
  const { items, status, error } = session.view.getState()
  expect(error).toBeNull()
  expect(items).toEqual([
    { ...mechanicalItem(BOARD_ENVELOPE, 'board', 'PCB model'), position: [0, 0, boardHeight(status)] },
    mechanicalItem('exports/enclosure.stl', 'base', 'Enclosure base'),
    mechanicalItem('exports/enclosure-lid.stl', 'lid', 'Enclosure lid'),
  ])
  // Opening alone writes nothing: the project has no layout file until the first edit.
  expect(await filesOf(client, id)).not.toContain(MECHANICAL_LAYOUT_PATH)

  session.patch(BOARD_ENVELOPE, { visible: false })
  await isSaved(session)
  // The first edit saves the whole arrangement, including the two models that it didn't touch.
  expect(await savedItems(client, id)).toEqual([{ ...items[0], visible: false }, items[1], items[2]])
  expect(await opened(client, id).then(({ view }) => view.getState().items)).toHaveLength(3)
})

test('a case without a design is shown with its own board, though the enclosure designer lends one', async ({
  client,
  project,
}) => {
  const id = await project({ 'board.kicad_pcb': lamp })
  // Just the part of a designer that `assemblyItems` needs here, hence the casts below.
  const lent = [{ item: mechanicalItem('@fit-board.kicad_pcb', 'board', 'Lent') }]
  const names = ({ view }: AssemblySession) =>
    assemblyItems(
      view.getState().items,
      { models: lent } as Partial<AssemblyDesigner> as AssemblyDesigner,
      new Set(),
    ).map(({ name }) => name)
  const session = await opened(client, id)
  expect(names(session)).toEqual(['Lent'])
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  // The session learns of the new case from this list of files; until then it goes on showing what
  // it had.
  await session.follow((await client.getProject(id)).files)
  expect(names(session)).toEqual(['PCB model', 'Enclosure base', 'Enclosure lid'])
})

/** 60 × 40 mm with a connector at its left edge, near the upper one. */
const boardAt = (x: number, y: number) => `(kicad_pcb (version 20241229) (general (thickness 1.6))
  (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user) (35 "F.Fab" user))
  (gr_rect (start ${x} ${y}) (end ${x + 60} ${y + 40}) (stroke (width 0.1) (type solid)) (fill no) (layer "Edge.Cuts"))
  (footprint "Connector_USB:USB_C_Receptacle_Horizontal" (layer "F.Cu") (at ${x + 2} ${y + 10} 270)
    (property "Reference" "J1" (at 0 0) (layer "F.SilkS"))
    (fp_rect (start -4.5 -3.5) (end 4.5 3.5) (stroke (width 0.1) (type solid)) (fill no) (layer "F.Fab"))
    (pad "1" smd rect (at -1 -4) (size 0.5 1) (layers "F.Cu")) (pad "2" smd rect (at 1 -4) (size 0.5 1) (layers "F.Cu"))))`

test('a board sits in its case with its connector at the opening, also when it has moved in its file', async ({
  client,
  project,
}) => {
  const id = await project({ 'board.kicad_pcb': boardAt(100, 50) })
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  // The board moves by 70 and 30 mm in its file, while the case is still the one made for the old
  // place. Both must be laid out from the board's own outline to fit.
  await client.writeFile(id, 'board.kicad_pcb', boardAt(30, 20))
  const session = await opened(client, id, true)
  const { items, status, hiddenBoards } = session.view.getState()
  const boardModel = await loadPcbDisplay(client, id, {
    path: 'board.kicad_pcb',
    pcbRevision: status.board!.pcbRevision,
  })
  // Once with the envelope, which is made from the outline and the boxes of the parts, and once
  // with the board's real model: both have to lie the same way.
  for (const model of [undefined, boardModel]) {
    const shown = { items, status, hiddenBoards, designer: null, boardModel: model }
    // No scene is needed: the sources are read from the view state and decoded here.
    await session.showModels(null, shown, new AbortController().signal)
    const [board, base] = await Promise.all(session.view.getState().sources.map((source) => decodeModel(source)))
    const size = new Box3().setFromObject(base!)
    // Looks from 10 mm left of the case along X, at a height of 8, and tells what it meets first:
    // the connector in its opening, or the wall.
    const across = (y: number) => {
      const ray = new Raycaster(new Vector3(size.min.x - 10, y, 8), new Vector3(1, 0, 0))
      // Hits are sorted by distance, so the first is the nearest. A model that isn't hit counts as
      // infinitely far, and the other one wins.
      const reached = (model: Object3D) => ray.intersectObject(model)[0]?.point.x ?? Infinity
      board!.position.z = 5
      // A ray is tested against world matrices, which three.js doesn't renew when a position is
      // set. Without this the board would be hit at its old height.
      board!.updateMatrixWorld(true)
      base!.updateMatrixWorld(true)
      return reached(board!) < reached(base!) ? 'connector' : 'wall'
    }
    // The connector is 10 mm below the upper edge of a board 40 mm high, so 10 mm above its
    // middle: KiCad's Y points down, the model's up. At -10 there is just wall.
    expect([10, -10].map(across)).toEqual(['connector', 'wall'])
  }
})

test('a new case appears by itself as long as nothing has been arranged, and else is added around the board', async ({
  client,
  project,
}) => {
  const id = await project({ 'board.kicad_pcb': lamp })
  const session = await opened(client, id, true)
  const follow = async () => session.follow((await client.getProject(id)).files)
  const kinds = () => session.view.getState().items.map(({ kind }) => kind)
  expect(kinds()).toEqual(['board'])
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  await follow()
  expect(kinds()).toEqual(['board', 'base', 'lid'])

  const [board] = session.view.getState().items
  // Leaves out base and lid and moves the board, so the arrangement is now the user's own.
  session.commit([{ ...board!, position: [40, 0, 20] }])
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate', clearanceMm: 3 })
  await follow()
  // The new case isn't put in by itself any more, but the status below already tells of it.
  expect(kinds()).toEqual(['board'])
  expect(session.view.getState().status.params?.clearanceMm).toBe(3)
  session.addCase()
  // The case goes around the board where that lies: X stays 40, and Z is 20 less the 5 that the
  // board stands above the bottom of the case.
  expect(session.view.getState().items.map(({ kind, position }) => [kind, position])).toEqual([
    ['board', [40, 0, 20]],
    ['base', [40, 0, 15]],
    ['lid', [40, 0, 15]],
  ])
})

test('the board of an assembly that was begun without it can be added, into its case', async ({ client, project }) => {
  const id = await project({ [MECHANICAL_LAYOUT_PATH]: layout(BRACKET) })
  const session = await opened(client, id, true)
  await client.writeFile(id, 'board.kicad_pcb', lamp)
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  await session.follow((await client.getProject(id)).files)
  session.addCase()
  const base = { position: [10, 0, 0], rotation: [0, 0, 90], scale: 1 } satisfies Partial<MechanicalItem>
  // Moves and turns the base first, to show that the board follows the case and not the origin.
  session.patch('exports/enclosure.stl', base)
  session.addBoard()
  // A second call must not add the board twice: the list below has exactly one.
  session.addBoard()
  const { items, status } = session.view.getState()
  // Rotation, scale and X come from the base. Z is the base's 0 plus the height at which this case
  // holds its board.
  expect(items.filter(({ kind }) => kind === 'board')).toEqual([
    { ...mechanicalItem(BOARD_ENVELOPE, 'board', 'PCB model'), ...base, position: [10, 0, boardHeight(status)] },
  ])
  await isSaved(session)
})

test('a board stays on the posts of its case when that is made anew, unless it lies elsewhere', async ({
  client,
  project,
}) => {
  const id = await project({ 'board.kicad_pcb': lamp })
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  const session = await opened(client, id, true)
  const { status } = session.view.getState()
  const tool = vi.spyOn(client, 'callTool')
  // Answers as if the case had other posts, without making one. The rest of the status stays as it
  // was.
  const makeCase = (standoffMm: number) =>
    tool.mockResolvedValue({ result: { json: { ...status, params: { ...status.params, standoffMm } } } })
  const follow = async (to: AssemblySession) => {
    // A space at the end changes the file but not the board, so that the session has a reason to
    // ask about the case again.
    await client.writeFile(id, 'board.kicad_pcb', `${await client.readFile(id, 'board.kicad_pcb')} `)
    await to.follow((await client.getProject(id)).files)
  }
  const height = ({ view }: AssemblySession) => view.getState().items.find(({ kind }) => kind === 'board')?.position[2]

  session.patch(BOARD_ENVELOPE, { visible: false })
  await isSaved(session)
  makeCase(6)
  await follow(session)
  // Posts of 6 hold the board at 8, and those of 4 further down at 6: the height is 2 more than
  // the posts.
  expect(height(session)).toBe(8)
  session.undo()
  // Undo takes back the hiding, but not the height, which came from the new case and not from an
  // edit.
  expect(height(session)).toBe(8)
  await isSaved(session)

  makeCase(4) // while the assembly is closed
  const again = await opened(client, id, true)
  // The layout keeps the height at which boards stood when it was saved. The board was at that
  // height, so it moves on to the new one.
  expect(height(again)).toBe(6)
  again.patch(BOARD_ENVELOPE, { position: [0, 0, 30] })
  makeCase(3)
  await follow(again)
  // 30 isn't the height of the posts, so the user has put the board there, and it stays.
  expect(height(again)).toBe(30)
})

test('without an answer about the case the assembly opens with the board’s model', async ({ client, project }) => {
  const id = await project({ 'renders/board.glb': 'glb' })
  // The call itself succeeds and the tool reports the failure in its result, so nothing is thrown
  // here.
  vi.spyOn(client, 'callTool').mockResolvedValue({ result: { isError: true, text: 'The board is damaged.' } })
  const { items, error, loaded } = (await opened(client, id, true)).view.getState()
  expect({ error, loaded }).toEqual({ error: 'Board enclosure is unavailable: The board is damaged.', loaded: true })
  // With no status to tell the height of the posts, the board stands at 5.
  expect(items).toEqual([{ ...mechanicalItem('renders/board.glb', 'board', 'PCB model'), position: [0, 0, 5] }])
})

// `test.for` hands over a case as one array, which leaves the second parameter for the fixtures;
// `test.each` would spread it.
test.for<[string, string, RegExp]>([
  ['no JSON', 'solid', /JSON/],
  [
    'a newer version',
    JSON.stringify({ version: 2, items: [] }),
    /^The assembly in cad.assembly-layout\.json .* Check version: /,
  ],
  ['a path out of the project', layout({ ...BRACKET, path: 'cad/../../x.stl' }), /Check items → 0 → path: /],
  ['the same model twice', layout(BRACKET, BRACKET), /^Duplicate assembly model identities\.$/],
])('an assembly that can’t be read stays as it is: %s', async ([, text, reason], { client, project }) => {
  const id = await project({ [MECHANICAL_LAYOUT_PATH]: text })
  const session = await opened(client, id)
  expect(session.view.getState()).toMatchObject({
    loaded: false,
    saveState: 'Not loaded',
    error: expect.stringMatching(reason) as string,
  })
  // Set up after the project is made, since that writes through the same client.
  const write = vi.spyOn(client, 'writeFile')
  session.commit([BRACKET])
  // An edit of an assembly that isn't loaded must not be written: it would replace the text that
  // the user may still want to repair.
  expect(write).not.toHaveBeenCalled()
  expect(await client.readFile(id, MECHANICAL_LAYOUT_PATH)).toBe(text)
})

test('of edits in quick succession the last one counts, also when one before it can’t be saved', async ({
  client,
  project,
}) => {
  // The schema doesn't know `colour` and drops it, so it is missing from what is saved below.
  const id = await project({ [MECHANICAL_LAYOUT_PATH]: layout({ ...BRACKET, colour: 'red' }) })
  const session = await opened(client, id)
  // Fails one write. Those after it go through to the core, as the spy still calls the real
  // method.
  vi.spyOn(client, 'writeFile').mockRejectedValueOnce(new Error('The disk is full.'))
  for (const x of [1, 2, 3]) session.patch(BRACKET.id, { position: [x, 0, 0] })
  await isSaved(session)
  // The failure belonged to a state that a later one has replaced, so the user needn't hear of it.
  expect(session.view.getState().error).toBeNull()
  expect(await savedItems(client, id)).toEqual([{ ...BRACKET, position: [3, 0, 0] }])

  vi.spyOn(client, 'writeFile').mockRejectedValueOnce(new Error('The disk is full.'))
  session.patch(BRACKET.id, { visible: false })
  await expect.poll(() => session.view.getState().saveState).toBe('Save failed')
  expect(session.view.getState().error).toBe('Could not save assembly: The disk is full.')
  await session.save()
  expect(await savedItems(client, id)).toMatchObject([{ visible: false }])

  vi.spyOn(client, 'writeFile').mockRejectedValueOnce(new Error('The disk is full.'))
  session.patch(BRACKET.id, { visible: true })
  await expect.poll(() => session.view.getState().saveState).toBe('Save failed')
  session.close()
  // Closing tries once more to save what had failed. Nobody waits for that write, so the file is
  // polled.
  await expect.poll(() => savedItems(client, id)).toMatchObject([{ visible: true }])
})

test('of two windows on one assembly, each keeps what it has done, and shows both', async ({ client, project }) => {
  const id = await project({ [MECHANICAL_LAYOUT_PATH]: layout(BRACKET, mechanicalItem('lid.stl')) })
  // The other host name reaches the same core, under a base URL that differs from the first
  // client's.
  const other = new CoreClient({ baseUrl: client.baseUrl.replace('127.0.0.1', 'localhost'), token: client.token })
  const [here, there] = [await opened(client, id), await opened(other, id)]
  const shown = ({ view }: AssemblySession) => view.getState().items.map((item) => [item.id, item.position[0]])

  here.patch(BRACKET.id, { position: [5, 0, 0] })
  // Takes out the lid and adds a knob, while the first window moves the bracket at the same time.
  there.commit([...there.view.getState().items.slice(0, 1), mechanicalItem('knob.stl')])
  await Promise.all([isSaved(here), isSaved(there)])
  for (const window of [here, there]) await window.follow((await client.getProject(id)).files)
  const both = [
    [BRACKET.id, 5],
    ['knob.stl', 0],
  ]
  // The changes are merged model by model: the bracket is moved, the lid is gone and the knob is
  // there, in both windows.
  expect([shown(here), shown(there)]).toEqual([both, both])

  here.undo() // takes back the own step only
  await isSaved(here)
  expect((await savedItems(client, id)).map((item) => [item.id, item.position[0]])).toEqual([
    [BRACKET.id, 0],
    ['knob.stl', 0],
  ])

  // Stands for damage from outside. The next save has to fail and leave the text alone, as it
  // can't merge with it.
  await client.writeFile(id, MECHANICAL_LAYOUT_PATH, '{')
  there.patch('knob.stl', { visible: false })
  await expect.poll(() => there.view.getState().saveState).toBe('Save failed')
  expect(await client.readFile(id, MECHANICAL_LAYOUT_PATH)).toBe('{')
})

test('an assembly that is opened again has what was being saved when it was closed', async ({ client, project }) => {
  const id = await project()
  const first = await opened(client, id)
  // Taken before the spy replaces it, so that the held write can still reach the core.
  const write = client.writeFile.bind(client)
  let goOn = () => {}
  const held = new Promise<void>((resolve) => (goOn = resolve))
  // The write begins but doesn't reach the core until `goOn` is called.
  vi.spyOn(client, 'writeFile').mockImplementation(async (...file) => held.then(() => write(...file)))
  first.commit([BRACKET])
  first.close()

  // Not through `opened`, which would wait for the opening to end, while that waits for the held
  // write.
  const again = createAssemblySession({ core: client, projectId: id, withCase: false })
  const opening = again.open()
  await client.getProject(id) // long enough for the assembly to read the project, if it didn't wait
  goOn()
  await opening
  expect(again.view.getState().items).toEqual([BRACKET])
})

test('40 steps can be undone, and a new edit ends what could be redone', async ({ client, project }) => {
  const session = await opened(client, await project({ [MECHANICAL_LAYOUT_PATH]: layout(BRACKET) }))
  const x = () => session.view.getState().items[0]?.position[0]
  for (let step = 1; step <= 41; step++) session.patch(BRACKET.id, { position: [step, 0, 0] })
  // Of 41 steps the last 40 can be taken back, which leaves X at 1 and not at the 0 it began with.
  while (session.view.getState().canUndo) session.undo()
  expect(x()).toBe(1)
  // With `true` it goes forward again, from 1 to 2.
  session.undo(true)
  expect(x()).toBe(2)
  // There are still 39 steps to redo at this moment, and this edit drops them.
  session.patch(BRACKET.id, { visible: false })
  expect(session.view.getState()).toMatchObject({ canUndo: true, canRedo: false })
})

// The limits are those of the layout's schema: coordinates up to 1,000,000 either way, which NaN
// doesn't meet either, and 100 models.
test.for<[string, (items: MechanicalItem[]) => MechanicalItem[], string]>([
  ['too far away', ([item]) => [{ ...BRACKET, ...item, position: [0, 2e6, 0] }], 'out of reach'],
  ['nowhere', ([item]) => [{ ...BRACKET, ...item, position: [NaN, 0, 0] }], 'out of reach'],
  ['one too many', () => Array.from({ length: 101 }, (_, at) => mechanicalItem(`${at}.stl`)), 'up to 100 models'],
])(
  'what couldn’t be opened again is refused, and the model put back: %s',
  async ([, edit, reason], { client, project }) => {
    const text = layout(BRACKET)
    const id = await project({ [MECHANICAL_LAYOUT_PATH]: text })
    const session = await opened(client, id)
    const { items } = session.view.getState()
    session.commit(edit(items))
    const after = session.view.getState()
    // The refused edit leaves no trace in the save state: what is shown is still what the file
    // has.
    expect(after).toMatchObject({
      items,
      saveState: 'Saved in project',
      error: expect.stringContaining(reason) as string,
    })
    expect(after.items).not.toBe(items) // a new list is drawn anew
    expect(await client.readFile(id, MECHANICAL_LAYOUT_PATH)).toBe(text)
  },
)

test('boards of the enclosure designer take the place of the assembly’s own, and are moved by it', async ({
  client,
  project,
}) => {
  const board = mechanicalItem('renders/board.glb', 'board')
  const session = await opened(client, await project({ [MECHANICAL_LAYOUT_PATH]: layout(board, BRACKET) }))
  const lent: MechanicalItem = {
    ...mechanicalItem('main.kicad_pcb', 'board'),
    id: '@fit-main.kicad_pcb',
    position: [55, 5, 8],
  }
  const designer = {
    models: [{ item: lent, transformable: true }],
    history: { canUndo: true, canRedo: false },
    transformBoard: vi.fn<AssemblyDesigner['transformBoard']>(),
    undo: vi.fn<AssemblyDesigner['undo']>(),
  }
  const box = (x: number) => ({ min: { x, y: 0 }, max: { x: x + 10, y: 10 } })
  // The lent board reaches from X 50 to 60, anything else from 0 to 10.
  const bounds = (id: string) => (id === lent.id ? box(50) : box(0)) as never
  session.connect({ scene: { ...scene, bounds }, designer })

  session.align(BRACKET.id)
  // The bracket's box moves from 0–10 onto the board's 50–60, so by 50 in X and not at all in Y.
  // The lent board isn't among the items, and the assembly's own stays there unchanged.
  expect(session.view.getState().items).toEqual([board, { ...BRACKET, position: [50, 0, 0] }])
  session.patch(lent.id, { rotation: [0, 0, 90] })
  session.undo()
  // The patch named just the rotation. The designer gets the position too, filled in from the lent
  // item.
  expect(designer.transformBoard).toHaveBeenCalledWith(lent.id, [55, 5, 8], [0, 0, 90])
  // The last step was the designer's, so undo goes there. `false` means back, not forward.
  expect(designer.undo).toHaveBeenCalledWith(false)
  session.patch(lent.id, { visible: false })
  await isSaved(session)
  // Whether a lent board is shown is kept by the session, as a set of ids beside the items.
  expect(session.view.getState()).toMatchObject({
    hiddenBoards: new Set([lent.id]),
    items: [board, { path: BRACKET.path }],
  })

  session.add(mechanicalItem('cad/imports/cover.stl'))
  // A new model is put at the board's X and Y but on the ground: Z is 0, though the board lies at
  // 8.
  expect(session.view.getState().items.at(-1)).toMatchObject({ position: [55, 5, 0] })
  await isSaved(session)
})

test('files with any name are copied into the project, and only those that can be shown', async ({
  client,
  project,
}) => {
  const id = await project()
  const session = await opened(client, id)
  session.connect({ scene, designer: null })
  const onImported = vi.fn<ImportTarget['onImported']>()
  const send = (name: string, ...content: string[]) => importModel({ session, onImported }, new File(content, name))

  await send('../Gehäuse (neu) 📦.STL', TRIANGLE)
  await send(`${'n'.repeat(300)}.stl`, TRIANGLE)
  const { items, error } = session.view.getState()
  expect(error).toBeNull()
  // The random id in front keeps files of the same name apart, and is cut off here to compare the
  // rest. Slash, umlaut, spaces, brackets and the emoji have become one hyphen each; the long name
  // is cut to 120 characters with its ending.
  expect(items.map(({ path }) => path.replace(/^cad\/imports\/[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}-/, ''))).toEqual([
    '..-Geh-use--neu---.STL',
    `${'n'.repeat(116)}.stl`,
  ])
  // The name shown keeps its characters, but no more than the 200 that the schema allows.
  expect(items.map(({ name }) => name)).toEqual(['../Gehäuse (neu) 📦.STL', 'n'.repeat(200)])
  expect(onImported.mock.calls).toEqual(items.map((item) => [item.id]))
  await isSaved(session)
  // Read after saving, so that the layout file is already in the list and the commit further down
  // adds nothing to it.
  const before = await filesOf(client, id)
  expect(before).toEqual(expect.arrayContaining(items.map(({ path }) => path)))

  for (const [name, content, reason] of [
    ['empty.stl', '', 'Choose a model between 1 byte and 50 MiB.'],
    ['part.f3d', 'x', 'Choose an STL, OBJ or GLB model. STEP editing is available in Advanced CAD.'],
    ['broken.glb', 'glTF', 'This file is not a GLB model. Choose another file, or export it again.'],
  ] as const) {
    // A refused file doesn't make the call fail: the reason is put into the session's state.
    await send(name, content)
    expect(session.view.getState().error).toBe(reason)
  }
  session.commit(Array.from({ length: MAX_ITEMS }, (_, at) => mechanicalItem(`${at}.stl`)))
  await send('one-more.stl', TRIANGLE)
  expect(session.view.getState().error).toMatch(/^An assembly can contain up to 100 models\./)
  // Nothing of the refused files is left in the project, not even of the one that was refused for
  // want of room.
  expect(await filesOf(client, id)).toEqual(before)
})

test('a STEP file stays in the project until a model of it can be made', async ({ client, project }) => {
  const id = await project({ 'board.kicad_pcb': lamp })
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  const step = await client.readFile(id, 'exports/enclosure.step')
  const session = await opened(client, id)
  // Empties the assembly, so that the import is the one thing that can appear in it.
  session.commit([])
  session.connect({ scene, designer: null })
  const target = { session, onImported: vi.fn<ImportTarget['onImported']>() }
  // Just the next call fails. The retry below reaches the core and makes a real model.
  vi.spyOn(client, 'callTool').mockRejectedValueOnce(new Error('The core service is busy.'))
  await importModel(target, new File([step], 'Case.STEP'))
  const { items, error, stepRetry } = session.view.getState()
  expect({ items, error }).toEqual({
    items: [],
    error: 'The core service is busy. Your original STEP file is preserved.',
  })
  // The STEP file was copied before the conversion was tried, and `stepRetry` remembers where it
  // lies.
  expect(await client.readFile(id, String(stepRetry?.path))).toBe(step)

  await retryStepPreview(target)
  // Uses the path noted above, since the session's own `stepRetry` is null again after the retry
  // has worked.
  const path = `${stepRetry?.path}.preview.stl`
  expect(session.view.getState()).toMatchObject({ items: [{ path, name: 'Case.STEP' }], stepRetry: null, error: null })
  expect(await filesOf(client, id)).toContain(path)
  expect(target.onImported).toHaveBeenCalledWith(path)

  await importModel(target, new File(['solid'], 'broken.stp'))
  expect(session.view.getState().error).toBe(
    'This is no STEP file, or it is damaged. Your original STEP file is preserved.',
  )
})
