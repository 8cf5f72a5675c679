/*
 * Turns the answers of several checks into one label and one warning for a saved output.
 * outputFreshness first needs a current answer about the boards, since that decides whether the
 * rules for a member, for an assembly's own files or for a single board apply. Those rules pick
 * the check by the output's path, and files without a special path or video check fall through to
 * their recorded inputs. The wording for loading and failure is chosen in judged, while each
 * caller works out the warning, because they differ in whether an outdated answer may still warn.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { BOARD_MODEL_PATH, CASE_BASE_PATH, PCB_SVG_PATH } from '@orvenix/model/project-files'
import {
  assemblyModelNeedsReview,
  assemblyModelSummaryLabel,
  type AssemblyModelSummary,
} from '../../../data/inspections/assembly-summaries.ts'
import type { BoardModelState, PcbPreviewState } from '../../../data/inspections/board-revisions.ts'
import {
  outputInputsNeedReview,
  outputRevisionLabel,
  type OutputRevisionResult,
} from '../../../data/inspections/output-revisions.ts'
import { caseNeedsReview, type PrintedCaseState } from '../../../data/inspections/printed-case.ts'
import { certain, type Check } from '../../../data/accessors/certain.ts'
import { type VideoInputState, videoInputsNeedReview } from '../../../data/inspections/video-check.ts'
import { videoInputLabel } from '../../mechanical/video/video.ts'
import type { SavedOutput } from './saved-outputs.ts'

/** What is known of an output's sources. */
export interface Freshness {
  label: string
  /** Somebody should look at it. */
  warning: boolean
  /** It is being asked, so that the warning isn't the last word. */
  checking?: boolean
}

/** Everything that has been asked about a project's outputs. */
export interface OutputChecks {
  /**
   * Judged before all others: while it loads or has failed, no other check is looked at.
   */
  boards: Check<ProjectBoardSources>
  /**
   * Counts for a single board's model and drawing: if false, both warn of a missing source
   * whatever their checks say.
   */
  hasPcb: boolean
  /** Of a single board. */
  model: Check<BoardModelState>
  drawing: Check<PcbPreviewState>
  enclosure: Check<PrintedCaseState>
  /** Of an assembly's members; the drawings by the id of their board. */
  memberModels: Check<AssemblyModelSummary[]>
  /**
   * A board without an entry counts as not asked, which gives “Source unverified”.
   */
  memberDrawings: ReadonlyMap<string, Check<PcbPreviewState>>
  /** By path. */
  videos: ReadonlyMap<string, Check<VideoInputState>>
  /** By path: what each output's own receipt says. */
  recorded: ReadonlyMap<string, Check<OutputRevisionResult>>
}

/**
 * A full Record, so a new state doesn't compile until it has a label.
 */
const DRAWING_LABELS: Record<PcbPreviewState, string> = {
  'missing-source': 'PCB source missing · Saved output',
  'missing-artifact': 'Saved preview file missing',
  'source-changed': 'PCB changed · Review preview',
  'artifact-changed': 'Preview changed · Source unverified',
  'matches-source': 'Preview matches saved PCB',
  untracked: 'Source unverified',
}

const MODEL_LABELS: Record<BoardModelState, string> = {
  'missing-source': DRAWING_LABELS['missing-source'],
  'missing-artifact': 'Saved model file missing',
  'source-changed': 'PCB changed · Review model',
  'artifact-changed': 'Model changed · Source unverified',
  'source-unchanged': 'PCB unchanged · Model dependencies unverified',
  untracked: 'Source unverified',
}

/**
 * Partial on purpose: a state without a label, such as 'missing-pcb', becomes “Case source
 * unverified” in rootFreshness.
 */
const CASE_LABELS: Partial<Record<PrintedCaseState, string>> = {
  changed: 'PCB changed · Review case',
  fits: 'PCB changed · Case still fits',
  'artifact-changed': 'Case changed · Source unverified',
  unchanged: 'Case source unchanged · Fit unverified',
}

/**
 * No answer and 'untracked' prove nothing, so they don't warn. Any state not named here does,
 * including one added later.
 */
const isOutdated = (state?: PcbPreviewState | BoardModelState) =>
  state !== undefined && state !== 'untracked' && state !== 'matches-source' && state !== 'source-unchanged'

/**
 * The warning is passed through unchanged, even while loading or after a failure. A model last
 * known as 'source-changed' and asked again gives “Checking model source…” with the warning still
 * on.
 */
function judged<Answer>(
  { data, isFetching, isError }: Check<Answer>,
  [loading, failed]: [string, string],
  labelOf: (answer: Answer | undefined) => string,
  warning: boolean,
): Freshness {
  // Comes before the error, so a failed check that is being retried shows as loading.
  if (isFetching) return { label: loading, warning, checking: true }
  return { label: isError ? failed : labelOf(data), warning }
}

/**
 * Without an answer the state defaults to 'untracked'; without a PCB the state is ignored.
 */
