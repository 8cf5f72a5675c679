/*
 * Calls the case tools through a client of a running core, with small boards written as KiCad
 * text. Nearly all boards come from one template, 50 × 30 mm, in which the x of the hole can be
 * chosen: a move from 15 to 17 must be told as a misfit of 2 mm. Within a test the same files are
 * written over and over, so the steps depend on those before them. The answers are parsed with the
 * schemas of the model, which tests their form as well. The last test plays the CAD bridge with a
 * small local server.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { sha256 } from '@orvenix/common/node/sha256'
import { record } from '@orvenix/common/record'
import { EnclosureToolResult } from '@orvenix/model/board-case'
import { StepPreview } from '@orvenix/model/mechanical'
import { type CadFitAction, type CadFitAnswer, CadFitAnswers } from '@orvenix/model/enclosure-fit'
import { expect, vi } from 'vitest'
import type * as z from 'zod'
import { test } from '../../../../../tests/served-routes.ts'
import { inspectEnclosureSourceRevision } from '../../../../desktop/data/inspections/board-revisions.ts'
import { inspectPrintedCase } from '../../../../desktop/data/inspections/printed-case.ts'
import { enclosureErrorMessage } from '../../../../desktop/ui/widgets/enclosure-error-message.ts'
import { defaultEnclosureDesign } from '../../../../desktop/ui/enclosure/geometry/default-design.ts'
import { runTool } from '../../../../desktop/data/connection/run-tool.ts'
import { boardState } from '../../design/board-state.ts'
import { Board } from '../../projects/boards.ts'

const PCB = 'board.kicad_pcb'

/**
 * The places inside a footprint are relative to its own, so the drill at 0 0 lies at x and y on
 * the board.
 */
const hole = (ref: string, x: number, y: number) => `
  (footprint "MountingHole:MountingHole_3.2mm_M3" (layer "F.Cu") (at ${x} ${y})
    (property "Reference" "${ref}" (at 0 0) (layer "F.SilkS"))
    (pad "" np_thru_hole circle (at 0 0) (size 3.2 3.2) (drill 3.2) (layers "*.Cu" "*.Mask")))`

/** 50 × 30 mm with one hole for a screw. */
const board = (holeX: number, more = '') => `(kicad_pcb (version 20241229) (general (thickness 1.6))
  (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user))
  (gr_rect (start 10 10) (end 60 40) (stroke (width 0.1) (type solid)) (fill no) (layer "Edge.Cuts"))
  ${hole('H1', holeX, 15)} ${more})`

