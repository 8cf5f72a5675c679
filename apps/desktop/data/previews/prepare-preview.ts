import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { BOARD_LAYERS_PATH, BoardLayers } from '@orvenix/model/board-layers'
import { BOARD_MODEL_PATH, PCB_PATH, PCB_SVG_PATH, SCHEMATIC_SVG_PATH } from '@orvenix/model/project-files'
import { boardArguments, boardPath, type BoardRef } from '../connection/board-ref.ts'
import type { CoreClient } from '../connection/client.ts'
import { type PreviewKind, respectPreviewTrash } from '../connection/preview-cache.ts'
import { inspectPcbPreviewRevision } from '../inspections/board-revisions.ts'
import { InspectedFiles, parseReceipt } from '../inspections/inspected-files.ts'
import type { FileReader } from '../inspections/seen-project.ts'
import {
  captureAssemblySchematicInspection,
  inspectSchematicPreview,
  type SchematicPreviewInspection,
} from '../inspections/schematic-inspection.ts'
import { runTool } from '../connection/run-tool.ts'
import { acceptedResult } from '../inspections/tool-reply.ts'
import { type LivePreviewModel, loadProgressiveBoardModel } from './board-model.ts'

/** What each kind of preview gives. */
export interface PreviewResults {
  pcb: { svg: string }
  /** The drawing of the first sheet, and all sheets. */
  schematic: { svg: string; sheets: SchematicPreviewInspection['sheets'] }
  layers: { layers: BoardLayers }
  model: { model: LivePreviewModel }
}

/** The file whose presence tells that there is a preview. */
export const ARTIFACTS: Record<PreviewKind, string> = {
  pcb: PCB_SVG_PATH,
  schematic: SCHEMATIC_SVG_PATH,
  layers: BOARD_LAYERS_PATH,
  model: BOARD_MODEL_PATH,
}

/** The sources have been saved again meanwhile: the preview of those is the next to be made. */
export class OvertakenError extends Error {
  override readonly name = 'OvertakenError'
}

interface PreviewJob {
  client: CoreClient
  board: BoardRef
  /** The SHA-256 of each source by its path, as the preview is to show it. */
  sources: Record<string, string>
  signal: AbortSignal
  /** The saved picture is wanted as it is, also of an earlier board. */
  isKept?: boolean
  isOnline: boolean
  /** The model that views have already. */
  shownModel: () => LivePreviewModel | undefined
  /** Shows a model that isn't complete yet. */
  showLocal: (model: LivePreviewModel) => void
  /** When tools have run. `since` is when the last one ended, in milliseconds since 1970: it may have written files. */
  onOutputs: (since: number) => void
}

/** Gives the saved preview of a board, and has it made first unless it is there and belongs to the sources as they are. */
export async function preparePreview<Kind extends PreviewKind>(
  kind: Kind,
  job: PreviewJob,
): Promise<PreviewResults[Kind]> {
  const { client, board, sources, signal } = job
  const { projectId } = board
  signal.throwIfAborted()
  const refuseOthers = async () => {
    const saved = Object.entries(sources).map(([path, sha256]) => ({ path, sha256 }))
    if ((await InspectedFiles.of(client, projectId).doubtsAbout({ sources: saved })).length > 0) {
      throw new OvertakenError('Source changed; preparing the latest saved version.')
    }
  }
  await refuseOthers()

  let ranAt: number | undefined
  const render = async (tool: string, options: object): Promise<void> => {
    signal.throwIfAborted()
    if (kind !== 'layers' && ranAt === undefined) {
      const artifact = boardPath(board, ARTIFACTS[kind])
      const isMissing = (await InspectedFiles.of(client, projectId).digest(artifact)) === null
      if (isMissing) await respectPreviewTrash(client, projectId, artifact)
      signal.throwIfAborted()
    }
    await runPreviewTool(client, tool, { ...boardArguments(board), ...options })
    ranAt = Date.now()
  }
  try {
    const preview = await PREPARE[kind]({ ...job, pcbSha256: sources[boardPath(board, PCB_PATH)] ?? '', render })
    signal.throwIfAborted()
    return preview
  } catch (error) {
    if (!signal.aborted) await refuseOthers() // the core service has given up a board that nobody has any more
    throw error
  } finally {
    if (ranAt !== undefined) job.onOutputs(ranAt)
  }
}

