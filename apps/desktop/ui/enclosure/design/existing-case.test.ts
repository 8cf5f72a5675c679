/*
 * Runs the whole way of a case through a running core: a case is designed around a sample board,
 * built, read back as STL, moved and then imported as if it were somebody's own. The import has to
 * find the room in that distant file and put it around the board again. Model bounds are set in
 * between, so the fit has to hold for the parts on the board too, and not only for its outline.
 */
import { beforeEach, expect, vi } from 'vitest'
import { boardProject } from '../../../../../tests/board-project.ts'
import { PLACEMENT_BOARD } from '../../../../../tests/placement-board.ts'
import { test } from '../../../../../tests/running-core.ts'
import { build, makePreview } from './case-actions.ts'
import { createEnclosureDesigner, type DesignerScene } from './designer.ts'
import { importCase } from './existing-case.ts'

beforeEach(() => {
  const storage = { getItem: () => null, setItem: () => {}, removeItem: () => {} }
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('navigator', { locks: {} })
  return () => vi.unstubAllGlobals()
})

test('a case that is imported fits as it comes: with its own lid, and below all that models show of the boards', async ({
  core,
}) => {
  const { client, id } = await boardProject(core, { 'board.kicad_pcb': PLACEMENT_BOARD })
  const designer = createEnclosureDesigner({ core: client, projectId: id })
  const close = designer.open()
  const state = designer.view.getState
  await vi.waitUntil(() => !state().busy && state().fitState !== 'Checking fit…')
  // Each side gets 10 more than the state holds at that moment, so the case has room to spare when
  // the models are added later.
  for (const side of ['width', 'depth', 'height'] as const) designer.space(side, state().design!.space[side] + 10)
  await designer.run('Preparing preview…', () => makePreview(designer, 'keep', true))
  await designer.run('Applying enclosure…', () => build(designer))
  const file = movedAside(await (await client.readFileBlob(id, 'exports/enclosure.stl')).arrayBuffer())

  const path = 'board.kicad_pcb'
  const { outline, pcbRevision } = state().board!
  // The model covers the outline of the board and reaches from 3 below zero to 5 above it in Z.
  const bounds = { ...outline, minZ: -3, maxZ: 5 }
  const model = { pcbRevision, bounds } as never
  const loaded = { loading: false, error: '', requested: 1, readiness: null, setupError: '' }
  designer.setModels({ ...loaded, models: { [path]: model } })
  // Holders are set on purpose, so that their absence after the import proves that they were taken
  // out.
  designer.edit({ ...state().design!, mounts: [], openings: [], holders: [{ boardPath: path, kind: 'edge-clamps' }] })
  // Without a scene the import of an STL file throws before anything is copied; this one accepts
  // every file.
  designer.camera.scene = { validate: () => Promise.resolve() } as unknown as DesignerScene
  await importCase(designer, new File([file], 'mine.stl'))
  expect(state()).toMatchObject({ error: '', design: { mode: 'imported' } })
  expect(state().design).not.toHaveProperty('holders')
  await vi.waitUntil(() => state().report !== null)
  expect(state().report!.issues.filter(({ severity }) => severity === 'error')).toEqual([])
  close()
})

/** An STL file that lies elsewhere, as those of others mostly do. */
function movedAside(file: ArrayBuffer): ArrayBuffer {
  const view = new DataView(file)
  // Binary STL has an 80-byte header and a 4-byte count, then 50 bytes for each triangle. A normal
  // of 12 bytes comes first, so the X values of the corners lie at 12, 24 and 36: the first is at
  // byte 96. Only X is moved, by 500.
  for (let at = 84; at < file.byteLength; at += 50) {
    for (const corner of [12, 24, 36]) view.setFloat32(at + corner, view.getFloat32(at + corner, true) + 500, true)
  }
  return file
}
