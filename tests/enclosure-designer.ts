import { vi } from 'vitest'
import { createEnclosureDesigner } from '../apps/desktop/ui/enclosure/design/designer.ts'
import type { TestCore } from './core-process.ts'
import { drawnProject } from './drawn-project.ts'

/** The designer of a case for the USB timer and boards like it in further folders. For tests that run in the browser. */
export async function timerDesigner(core: TestCore, ...folders: string[]) {
  localStorage.clear()
  const { client, projectId, read } = await drawnProject(core)
  const pcb = await read('board.kicad_pcb')
  for (const folder of folders) await client.writeFile(projectId, `${folder}/board.kicad_pcb`, pcb)
  const designer = createEnclosureDesigner({ core: client, projectId })
  const close = designer.open()
  const state = designer.view.getState
  const rest = () => vi.waitUntil(() => !state().busy && state().fitBoards !== null)
  await rest()
  return { ...designer, client, close, read, rest, state, design: () => state().design! }
}
