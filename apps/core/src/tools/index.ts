import { messageOf } from '@orvenix/common/message-of'
import { BoardSourceSelection } from '@orvenix/model/assembly'
import type { Job } from '@orvenix/model/jobs'
import type { ToolManifestEntry } from '@orvenix/model/tools'
import * as z from 'zod'
import { boardCalled, boardOf } from '../projects/boards.ts'
import type { JobContext, Jobs } from '../base/jobs.ts'
import { Refusal } from '../base/refusal.ts'
import { checked } from '../base/request.ts'
import { stoppable } from '../base/saving.ts'
import { bomRead, exportBom } from './project/bill-of-materials.ts'
import { boardAdd } from './project/board-add.ts'
import { boardAdopt } from './project/board-adopt.ts'
import { cadEnclosure } from './cad/board-case.ts'
import { boardList, boardView } from './project/boards.ts'
import { cadKernels, cadView } from './cad/cad-bridge.ts'
import { cadFit } from './cad/cad-fit.ts'
import { verifyDrc, verifyErc } from './pcb/checks.ts'
import { commentAnswer, commentList } from './project/comments.ts'
import { circuitBuild, circuitDescribePart, circuitSearchParts } from './schematic/circuit.ts'
import {
  connectionAdd,
  connectionList,
  connectionRemove,
  connectionReview,
  connectionSetPins,
  connectionSuggest,
} from './project/connections.ts'
import { designInspect } from './project/design-inspect.ts'
import { exportDrill, exportDxf, exportGerbers, exportPos, exportZip } from './exports/exports.ts'
import { ideaNote } from './project/idea-note.ts'
import { inventoryAdd, inventorySearch } from './project/inventory.ts'
import { loadToolset } from './project/load-toolset.ts'
import { partsAdd, partsList, partsRemove, partsSearch } from './project/parts.ts'
import { pcbInspect } from './pcb/pcb-inspect.ts'
import { pcbEdit } from './pcb/pcb-edit.ts'
import { pcbFootprint } from './pcb/pcb-footprint.ts'
import { pcbPlace } from './pcb/pcb-place.ts'
import { renderPcbDisplay } from './pcb/pcb-display.ts'
import { renderPcbReadiness } from './pcb/pcb-readiness.ts'
import { renderBoardLayers, renderGlb, renderPcbSvg } from './pcb/pcb-renders.ts'
import { boardRevisionCheckpoint, boardRevisionDiff, boardRevisionList } from './project/design-revisions.ts'
import { boardRevisionCompare, boardRevisionSave, boardRevisionTimeline } from './project/revisions.ts'
import { renderBoard } from './exports/render-board.ts'
import { renderProductVideo } from './exports/render-video.ts'
import { routeApply, routeCancel, routeRun, routeStatus } from './pcb/routing.ts'
import { silkArt } from './pcb/silk-art.ts'
import { schematicEdit } from './schematic/schematic-edit.ts'
import { schematicFocus } from './schematic/schematic-focus.ts'
import { schematicInspect } from './schematic/schematic-inspect.ts'
import { renderSchematicSvg } from './schematic/schematic-render.ts'
import { exportLaserStencil, exportStencil } from './exports/stencils.ts'
import {
  shoppingListAdd,
  shoppingListAddDestination,
  shoppingListDestinations,
  shoppingListGet,
  shoppingListRemove,
  shoppingListSyncBom,
  shoppingListUpdate,
} from './project/shopping-list.ts'
import { onlyLooks, type Tool, type ToolResult, type ToolServices } from './tool.ts'

/** In the order in which they are listed. A new one is one file beside this and its name here. */
const DESIGN_TOOLS: Tool[] = [
  designInspect,
  pcbInspect,
  pcbPlace,
  pcbFootprint,
  pcbEdit,
  boardAdd,
  boardAdopt,
  silkArt,
  circuitBuild,
  schematicEdit,
  circuitSearchParts,
  circuitDescribePart,
  schematicInspect,
  schematicFocus,
  renderPcbSvg,
  renderSchematicSvg,
  renderBoardLayers,
  renderGlb,
  renderBoard,
  renderProductVideo,
  renderPcbDisplay,
  renderPcbReadiness,
  verifyDrc,
  verifyErc,
  exportGerbers,
  exportDrill,
  exportZip,
  exportPos,
  exportDxf,
  exportStencil,
  exportLaserStencil,
  cadEnclosure,
  cadFit,
  cadView,
  cadKernels,
  routeRun,
  routeCancel,
  routeStatus,
  routeApply,
  boardList,
  boardView,
  boardRevisionTimeline,
  boardRevisionCompare,
  boardRevisionSave,
  boardRevisionList,
  boardRevisionCheckpoint,
  boardRevisionDiff,
  connectionList,
  connectionSuggest,
  connectionAdd,
  connectionSetPins,
  connectionReview,
  connectionRemove,
  commentList,
  commentAnswer,
  bomRead,
  exportBom,
  partsSearch,
  partsList,
  partsAdd,
  partsRemove,
  shoppingListGet,
  shoppingListSyncBom,
  shoppingListAdd,
  shoppingListUpdate,
  shoppingListRemove,
  shoppingListDestinations,
  shoppingListAddDestination,
  inventorySearch,
  inventoryAdd,
  ideaNote,
]

