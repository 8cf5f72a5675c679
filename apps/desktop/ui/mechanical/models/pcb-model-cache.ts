import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import { PcbDisplay, PcbReadiness } from '@orvenix/model/pcb-display'
import type { MechanicalCore } from '../../../data/accessors/mechanical.ts'
import { immediateToolResult, runTool } from '../../../data/connection/run-tool.ts'
import { acceptedResult, isRefusal } from '../../../data/inspections/tool-reply.ts'

/** A board with the shapes of its parts, as KiCad draws it. */
export interface PcbDisplayModel extends PcbDisplay {
  /** A GLB file. The same board at the same revision has the same bytes as long as it is remembered. */
  data: ArrayBuffer
}

/** A board file at the revision that a model is wanted of. */
export interface BoardRequest {
  path: string
  pcbRevision: string
}

/** By the path of the board's file. */
export type PcbModelSet = Readonly<Record<string, PcbDisplayModel>>

const OTHER = 'PCB model does not match this design. Refresh and try again.'

const MODEL_MAX_BYTES = 50 * 1024 * 1024
const CACHE_MAX_MODELS = 20
const CACHE_MAX_BYTES = 160 * 1024 * 1024

interface Entry {
  load: Promise<PcbDisplayModel>
  /** In bytes, once it is loaded. */
  size?: number
}

/** Of the whole page, the oldest first. */
const entries = new Map<string, Entry>()

/** The model of a board. Whoever asks for the same one shares it; `refresh` has it made anew. */
export function loadPcbDisplay(
  core: MechanicalCore,
  projectId: string,
  board: BoardRequest,
  refresh = false,
): Promise<PcbDisplayModel> {
  const key = JSON.stringify([core.baseUrl, projectId, board.path, board.pcbRevision])
  const known = entries.get(key)
  if (known && !refresh) {
    remember(key, known)
    return known.load
  }
  const entry: Entry = { load: makeModel(core, projectId, board, refresh) }
  entries.set(key, entry)
  trim()
  entry.load.then(
    ({ data }) => {
      if (entries.get(key) !== entry) return
      entry.size = data.byteLength
      trim()
    },
    () => {
      if (entries.get(key) !== entry) return
      entries.delete(key)
      if (known?.size !== undefined) remember(key, known)
    },
  )
  return entry.load
}

/** As the newest one. */
function remember(key: string, entry: Entry): void {
  entries.delete(key)
  entries.set(key, entry)
  trim()
}

function trim(): void {
  let bytes = 0
  for (const { size = 0 } of entries.values()) bytes += size
  for (const [key, { size = 0 }] of entries) {
    if (entries.size <= CACHE_MAX_MODELS && bytes <= CACHE_MAX_BYTES) return
    entries.delete(key)
    bytes -= size
  }
}

async function makeModel(
  core: MechanicalCore,
  projectId: string,
  { path, pcbRevision }: BoardRequest,
  refresh: boolean,
): Promise<PcbDisplayModel> {
  const args = { projectId, boardPath: path, expectedPcbRevision: pcbRevision, ...(refresh && { refresh }) }
  const answer = acceptedResult(await runTool(core, 'render_pcb_display', args, 'PCB model generation failed.'), OTHER)
  const display = PcbDisplay.safeParse(record(answer)?.['json']).data
  if (display?.pcbRevision !== pcbRevision) throw new Error(OTHER)
  const file = await core.readFileBlob(projectId, display.modelPath)
  if (file.size > MODEL_MAX_BYTES) throw new Error('PCB model exceeds the 50 MB viewer limit.')
  return { ...display, data: await file.arrayBuffer() }
}

export interface PcbModelSnapshot {
  projectId: string
  models: PcbModelSet
}

/** Those models of a snapshot that still show the boards as they are asked for. */
export function currentPcbDisplays(
  snapshot: PcbModelSnapshot | null,
  projectId: string,
  boards: readonly BoardRequest[],
): PcbModelSet {
  if (snapshot?.projectId !== projectId) return {}
  return Object.fromEntries(
    boards.flatMap(({ path, pcbRevision }) => {
      const model = snapshot.models[path]
      return model?.pcbRevision === pcbRevision ? [[path, model]] : []
    }),
  )
}

interface RefreshOptions {
  previous: PcbModelSnapshot | null
  /** Has even those made anew that are there. */
  refresh: boolean
  signal: AbortSignal
  /** Gets the models there are, and a line for each board that has failed. */
  publish: (models: PcbModelSet, error: string) => void
}

/** Loads the models of all boards, one after another, and tells of each. */
export async function refreshPcbDisplays(
  core: MechanicalCore,
  projectId: string,
  boards: readonly BoardRequest[],
  { previous, refresh, signal, publish }: RefreshOptions,
): Promise<void> {
  let models = currentPcbDisplays(previous, projectId, boards)
  const errors: string[] = []
  publish(models, '')
  for (const board of boards) {
    if (signal.aborted) return
    if (models[board.path] && !refresh) continue
    try {
      models = { ...models, [board.path]: await loadPcbDisplay(core, projectId, board, refresh) }
    } catch (error) {
      const kept = models[board.path] ? ' Keeping the loaded model for this PCB revision.' : ''
      errors.push(`${board.path}: ${messageOf(error)}${kept}`)
    }
    if (signal.aborted) return
    publish(models, errors.join('\n'))
  }
}

/** What "render_pcb_readiness" has answered. */
export function pcbReadinessResult(reply: unknown): PcbReadiness {
  const answer = immediateToolResult(reply)
  const readiness = isRefusal(answer) ? undefined : PcbReadiness.safeParse(record(answer)?.['json']).data
  if (readiness) return readiness
  throw new Error('Setup check unavailable. Refresh to retry; board exports are checked separately.')
}