interface Preparation extends PreviewJob {
  pcbSha256: string
  render: (tool: string, options: object) => Promise<void>
}

const PREPARE: { [Kind in PreviewKind]: (preparation: Preparation) => Promise<PreviewResults[Kind]> } = {
  async pcb({ client, board, pcbSha256, isKept, render }) {
    const { projectId, directory } = board
    const isReady =
      isKept || (await inspectPcbPreviewRevision(client, projectId, directory, pcbSha256)) === 'matches-source'
    if (!isReady) await render('render_pcb_svg', { expectedSourceSha256: pcbSha256 })
    return { svg: await client.readFile(projectId, boardPath(board, PCB_SVG_PATH)) }
  },

  async schematic(preparation) {
    const { client, board, render } = preparation
    const { projectId, selection } = board
    const inspect = () => inspectSchematicPreview(client, projectId, selection ?? null)
    let found = await inspect()
    if (found.state !== 'source-unchanged' || !found.svg?.includes(CIRCUIT_VIEW)) {
      await render('render_schematic_svg', {
        circuit: true,
        automaticPreview: true,
        ...(selection && { expectedHierarchyRevision: await wholeHierarchy(client, projectId, selection) }),
      })
      found = await inspect()
    }
    const { state, svg, sheets } = found
    if (state !== 'source-unchanged' || !svg) throw new Error('Schematic changed while preparing its preview.')
    return { svg, sheets }
  },

  async layers({ client, board, pcbSha256, render }) {
    const read = () => readBoardLayers(client, board)
    let layers = await read()
    if (!layers) {
      await render('render_board_layers', { expectedSourceSha256: pcbSha256 })
      layers = await read()
    }
    if (!layers) throw new Error('Layers changed during preview preparation.')
    return { layers }
  },

  async model({ render, shownModel, showLocal, signal, ...request }) {
    const withKnownBlob = (model: LivePreviewModel): LivePreviewModel => {
      const shown = shownModel()
      return shown?.digest === model.digest ? { ...model, blob: shown.blob } : model
    }
    const model = await loadProgressiveBoardModel({
      ...request,
      render: (options) => render('render_glb', { expectedSourceSha256: request.pcbSha256, ...options }),
      showLocal(local) {
        signal.throwIfAborted()
        showLocal(withKnownBlob(local))
      },
    })
    return { model: withKnownBlob(model) }
  },
}

/** Marks a drawing without its sheet's frame. */
const CIRCUIT_VIEW = 'data-tallvine-schematic-view="circuit'

/** The revision of a member's schematic, which has to have all its sheets. */
async function wholeHierarchy(client: CoreClient, projectId: string, board: BoardSourceSelection): Promise<string> {
  const result = await runPreviewTool(client, 'schematic_inspect', { projectId, board, detail: 'summary' })
  const { hierarchy } = captureAssemblySchematicInspection(result, projectId, board)
  if (!hierarchy.complete) {
    throw new Error('A referenced schematic sheet is missing. Restore it to prepare the preview.')
  }
  return hierarchy.aggregateRevision
}

const runPreviewTool = async (client: CoreClient, name: string, args: object): Promise<unknown> =>
  acceptedResult(await runTool(client, name, args, 'Preview preparation stopped.'), 'Preview preparation failed.')

/** The saved layers, if they are those of the board as it is. */
async function readBoardLayers(client: FileReader, { projectId, directory }: BoardRef): Promise<BoardLayers | null> {
  const files = InspectedFiles.of(client, projectId).in(directory)
  const layers = parseReceipt(BoardLayers, await files.text(BOARD_LAYERS_PATH))
  const sources = layers ? [{ path: PCB_PATH, sha256: layers.sourceSha256 }] : []
  return (await files.doubtsAbout({ sources })).length > 0 ? null : layers
}