test('a project gets a case, and hears when its board no longer fits', async ({ app: { client, core } }) => {
  const { id } = await client.createProject('Lamp')
  const ask = async (action: string, more = {}) => {
    const reply = record(await client.callTool('cad_enclosure', { projectId: id, action, ...more }))
    return EnclosureToolResult.parse(reply?.['json'])
  }
  expect(await ask('status')).toEqual({ exists: false })

  await client.writeFile(id, PCB, board(15))
  expect(await ask('status')).toMatchObject({ exists: false, board: { pcbRevision: sha256(board(15)), holes: 1 } })
  // The case is 8 mm larger than the board both ways, 50 to 58 and 30 to 38. The clearance of 2 mm
  // on either side makes up 4 of them.
  const made = await ask('generate', { clearanceMm: 2 })
  expect(made).toMatchObject({
    exists: true,
    params: { floorMm: 2, standoffMm: 3, clearanceMm: 2 },
    outerMm: { width: 58, depth: 38 },
    alignment: { ok: true, stale: false },
  })
  expect(await inspectEnclosureSourceRevision(client, id)).toBe('unchanged')
  const files = (await client.getProject(id)).files.map(({ path }) => path)
  expect(files).toEqual(expect.arrayContaining([made.stl, made.lidStl, made.step, made.preview]))

  // A new Board for each question, so that nothing read before the last write can answer it.
  const toldToAgents = async () => boardState(new Board(core.projects.get(id)), new AbortController().signal)
  // Only the name of the hole changes. The file has another hash, yet the case isn't stale, since
  // what counts is where the holes lie.
  await client.writeFile(id, PCB, board(15).replace('H1', 'M1'))
  expect((await ask('check')).alignment).toEqual({ ok: true, stale: false, issues: [] })
  expect((await toldToAgents()).join(' ')).not.toMatch(/enclosure|case/)
  // The hole moves from 15 to 17 while the post stays, which makes the 2 mm of the message.
  await client.writeFile(id, PCB, board(17))
  expect((await ask('check')).alignment).toEqual({
    ok: false,
    stale: true,
    issues: [{ message: 'H1 lies 2 mm beside its screw post.' }],
  })
  expect(await toldToAgents()).toContain('The printed case: H1 lies 2 mm beside its screw post.')

  // What is known of a case is no more told of a file that somebody has put in its place.
  const stl = await client.readFileBlob(id, 'exports/enclosure.stl')
  // The record of the case still exists, but the file is no longer the one it tells of. So the
  // size must be missing and not merely be wrong.
  await client.writeFile(id, 'exports/enclosure.stl', 'solid other')
  const replaced = await ask('status')
  expect(replaced.alignment).toMatchObject({ ok: false, issues: [{}] })
  expect(replaced).not.toHaveProperty('outerMm')
  // The right file goes back, or the later questions would hear of the replaced file instead of
  // the moved hole.
  await client.writeFile(id, 'exports/enclosure.stl', stl)

  // A draft has a case of its own, which leaves that of the project alone.
  await client.writeFile(id, `placement/draft.kicad_pcb`, board(17))
  const draft = { boardPath: 'placement/draft.kicad_pcb', name: 'placement-case', applyToCad: false }
  expect(await ask('status', draft)).toMatchObject({ exists: false })
  expect(await ask('generate', draft)).toMatchObject({ stl: 'placement/enclosure/placement-case.stl' })
  // The project's board still has its hole at 17 and its case a post at 15. Had the draft's case,
  // made for 17, taken its place, this would be true.
  expect((await ask('status')).alignment?.ok).toBe(false)
  // The tool gives this refusal back as an answer with isError. It doesn't throw, so the whole
  // answer can be compared.
  expect(await client.callTool('cad_enclosure', { projectId: id, action: 'generate', clearanceMm: 25 })).toEqual({
    isError: true,
    text: 'Clearance must be between 0 and 20 mm.',
  })
})