const drawingFreshness = (check: Check<PcbPreviewState>, warning: boolean, hasPcb = true) =>
  judged(
    check,
    ['Checking preview source…', 'Preview source check unavailable'],
    (state = 'untracked') => DRAWING_LABELS[hasPcb ? state : 'missing-source'],
    warning,
  )

/**
 * Loading text first, then failure text. Without the annotation this would be a string[] and not
 * fit the pair that judged takes.
 */
const MODEL_CHECK: [string, string] = ['Checking model source…', 'Model source check unavailable']
const VIDEO_CHECK: [string, string] = ['Checking video inputs…', 'Video inputs could not be checked']

/** Whether an output still fits what it was made from, or why nothing can be said. */
export function outputFreshness(output: SavedOutput, checks: OutputChecks): Freshness {
  const { boards } = checks
  // Has to come before the next line, where a failure without data would read as still being
  // checked.
  if (boards.isError) return { label: 'Board source check unavailable', warning: false }
  // Old board data isn't used during a new check, as the mode or a member's status may be about to
  // change.
  if (!boards.data || boards.isFetching) return { label: 'Checking board source…', warning: false, checking: true }
  // Comes before the mode is tested, so just the outputs that no member owns get the general label
  // below.
  if (output.sourceId !== undefined) return memberFreshness(output.path, output.sourceId, boards.data, checks)
  if (boards.data.mode === 'assembly') return { label: 'Project output · Source unverified', warning: false }
  return rootFreshness(output.path, checks)
}

function memberFreshness(
  path: string,
  sourceId: string,
  { sources }: ProjectBoardSources,
  { memberModels, memberDrawings, videos, recorded }: OutputChecks,
): Freshness {
  // An id that isn't among the sources passes this test and is judged by its checks.
  if (sources.find(({ source }) => source.id === sourceId)?.status === 'missing') {
    return { label: DRAWING_LABELS['missing-source'], warning: true }
  }
  // Compared by ending, because the path includes the member's directory, as in
  // 'a/renders/board.glb'.
  if (isAt(path, BOARD_MODEL_PATH)) {
    const summary = memberModels.data?.find((model) => model.sourceId === sourceId)
    // One check answers for all members. The label may use an old summary, but the warning waits
    // until the whole answer is certain.
    const needsReview = certain(memberModels) !== undefined && assemblyModelNeedsReview(summary)
    return judged(memberModels, MODEL_CHECK, () => assemblyModelSummaryLabel(summary), needsReview)
  }
  if (isAt(path, PCB_SVG_PATH)) {
    const check = memberDrawings.get(sourceId) ?? NOT_ASKED
    return drawingFreshness(check, isOutdated(certain(check)))
  }
  const video = videos.get(path)
  // Reads the data directly, so a failed check that still holds 'inputs-changed' goes on warning.
  if (video) return judged(video, VIDEO_CHECK, videoInputLabel, videoInputsNeedReview(video.data))
  return recordedFreshness(recorded.get(path))
}

/**
 * Paths are compared exactly, since a single board lies at the root of the project.
 */
function rootFreshness(path: string, { hasPcb, model, drawing, enclosure, videos, recorded }: OutputChecks): Freshness {
  if (path === BOARD_MODEL_PATH) {
    const labelOf = (state: BoardModelState = 'untracked') => MODEL_LABELS[hasPcb ? state : 'missing-source']
    // Uses the data even while it is fetched again, so a known warning stays on during the new
    // check.
    return judged(model, MODEL_CHECK, labelOf, !hasPcb || isOutdated(model.data))
  }
  if (path === PCB_SVG_PATH) {
    return drawingFreshness(drawing, !hasPcb || isOutdated(drawing.data), hasPcb)
  }
  if (path === CASE_BASE_PATH) {
    return judged(
      enclosure,
      ['Checking case source…', 'Case source check unavailable'],
      (state) => (state && CASE_LABELS[state]) ?? 'Case source unverified',
      caseNeedsReview(enclosure.data),
    )
  }
  const video = videos.get(path)
  // A video not asked about yet shows as being checked, and an uncertain answer doesn't warn.
  if (video) return judged(notYet(video), VIDEO_CHECK, videoInputLabel, videoInputsNeedReview(certain(video)))
  return recordedFreshness(recorded.get(path))
}

/**
 * No check at all gives the label for an unchecked source; a check without an answer or error
 * counts as under way.
 */
function recordedFreshness(check: Check<OutputRevisionResult> | undefined): Freshness {
  if (!check) return { label: outputRevisionLabel(), warning: false }
  return judged(
    notYet(check),
    ['Checking recorded inputs…', 'Output source check unavailable'],
    outputRevisionLabel,
    outputInputsNeedReview(certain(check)),
  )
}

/**
 * Check<never> can stand in for a check of any answer type, because it holds no data.
 */
const NOT_ASKED: Check<never> = { isFetching: false, isError: false }

/** Counts a question that hasn't been asked so far as under way. */
const notYet = <Answer>(check: Check<Answer>): Check<Answer> =>
  check.data === undefined && !check.isError ? { ...check, isFetching: true } : check

/** Whether the file is this one of its board. */
export const isAt = (path: string, file: string): boolean => path === file || path.endsWith(`/${file}`)
