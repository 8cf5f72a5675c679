/*
 * Sets up a project in a running core service from the sample's PCB and its two schematic sheets,
 * runs the named tools on it and makes it the active one. The returned `call` and `read` work on
 * the same project.
 */
import pcb from '../apps/core/samples/projects/USB timer/board.kicad_pcb?raw'
import root from '../apps/core/samples/projects/USB timer/board.kicad_sch?raw'
import power from '../apps/core/samples/projects/USB timer/power.kicad_sch?raw'
import { CoreClient } from '../apps/desktop/data/connection/client.ts'
import { runTool } from '../apps/desktop/data/connection/run-tool.ts'
import { useUiStore } from '../apps/desktop/ui/state/ui-store.ts'
import type { TestCore } from './core-process.ts'

/** The USB timer as the open project, with what these tools make of it. For tests that run in the browser. */
export async function drawnProject(core: TestCore, ...tools: string[]) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id: projectId } = await client.createProject('Timer')
  const files = { 'board.kicad_pcb': pcb, 'board.kicad_sch': root, 'power.kicad_sch': power }
  for (const [path, text] of Object.entries(files)) await client.writeFile(projectId, path, text)
  const call = (tool: string, args = {}) => runTool(client, tool, { projectId, ...args }, 'The tool has not ended.')
  // One after another in the given order, so a tool can build on the files of those before it.
  for (const tool of tools) await call(tool)
  // The store is shared by the whole page, so the project stays active after the test unless
  // something resets it.
  useUiStore.setState({ activeProjectId: projectId })
  return { client, projectId, call, read: (path: string) => client.readFile(projectId, path) }
}