test('a case is designed around a board, kept, built and opened again', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  // Errors pass through the function that words them for the screen, so the refusals below are
  // tested as a user reads them.
  const ask = async <Action extends CadFitAction>(action: Action, more = {}) => {
    const call = client.callTool('cad_fit', { projectId: id, action, ...more })
    const reply = record(await call.catch((error: unknown) => Promise.reject(new Error(enclosureErrorMessage(error)))))
    return (CadFitAnswers[action] as unknown as z.ZodType<CadFitAnswer<Action>>).parse(reply?.['json'])
  }
  expect(await ask('status')).toEqual({ capabilities: { pcb: true, cad: true } })

  await client.writeFile(id, PCB, board(15))
  const { board: features } = await ask('status')
  expect(features).toMatchObject({
    pcbRevision: sha256(board(15)),
    outline: { widthMm: 50, heightMm: 30, closed: true },
    holes: [{ id: 'H1', x: 15, y: 15, diameterMm: 3.2, purpose: 'mounting' }],
  })
  const design = defaultEnclosureDesign(features!)
  // Null is right for the first save only. The same call two lines below must fail, because by
  // then a design exists.
  const { designRevision } = await ask('save', { design, expectedDesignRevision: null })
  expect(await ask('status')).toMatchObject({ design, designRevision })
  await expect(ask('save', { design, expectedDesignRevision: null })).rejects.toThrow('saved elsewhere')

  // Both previews have the same shape to show; just the first says that its verification is still
  // to come.
  const first = await ask('preview_shape', { design })
  const preview = await ask('preview', { design })
  expect([first.verificationPending, preview.verificationPending]).toEqual([true, false])
  expect(preview.report).toMatchObject({ status: 'review', geometry: { closed: true } })
  // A check and a preview of the same design must agree on the revision, since a build accepts
  // either.
  expect((await ask('check', { design })).revision).toBe(preview.revision)
  // Below the middle of the hole, in the design's own frame.
  const bottoms = trianglesAt(Buffer.from(preview.meshes?.base ?? '', 'base64'))
  // The smallest y in the preview is 10 − 4 = 6. The built file has y turned over, which also
  // swaps the ends: there the same edge is the largest y, at −6.
  expect(bottoms.y[0]).toBeCloseTo(10 - 4, 3)

  const { archive } = await ask('build', { design, expectedRevision: preview.revision })
  const bytesOf = async (path: string) => Buffer.from(await (await client.readFileBlob(id, path)).arrayBuffer())
  // A zip holds the names of its files as plain bytes, and latin1 turns each byte into one
  // character. So the names can be found without unpacking.
  const packed = (await bytesOf(archive!)).toString('latin1')
  for (const name of ['enclosure.stl', 'enclosure-lid.stl', 'enclosure.step', PCB, 'enclosure-design.json']) {
    expect(packed).toContain(name)
  }
  // What is printed is no mirror image: y points up.
  expect(trianglesAt(await bytesOf('exports/enclosure.stl')).y[1]).toBeCloseTo(-(10 - 4), 3)

  // Asks the other case tool, which has to understand what cad_fit has built.
  const alignment = async () => {
    const enclosure = record(await client.callTool('cad_enclosure', { projectId: id }))
    return EnclosureToolResult.parse(enclosure?.['json']).alignment
  }
  expect(await alignment()).toEqual({ ok: true, stale: false, issues: [] })

  // A second hole, under which nobody wants a post.
  const twoHoles = (x: number) => board(x, hole('H2', 50, 35))
  await client.writeFile(id, PCB, twoHoles(15))
  // The board has changed, so the revision from above no longer fits and a new preview must give
  // one. The design still has posts for H1 alone.
  await ask('build', { design, expectedRevision: (await ask('preview', { design })).revision })
  expect(await alignment()).toMatchObject({ ok: true, issues: [] })
  // Both holes are in the file, but only H1 moves. H2 has no post it could miss and must not be
  // told of.
  await client.writeFile(id, PCB, twoHoles(17))
  expect(await alignment()).toMatchObject({ issues: [{ message: 'H1 lies 2 mm beside its screw post.' }] })

  const path = 'lamp/board.kicad_pcb'
  await client.writeFile(id, path, board(15))
  const other = { ...design, boards: design.boards.map((one) => ({ ...one, path })), mounts: [] }
  const { revision } = await ask('preview', { design: other })
  // A case for a board in another folder goes to the same archive, in place of the one before.
  expect(await ask('build', { design: other, expectedRevision: revision })).toEqual({ archive })

  await client.writeFile(id, PCB, board(17))
  // The design is the same as at its preview. The hash of the board alone makes the revision
  // differ.
  await expect(ask('build', { design, expectedRevision: preview.revision })).rejects.toThrow('has changed since')
  const { report } = await ask('check', { design })
  const problems = report?.issues.filter(({ severity }) => severity === 'error').map(({ message }) => message)
  // A new check does answer, and says what is wrong: the design has its post where the hole was at
  // 15, and the board now has it at 17.
  expect(problems).toEqual([`${PCB}: Post 1 stands 2 mm beside its hole.`])

  // The case that was built, taken for somebody else's, lies around the board just as before.
  const imported = {
    ...design,
    mode: 'imported',
    source: { path: 'exports/enclosure.stl', scale: 1, position: [0, 0, 0], rotation: [0, 0, 0] },
  }
  // Takes the boards apart from the design, so that one and the same case file can be tried around
  // a shifted board.
  const codes = async (boards = design.boards) =>
    (await ask('check', { design: { ...imported, boards } })).report?.issues.map(({ code }) => code)
  expect(await codes()).not.toContain('shell-surface')
  // Moved by 4 mm, the board runs into the wall that it cleared before.
  expect(await codes(design.boards.map((one) => ({ ...one, x: one.x + 4 })))).toContain('shell-surface')

  // Built, it is a copy with what the board needs. The lid of the case before it is no lid of this one.
  const again = { ...imported, mounts: [], source: { ...imported.source, path: 'cad/imports/mine.stl' } }
  const mine = await client.readFileBlob(id, 'exports/enclosure.stl')
  // The same bytes under a path of their own. From its first path the file would be refused, as
  // the next step shows.
  await client.writeFile(id, again.source.path, mine)
  // The revision is asked for right before each build, so a refusal can't come from an old
  // preview. It must come from the path of the case file.
  const revisionOf = async (one: object) => (await ask('preview', { design: one })).revision
  await expect(ask('build', { design: imported, expectedRevision: await revisionOf(imported) })).rejects.toThrow(
    'Import a copy',
  )
  await ask('build', { design: again, expectedRevision: await revisionOf(again) })
  // The imported file is only read. The case that is built from it lies elsewhere.
  expect(await bytesOf(again.source.path)).toEqual(Buffer.from(await mine.arrayBuffer()))
  const left = (await client.getProject(id)).files.map((file) => file.path)
  expect(left).toContain('exports/enclosure.stl')
  // No record is kept for a case that wasn't made for the project's board, and the lid from the
  // earlier build is removed along with it.
  for (const name of ['enclosure.json', 'exports/enclosure-lid.stl']) expect(left).not.toContain(name)
})

