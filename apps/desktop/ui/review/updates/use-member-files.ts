/*
 * Gathers the saved model, DRC report, image and video of the one board on show in an assembly,
 * each with a status and a warning. The row leads to the declared source and the board; these lead
 * to the paths and to the entries in the summaries. Model and DRC answers are handed in by the
 * caller, while image and video are asked about here. `standing` puts one common text over all of
 * them when nothing can be said.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { PRODUCT_VIDEO_PATHS } from '@orvenix/model/receipts'
import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { FileEntry } from '@orvenix/model/projects'
import { certain, type Check } from '../../../data/accessors/certain.ts'
import { boardPath } from '../../../data/connection/board-ref.ts'
import { memberBoard } from '../../../data/inspections/assembly.ts'
import {
  assemblyCheckNeedsReview,
  assemblyCheckSummaryLabel,
  type AssemblyCheckSummary,
  assemblyModelNeedsReview,
  assemblyModelSummaryLabel,
  type AssemblyModelSummary,
  checkReportName,
} from '../../../data/inspections/assembly-summaries.ts'
import { useOutputRevisions, useVideoInputRevision } from '../../../data/inspections/inspections.ts'
import { outputInputsNeedReview, outputRevisionLabel } from '../../../data/inspections/output-revisions.ts'
import { videoInputsNeedReview } from '../../../data/inspections/video-check.ts'
import { videoInputLabel } from '../../mechanical/video/video.ts'
import { overviewBoardImages } from '../../widgets/board-images.ts'
import type { AssemblyReviewRow } from './assembly-review-rows.ts'
import { NOT_ASKED, type Standing, told } from './standing.ts'
import { useSteady } from './steady.ts'

interface Given {
  projectId: string
  data: ProjectBoardSources
  files: readonly FileEntry[]
  /** The board on show, if it is one. */
  row: AssemblyReviewRow | undefined
  models: Check<AssemblyModelSummary[]>
  checks: Check<AssemblyCheckSummary[]>
  /** Nothing can be said of any board now. */
  unavailable: boolean
}

/** What was made from one board of an assembly, and how each of it stands to the board as it is now. */
export function useMemberFiles({ projectId, data, files, row, models, checks, unavailable }: Given) {
  const source = data.sources.find((declared) => declared.source.id === row?.sourceId)
  // Stays undefined for a row without a board. The hooks below still run then, with no targets and
  // no video path, since React needs the same hooks on every render.
  const board = row?.board && memberBoard(data, row.board)
  const has = (path: string) => files.some((file) => file.path === path)
  const image =
    board &&
    overviewBoardImages(files, { sources: data.sources, sourceId: row.sourceId }).find(
      ({ kind }) => kind === 'top' || kind === 'render',
    )
  const videoPaths = board ? Object.values(PRODUCT_VIDEO_PATHS).map((path) => boardPath(board, path)) : []
  // If several videos of this board are saved, the first in `files` wins, not the first in
  // PRODUCT_VIDEO_PATHS.
  const video = files.find(({ path }) => videoPaths.includes(path))?.path

  const targets = board && image ? [{ path: image.path, board }] : []
  const [imageQuery] = useOutputRevisions(projectId, targets, { enabled: !unavailable })
  // Without an image there is no target and so no query. NOT_ASKED fills the gap, so that
  // `useSteady` and `told` need no case for undefined.
  const imageInputs = imageQuery ?? NOT_ASKED
  const videoInputs = useVideoInputRevision(projectId, video)
  // Only these two are steadied here; `models` and `checks` are used as they come.
  const steady = useSteady([imageInputs, videoInputs])

  // The status is a function so that no label is worked out when the check is unavailable. The
  // warning is passed on even then.
  const standing = (status: () => string, warning: boolean): Standing => ({
    status: unavailable ? 'Source check unavailable' : status(),
    warning,
  })
  // Here and for the DRC the data is read without `certain`, so the warning of the last result
  // stands while a new one is on its way.
  const model = models.data?.find(({ sourceId }) => sourceId === row?.sourceId)
  const drc = checks.data?.find(({ sourceId }) => sourceId === row?.sourceId)
  // `isCompared` needs a certain answer, an unchanged PCB, a report that covers the schematic, and
  // checks that are available. The DRC also warns for its findings: 'source-unchanged' with a
  // `findingCount` of 2 gives true, and an absent count is taken as 0.
  return {
    source,
    hasSchematic: Boolean(board && (source?.schematicPath || has(boardPath(board, SCHEMATIC_PATH)))),
    isCompared:
      certain(checks) !== undefined && drc?.state === 'source-unchanged' && drc.comparesSchematic && !unavailable,
    /** What the saved report is about; undefined without one. */
    report: drc && drc.state !== 'missing-report' && drc.state !== 'unavailable' ? checkReportName(drc) : undefined,
    model: standing(
      () =>
        told(models, ['Checking model source…', 'Could not check model source'], () =>
          model?.state === 'source-unchanged' ? 'PCB unchanged since export' : assemblyModelSummaryLabel(model),
        ),
      assemblyModelNeedsReview(model),
    ),
    drc: standing(
      () =>
        told(checks, ['Checking PCB report…', 'Could not check saved report'], () => assemblyCheckSummaryLabel(drc)),
      assemblyCheckNeedsReview(drc) || (drc?.findingCount ?? 0) > 0,
    ),
    image: image && {
      ...image,
      ...standing(
        () =>
          told(
            steady(imageInputs),
            ['Checking recorded image inputs…', 'Image source check unavailable'],
            outputRevisionLabel,
          ),
        outputInputsNeedReview(imageInputs.data),
      ),
    },
    video: video && {
      path: video,
      state: videoInputs.data,
      ...standing(
        () =>
          told(steady(videoInputs), ['Checking video inputs…', 'Video inputs could not be checked'], videoInputLabel),
        videoInputsNeedReview(videoInputs.data),
      ),
    },
    // Covers image and video only. The summaries of models and checks belong to the caller, who
    // has to ask for them again itself.
    recheck() {
      void imageQuery?.refetch()
      if (video) void videoInputs.refetch()
    },
  }
}
