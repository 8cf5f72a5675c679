/*
 * Takes one project through render_pcb_display and follows what is said about the shapes of its
 * parts. The steps build on each other: a model with plain bodies, the same one from its saved
 * record, one made anew, and one with shapes from a small script in KiCad's place. At the end, a
 * request names a revision that the board no longer has.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Document, NodeIO } from '@gltf-transform/core'
import { messageOf } from '@orvenix/common/message-of'
import { sha256 } from '@orvenix/common/node/sha256'
import { PcbDisplay } from '@orvenix/model/pcb-display'
import { expect } from 'vitest'
import { writeProgram } from '../../../../../tests/program.ts'
import { test } from '../../../../../tests/served-routes.ts'
import { runTool } from '../../../../desktop/data/connection/run-tool.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'
import { MeshBuilder } from '../../board/draw/mesh-builder.ts'

const lamp = await readFile(new URL('../../board/fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')

/** The lamp with 3D models in its first part. */
const withModels = (...files: string[]) =>
  lamp.replace('(attr smd)', `(attr smd) ${files.map((file) => `(model "\${KICAD9_3DMODEL_DIR}/${file}")`).join(' ')}`)

/** A model as KiCad makes them: its parts lie below a node for the whole board. Here R1 is 30 mm high. */
async function kicadModel(): Promise<Uint8Array> {
  const document = new Document()
  const surface = { colour: [1, 0, 0, 1], roughness: 1, metallic: 0, normals: [0, 0, 1, 0, 0, 1, 0, 0, 1] }
  // Three corners in metres, with the height as the second number: 0.03 is the 30 mm that the
  // bounds later give as maxZ.
  const positions = [0.11, 0, 0.06, 0.111, 0, 0.06, 0.11, 0.03, 0.06]
  const mesh = new MeshBuilder(document).mesh('R1', [{ ...surface, positions, indices: [0, 1, 2] }])
  const board = document.createNode('lamp').addChild(document.createNode('R1').setMesh(mesh))
  document.createScene().addChild(board)
  return new NodeIO().writeBinary(document)
}

test('any board of a project is shown, and of each part it is said how true its shape is', async ({
  app: { client, core },
}) => {
  const { id } = await client.createProject('Lamp')
  const boardPath = 'drafts/lamp.kicad_pcb'
  // Writes the board and names the digest of that same text, so the expected revision fits in each
  // of these calls.
  const show = async (text: string, more = {}) => {
    await client.writeFile(id, boardPath, text)
    const args = { projectId: id, boardPath, expectedPcbRevision: sha256(text), ...more }
    return PcbDisplay.parse(pcbToolJson(await runTool(client, 'render_pcb_display', args, 'unfinished')))
  }

  const plain = await show(withModels('R_0603.step'))
  expect(plain).toMatchObject({ pcbRevision: sha256(withModels('R_0603.step')), coverage: { total: 2, loaded: 0 } })
  expect(plain.bounds).toMatchObject({ minX: 100, minY: 50 })
  const model = await new NodeIO().readBinary(
    new Uint8Array(await (await client.readFileBlob(id, plain.modelPath)).arrayBuffer()),
  )
  expect(
    model
      .getRoot()
      .listNodes()
      .map((node) => node.getName()),
  ).toContain('R1')

  // The saved model does as long as the board is the same, until somebody wants it made anew.
  const recordPath = `${plain.modelPath}.json`
  // Marks the saved record by hand, so that an answer with "Kept." must have come from it. The
  // comma after it needs at least one warning to follow, or the record would no longer be JSON.
  await client.writeFile(
    id,
    recordPath,
    (await client.readFile(id, recordPath)).replace('"warnings":[', '"warnings":["Kept.",'),
  )
  expect((await show(withModels('R_0603.step'))).warnings).toEqual(['Kept.', ...plain.warnings])
  // With refresh the record isn't used, so the mark is gone while the board's own warnings come
  // again.
  expect((await show(withModels('R_0603.step'), { refresh: true })).warnings).toEqual(plain.warnings)

  // KiCad has found one of two models, and the other part names none.
  const made = join(dirname(core.home), 'made.glb')
  await writeFile(made, await kicadModel())
  // The script knows two calls: it tells its version, or copies the prepared model to the path
  // after -o and prints the line that names R1 as incomplete. JSON.stringify makes the path a
  // valid literal, even with backslashes in it.
  const kicadCliPath = await writeProgram(
    dirname(core.home),
    'kicad-cli',
    `const args = process.argv.slice(2)
    if (args[0] === 'version') console.log('9.0.2')
    else {
      require('node:fs').copyFileSync(${JSON.stringify(made)}, args[args.indexOf('-o') + 1])
      console.log('Could not add 3D model for R1.')
    }`,
  )
  await client.patchSettings({ kicadCliPath })
  // A second model in the text gives the board another digest, so the saved model doesn't fit and
  // no refresh is needed.
  const real = await show(withModels('R_0603.step', 'Pad.step'))
  expect(real.bounds).toMatchObject({ minZ: plain.bounds?.minZ, maxZ: 30 })
  // R1 has a node in the script's model but is also named in its output, hence partial. D<1> names
  // no model. The directory variable is left out of the file names.
  expect(real.coverage.details).toEqual([
    { ref: 'R1', footprint: 'Resistor_SMD:R_0603', reason: 'partial', models: ['R_0603.step', 'Pad.step'] },
    { ref: 'D<1>', footprint: 'Lamp:LED_back', reason: 'unassigned', models: [] },
  ])

  // This is the digest of the lamp without models, while the file still holds the text of the last
  // show.
  const late = { projectId: id, boardPath, expectedPcbRevision: sha256(lamp) }
  const asked = runTool(client, 'render_pcb_display', late, 'unfinished')
  // An answer while it is quick, and a failed job on a busy machine.
  const refusal = await asked.then((result) => (result as { text: string }).text, messageOf)
  expect(refusal).toBe('drafts/lamp.kicad_pcb has changed in the meantime. Look at it again.')
})