test('a case for two boards tells when either has changed', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  const [other, call] = ['lamp/board.kicad_pcb', { projectId: id }]
  // Both boards have the same content, hence the same hash. Only their paths tell them apart.
  for (const path of [PCB, other]) await client.writeFile(id, path, board(15))
  const fit = async (action: CadFitAction, more = {}) =>
    record(record(await client.callTool('cad_fit', { ...call, action, ...more }))?.['json'])!
  const usual = defaultEnclosureDesign(CadFitAnswers.status.parse(await fit('status')).board!)
  // The second board is a copy of the first, placed at 55, and the room inside grows by the same
  // 55 mm so that both have a place.
  const design = {
    ...usual,
    space: { ...usual.space, width: usual.space.width + 55 },
    boards: usual.boards.flatMap((one) => [one, { ...one, path: other, x: 55 }]),
    mounts: [],
  }
  const { revision } = await fit('preview', { design })
  await fit('build', { design, expectedRevision: revision })
  expect(await inspectPrintedCase(client, id)).toBe('unchanged')
  // Only the second board changes. A look at the project's own board alone would still find the
  // case in order.
  await client.writeFile(id, other, board(17))
  const { alignment } = EnclosureToolResult.parse(record(await client.callTool('cad_enclosure', call))?.['json'])
  // With another board than the project's own, the message begins with its path, as the hole is
  // called H1 on both.
  const issues = [{ message: `${other}: H1 lies 2 mm beside its screw post.` }]
  expect(alignment).toEqual({ ok: false, stale: true, issues })
  expect(await inspectPrintedCase(client, id)).toBe('changed')
})

/** From where to where the triangles of an STL file lie. */
function trianglesAt(stl: Buffer) {
  const along = (axis: number) => {
    // A binary STL has 80 bytes of header, the count in 4, then 50 bytes per triangle: 12 for the
    // normal, three corners of 12 and 2 more. For corner 4 and axis 1 that is 84 + 50 + 12 + 12 +
    // 4 = 162, the y of the second corner of the second triangle.
    const values = Array.from({ length: stl.readUInt32LE(80) * 3 }, (_, corner) =>
      stl.readFloatLE(84 + Math.floor(corner / 3) * 50 + 12 + (corner % 3) * 12 + axis * 4),
    )
    return [Math.min(...values), Math.max(...values)] as const
  }
  return { x: along(0), y: along(1) }
}

