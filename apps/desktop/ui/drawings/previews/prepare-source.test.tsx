/*
 * Runs `PrepareSource` against a real core and watches the drawing and the model go out of date
 * and be made anew. The steps build on each other: first both are left alone, then only the model
 * is renewed, and last the drawing follows again after another edit.
 */
import { expect } from 'vitest'
import { render } from 'vitest-browser-react'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { inspectBoardModelRevision, inspectPcbPreviewRevision } from '../../../data/inspections/board-revisions.ts'
import { captureKeptOutput, keptOutputKey } from '../../../data/inspections/kept-outputs.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { PrepareSource } from './prepare-source.tsx'

test('all previews follow their board, but for the one that the user keeps', async ({ core }) => {
  const { client, projectId, read } = await drawnProject(core, 'render_pcb_svg', 'render_glb')
  const drawing = () => inspectPcbPreviewRevision(client, projectId)
  const model = () => inspectBoardModelRevision(client, projectId)
  const pcb = await read('board.kicad_pcb')
  // Appends to the text read at the start, not to the last change, so each note must differ for
  // the board to change again.
  const change = (note: string) => client.writeFile(projectId, 'board.kicad_pcb', `${pcb}${note}`)
  useUiStore.getState().setBoardTab('updates')
  // Comes before rendering, so that both outputs are already outdated when the component first
  // looks at them.
  await change('\n')
  await render(
    <CoreProvider client={client}>
      <PrepareSource board={rootBoard(projectId)} />
    </CoreProvider>,
  )
  // Made after the drawing, if that were made.
  const layers = async () => (await client.getProject(projectId)).files.some(({ path }) => path.endsWith('layers.json'))
  // Layers are prepared without regard to keeping. Waiting for them gives the other previews time
  // to be made wrongly; checked at once, the next line would prove nothing.
  await expect.poll(layers).toBe(true)
  expect([await drawing(), await model()]).toEqual(['source-changed', 'source-changed'])

  const kept = await captureKeptOutput(client, projectId, 'pcb-preview')
  useUiStore.getState().setKeptOutputChoice(keptOutputKey(client.baseUrl, projectId, 'pcb-preview'), kept)
  useUiStore.getState().setBoardTab('files')
  await expect.poll(model).toBe('source-unchanged')
  // Checked only after the model has been renewed, so the drawing was passed over and not merely
  // slow.
  expect(await drawing()).toBe('source-changed')

  // The choice was captured for the output as it stood before this edit; a further change to the
  // board is expected to end it.
  await change('\n\n')
  await expect.poll(drawing).toBe('matches-source')
})
