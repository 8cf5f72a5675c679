import { directoryPrefix } from '@orvenix/common/project-paths'
import { mapWithLimit } from '@orvenix/common/tasks'
import { BOARD_MODEL_PATH, PCB_SVG_PATH } from '@orvenix/model/project-files'
import type { ProjectShareSnapshot, SharedBoard } from '@orvenix/model/sharing'
import { logError } from '../base/log-error.ts'
import { paintDrawing } from '../heavy/paint-drawing.ts'
import { boardStates } from '../design/project-status.ts'
import type { ReadableProject } from '../projects/project.ts'

/** A board as a page shows it. */
export interface ShownBoard {
  /** Without its pictures. */
  state: SharedBoard
  /** A PNG picture of the PCB. */
  preview?: Buffer | undefined
  /** A 3D model as GLB. */
  model?: Buffer | undefined
}

/** What a page shows. */
export interface ShownProject {
  name: string
  capturedAt: string
  boards: ShownBoard[]
}

const MiB = 2 ** 20
/** As Base64 it just fits into a `SharedBoard`. */
const MOST_OF_MODEL = 10.5 * MiB
/** Ten times that of a large board. To draw more than this takes minutes and all memory, also where somebody meant it to. */
const MOST_OF_DRAWING = 16 * MiB
/** As Base64 all pictures and models together fit into a snapshot. */
const MOST_OF_ALL = 20.9 * MiB
const DRAWN_AT_ONCE = 2

/** Tells of each further file whether it still fits into a snapshot. */
export function snapshotRoom(): (size: number) => boolean {
  let room = MOST_OF_ALL
  return (size) => {
    const fits = size > 0 && size <= room
    if (fits) room -= size
    return fits
  }
}

/**
 * What a page of the project would show: pictures and models as they are saved, each with what is known of it. Where there is
 * no room for all of them, pictures come first.
 */
export async function showProject(
  project: ReadableProject,
  name: string,
  isWanted: (sourceId: string) => boolean = () => true,
): Promise<ShownBoard[]> {
  const takeRoom = snapshotRoom()
  const wanted = (await boardStates(project, name)).filter(({ state }) => isWanted(state.id))
  const boards = await mapWithLimit(wanted, DRAWN_AT_ONCE, async ({ found, state }) => {
    const { source } = found
    if (source.location !== 'project' || state.sourceState === 'unavailable') return { state }
    const prefix = directoryPrefix(source.directory)
    const drawing = await project.find(prefix + PCB_SVG_PATH)
    const isDrawable = drawing !== undefined && drawing.stats.size <= MOST_OF_DRAWING
    const picture = isDrawable ? await pictureOf(await project.read(prefix + PCB_SVG_PATH)) : undefined
    const preview = picture && takeRoom(picture.length) ? picture : undefined
    return { state, preview, modelPath: prefix + BOARD_MODEL_PATH }
  })
  const shown: ShownBoard[] = []
  for (const { state, preview, modelPath } of boards) {
    const size = (modelPath && (await project.find(modelPath))?.stats.size) || 0
    const model = modelPath && size <= MOST_OF_MODEL && takeRoom(size) ? await project.read(modelPath) : undefined
    shown.push({ state, preview, model })
  }
  return shown
}

/** A drawing that somebody has damaged is left out, as one that isn't there. */
const pictureOf = (drawing: Buffer): Promise<Buffer | undefined> =>
  paintDrawing(drawing).catch((error: unknown) => {
    logError(error)
    return undefined
  })

/** The record in which boards travel with their pictures. `textOf` gives what stands for a picture or a model. */
export const snapshotWith = (
  { name, capturedAt, boards }: ShownProject,
  textOf: (file: Buffer) => string,
): ProjectShareSnapshot => ({
  schema: 'tallvine.project-share.v1',
  name: name.slice(0, 120),
  capturedAt,
  boards: boards.map(({ state, preview, model }) => ({
    ...state,
    preview: preview ? { contentType: 'image/png', dataBase64: textOf(preview) } : null,
    model: model ? { contentType: 'model/gltf-binary', dataBase64: textOf(model) } : null,
  })),
})