test('a board gets a new edge, a hole and a moved part to suit its case', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, PCB, board(15))
  const status = async () => {
    const reply = record(await client.callTool('cad_fit', { projectId: id, action: 'status' }))
    return CadFitAnswers.status.parse(reply?.['json']).board!
  }
  const design = defaultEnclosureDesign(await status())
  const edit = async (change: object) => {
    // Asked for anew before each edit, since every edit that succeeds gives the board another
    // hash.
    const expectedPcbRevision = (await status()).pcbRevision
    const call = { projectId: id, action: 'edit_board', design, expectedPcbRevision, edit: change }
    const { kept } = CadFitAnswers.edit_board.parse(record(await client.callTool('cad_fit', call))?.['json'])
    // The kept file must be the board from before the edit, byte for byte, or the edit could not
    // be undone.
    expect(sha256(await client.readFile(id, kept!))).toBe(expectedPcbRevision)
    return status()
  }
  const corners = [
    [0, 0],
    [80, 0],
    [80, 50],
    [0, 50],
  ].map(([x, y]) => ({ x, y }))
  expect((await edit({ outline: corners })).outline).toMatchObject({ widthMm: 80, heightMm: 50, closed: true })
  // The new hole comes after the old one, which stays although the edge around it was replaced.
  expect((await edit({ holes: [{ x: 70, y: 40, diameter: 3 }] })).holes).toMatchObject([
    { id: 'H1' },
    { x: 70, diameterMm: 3 },
  ])
  // Its middle lies inside, but with a radius of 1.5 mm the hole reaches to 80.5, past the edge at
  // 80.
  const overEdge = edit({ holes: [{ x: 79, y: 40, diameter: 3 }] })
  await expect(overEdge).rejects.toMatchObject({ rawMessage: expect.stringContaining('inside the board') as string })
  const moved = await edit({ footprints: [{ reference: 'H1', position: { x: 20, y: 15 } }] })
  // The part goes from 15 to 20 and the added hole stays at 70. The width below shows that the new
  // edge outlasts this edit too, which takes another way through the tool.
  expect(moved.holes).toMatchObject([{ id: 'H1', x: 20, y: 15 }, { x: 70 }])
  expect(moved.outline.widthMm).toBe(80)
})

test('a STEP file shows its shape, and another file says why it has none', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, PCB, board(15))
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  // This is the one action that cad_fit doesn't count as quick, and here it is asked for through
  // runTool and not by a plain call.
  const preview = (sourcePath: string) =>
    runTool(client, 'cad_fit', { projectId: id, action: 'model_preview', sourcePath }, 'unfinished')

  const { mesh } = StepPreview.parse(record(await preview('exports/enclosure.step'))?.['json'])
  const stl = Buffer.from(mesh, 'base64')
  // The length must follow exactly from the count: 12 triangles, for instance, would make 84 + 600
  // = 684 bytes. A mesh that was cut off would fail here.
  expect(stl.length).toBe(84 + 50 * stl.readUInt32LE(80))
  await expect(preview('exports/enclosure.stl')).rejects.toThrow('This is no STEP file, or it is damaged.')
})

test('a project is shown by the CAD bridge, if there is one', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  const ask = (name: string) => client.callTool(name, { projectId: id })
  // Without an address in the environment the view is an error, while the list of kernels still
  // answers and says that FreeCAD isn't available.
  expect(await ask('cad_view')).toMatchObject({
    isError: true,
    text: expect.stringContaining('No CAD bridge') as string,
  })
  expect(await ask('cad_kernels')).toMatchObject({
    result: { json: { kernels: [{ id: 'freecad', available: false }] } },
  })

  const bridge = createServer((request, answer) => {
    // With a wrong or missing token the status is no longer a success, which the tools take as a
    // refusal whatever the body says.
    if (request.headers.authorization !== 'Bearer secret') answer.statusCode = 401
    const session = { id: 's 1', state: 'running', path: '/projects/lamp.FCStd' }
    // No sessions are listed here, so the view has to ask for a new one. Any path but /health
    // answers with the session above.
    const health = { ok: true, serverCommand: ['freecad'], staticDir: '/web' }
    answer.end(JSON.stringify(request.url === '/health' ? health : session))
  }).listen(0, '127.0.0.1')
  // Port 0 lets the system choose a free one, which can be read only once the server listens.
  await once(bridge, 'listening')
  const url = `http://127.0.0.1:${(bridge.address() as AddressInfo).port}`
  // Set while the core is already running. This works because the tools read both variables at
  // each call.
  vi.stubEnv('ORVENIX_QEL_CAD_BRIDGE_URL', url)
  vi.stubEnv('ORVENIX_QEL_CAD_BRIDGE_TOKEN', 'secret')
  try {
    expect(await ask('cad_view')).toMatchObject({ json: { session: 's 1', uiUrl: `${url}/?session=s%201` } })
    expect(await ask('cad_kernels')).toMatchObject({ result: { json: { kernels: [{ available: true }] } } })
  } finally {
    // Also after a failure, or the address of a closed server would stay behind for whatever runs
    // next in this process.
    vi.unstubAllEnvs()
    bridge.close()
  }
})
