/*
 * Finds which outputs a project with one board has saved, asks for each how it stands to its
 * source, and returns status, warning and raw state together. The file list decides first: it
 * switches the checks on and tells the standings whether their file exists. The answers then pass
 * through `useSteady` before they become texts, while the `state` fields keep the data as it came.
 */
import {
  BOARD_MODEL_PATH,
  DRC_REPORT_PATH,
  ENCLOSURE_PATH,
  ERC_REPORT_PATH,
  PCB_PATH,
  PCB_SVG_PATH,
  SCHEMATIC_PATH,
} from '@orvenix/model/project-files'
import type { FileEntry } from '@orvenix/model/projects'
import { PRODUCT_VIDEO_PATHS } from '@orvenix/model/receipts'
import { CheckProof, comparesSchematic } from '@orvenix/model/standing'
import { certain } from '../../../data/accessors/certain.ts'
import { useProjectOrder } from '../../../data/accessors/project-order.ts'
import { useProjectJson } from '../../../data/accessors/projects.ts'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import {
  useBoardModelRevision,
  useEnclosureSourceRevision,
  useOutputRevisions,
  usePcbCheckRevision,
  usePcbPreviewRevision,
  useVideoInputRevision,
} from '../../../data/inspections/inspections.ts'
import { videoInputLabel } from '../../mechanical/video/video.ts'
import { overviewBoardImages } from '../../widgets/board-images.ts'
import {
  drawingStanding,
  drcStanding,
  enclosureStanding,
  ercStanding,
  imageStanding,
  modelStanding,
  videoStanding,
} from './single-board-status.ts'
import { NOT_ASKED } from './standing.ts'
import { useSteady } from './steady.ts'

/** What was made from a project's one board, and how each of it stands to the board as it is now. */
export function useSavedFiles(projectId: string, files: readonly FileEntry[], scopeReady: boolean) {
  const has = (path: string) => files.some((file) => file.path === path)
  const hasPcb = has(PCB_PATH)
  // The first top view or render counts; images of other kinds are passed over.
  const image = overviewBoardImages(files).find(({ kind }) => kind === 'top' || kind === 'render')?.path
  // Goes through the known paths, not the files: with several videos saved, the order in
  // PRODUCT_VIDEO_PATHS decides.
  const video = Object.values(PRODUCT_VIDEO_PATHS).find(has)
  const hasDrawing = has(PCB_SVG_PATH)
  const hasModel = has(BOARD_MODEL_PATH)
  const hasEnclosure = has(ENCLOSURE_PATH)
  const hasReport = has(DRC_REPORT_PATH)

  const drawing = usePcbPreviewRevision(projectId, { enabled: hasDrawing })
  const model = useBoardModelRevision(projectId, { enabled: hasModel })
  const enclosure = useEnclosureSourceRevision(projectId, { enabled: hasEnclosure })
  const drc = usePcbCheckRevision(projectId, { enabled: hasReport })
  // The hook has to be called on each render, so a missing report is told by a null path.
  const report = useProjectJson(projectId, hasReport ? DRC_REPORT_PATH : null)
  const order = useProjectOrder(projectId)
  const videoInputs = useVideoInputRevision(projectId, video)
  const imageTargets = image ? [{ path: image, board: rootBoard(projectId) }] : []
  const [imageInputs = NOT_ASKED] = useOutputRevisions(projectId, imageTargets, { enabled: scopeReady })
  const asked = [drawing, model, enclosure, drc, order, videoInputs]
  // Steadied as one group: once the group has been asking for long, each check still at work shows
  // it.
  const steady = useSteady([...asked, imageInputs])
  // `isCompared` needs an unchanged PCB and a report that covers the schematic; `safeParse` yields
  // undefined instead of throwing if the report is absent or malformed. The drawing's `state` is
  // dropped without its file, so nothing can call a missing drawing generated from the PCB.
  // `inPreview` looks only at error and data, so a running recheck does not change it.
  return {
    hasPcb,
    hasSchematic: has(SCHEMATIC_PATH),
    isCompared:
      certain(steady(drc)) === 'source-unchanged' && comparesSchematic(CheckProof.safeParse(report.data).data),
    drawing: {
      state: hasDrawing ? drawing.data : undefined,
      ...drawingStanding(steady(drawing), { hasPcb, hasFile: hasDrawing }),
    },
    model: { state: model.data, ...modelStanding(steady(model), { hasPcb, hasFile: hasModel }) },
    image: image && { path: image, ...imageStanding(steady(imageInputs), scopeReady, hasPcb) },
    video: video && {
      path: video,
      state: videoInputs.data,
      ...videoStanding(steady(videoInputs)),
      inPreview: videoInputs.isError ? 'Video inputs could not be checked' : videoInputLabel(videoInputs.data),
    },
    enclosure: hasEnclosure && enclosureStanding(steady(enclosure)),
    drc: { state: drc.data, ...drcStanding(steady(drc), { hasPcb, hasFile: hasReport }) },
    erc: ercStanding(steady(order), has(ERC_REPORT_PATH)),
    hasFindings: order.data?.checks.drc === 'fail',
    recheck() {
      // A check that is not enabled is left alone: without its file there is nothing to compare.
      for (const query of asked) if (query.isEnabled) void query.refetch()
    },
  }
}