export const TOOLS: Tool[] = [...DESIGN_TOOLS, loadToolset(DESIGN_TOOLS)]

export function toolManifest(tools: Tool[]): ToolManifestEntry[] {
  return tools.map((tool) => {
    const { name, toolset, title, description, args, job } = tool
    const schema = z.toJSONSchema(args, { io: 'input' })
    return {
      name,
      toolset,
      title,
      description,
      inputSchema: { ...schema, properties: { ...schema.properties, board: z.toJSONSchema(BoardSourceSelection) } },
      annotations: { readOnlyHint: onlyLooks(tool) },
      longRunning: Boolean(job),
    }
  })
}

export interface ToolCall {
  name: string
  args: Record<string, unknown>
  projectId?: string
}

/** The tools that can be called, and what they run with. */
export interface Toolbox extends ToolServices {
  tools: Tool[]
  jobs: Jobs
}

export function toolNamed({ tools }: Pick<Toolbox, 'tools'>, name: string): Tool {
  const tool = tools.find((candidate) => candidate.name === name)
  if (!tool) throw new Refusal(404, 'tool_not_found', `There is no tool "${name}".`)
  return tool
}

/**
 * Calls a tool. One that takes long answers the job that it goes on in, unless the caller waits with a `signal`. Every other
 * refusal than a wrong argument is a result as well: callers look for it there. `saves` hears when the tool begins to save.
 */
export async function callTool(
  toolbox: Toolbox,
  call: ToolCall,
  signal?: AbortSignal,
  saves?: () => void,
): Promise<{ result: ToolResult } | { job: Job }> {
  const { events, projects, routeRuns, kicad, shoppingLists, inventory, jobs } = toolbox
  const tool = toolNamed(toolbox, call.name)
  const { board: selected, ...rest } = call.args
  const chosen = checked(selected, z.union([BoardSourceSelection, z.string()]).optional())
  const args = checked(rest, tool.args)
  if (!call.projectId) throw new Refusal(400, 'invalid_args', 'A tool needs a project to work on.')
  const project = projects.get(call.projectId)
  const selection =
    typeof chosen === 'string' ? await boardCalled(project, chosen, (await projects.manifest(project)).name) : chosen
  const _board = selection && { projectId: project.id, ...selection }

  async function run(at: JobContext): Promise<ToolResult> {
    if (!tool.inIdeas && (await projects.manifest(project)).ideaDraft) {
      throw new Error(
        'This is an idea draft, which is planned in words. The tools work once a project has been made of it.',
      )
    }
    const board = await boardOf(project, selection)
    const services: ToolServices = { events, projects, routeRuns, kicad, shoppingLists, inventory }
    const context = { ...at, ...services, project, board }
    const result = resultOf(await stoppable({ signal: at.signal, saves }, () => tool.run(args, context)))
    return _board ? { ...result, json: { ...(result.json as object), _board } } : result
  }
  const refusal = (text: string): ToolResult => ({ text, json: _board && { _board }, isError: true })

  if (tool.job && !tool.isQuick?.(args)) {
    const isShared = !signal && tool.isShared?.(args)
    const same = isShared ? JSON.stringify([tool.name, project.id, selection, args]) : undefined
    const job = await jobs.start(tool.name, project.id, run, { signal, isMinor: tool.job === 'if long', same })
    if (job.status === 'done') return { result: job.result as ToolResult }
    // Callers that tell failures by their status show no other text than that of a job.
    const isTold = signal !== undefined || !tool.refusedWith
    return job.status === 'failed' && isTold ? { result: refusal(job.error ?? '') } : { job }
  }
  try {
    return { result: await run({ signal: signal ?? new AbortController().signal, progress: () => {} }) }
  } catch (error) {
    return { result: refusal(messageOf(error)) }
  }
}

/** What `run` gives, as its callers get it. */
export const resultOf = (answer: object): ToolResult =>
  'text' in answer && 'json' in answer ? (answer as ToolResult) : { json: answer }
