/*
 * Turns the state of a source check into the words and the warning for one saved output of a
 * single-board project. Outputs made from the PCB share one function, which is set up with their
 * words and then called with the check and two file flags; enclosure, ERC report, image and video
 * have their own. Texts go through `told`, so a running or failed check hides the state. The
 * warnings, save that for ERC, read the data directly and so outlast a recheck.
 */
import type { OrderReadiness } from '@orvenix/model/orders'
import { certain, type Check } from '../../../data/accessors/certain.ts'
import type { BoardModelState, PcbPreviewState } from '../../../data/inspections/board-revisions.ts'
import type { PcbCheckState } from '../../../data/inspections/check-state.ts'
import {
  outputInputsNeedReview,
  outputRevisionLabel,
  type OutputRevisionResult,
} from '../../../data/inspections/output-revisions.ts'
import { caseNeedsReview, type PrintedCaseState } from '../../../data/inspections/printed-case.ts'
import { type VideoInputState, videoInputsNeedReview } from '../../../data/inspections/video-check.ts'
import { videoInputLabel } from '../../mechanical/video/video.ts'
import { type Standing, told } from './standing.ts'

// Whether the saved files of a project with one board still belong to its design. None of the answers says that the design
// is good.

/** Of what is made from the PCB alone. */
export interface PcbOutputStanding extends Standing {
  isWithoutSource: boolean
  /** Whether the user may go on with it as it is, though its PCB has changed. */
  mayBeKept: boolean
}

type State = PcbPreviewState | BoardModelState | PcbCheckState

/**
 * States that call for a look. 'untracked' is not among them: a file without a receipt reads
 * 'Source unverified' but does not warn.
 */
const OUTDATED: readonly State[] = ['source-changed', 'artifact-changed', 'checked-otherwise']

interface Words {
  none: string
  checking: string
  states: Partial<Record<State, string>>
}

const pcbOutputStanding =
  ({ none, checking, states }: Words) =>
  (check: Check<State>, { hasPcb, hasFile }: { hasPcb: boolean; hasFile: boolean }): PcbOutputStanding => {
    const { data } = check
    // Either sign is enough: the file list lacks the PCB, or the check itself reports it missing.
    // It outranks the label of a settled check, warns if the output exists, and rules out keeping.
    const isWithoutSource = !hasPcb || data === 'missing-source'
    const labelOf = (state: State = 'untracked') =>
      isWithoutSource ? 'PCB source missing' : (states[state] ?? 'Source unverified')
    // Without the file the status is `none` and nothing warns, whatever the check says. With
    // 'source-changed' in hand and a new check running, the status is the `checking` text and
    // `warning` stays true, but `mayBeKept` is false: an answer that is being renewed, or whose
    // renewal failed, is not certain enough to act on.
    return {
      status: hasFile ? told(check, [checking, 'Could not check source'], labelOf) : none,
      warning: hasFile && (isWithoutSource || (data !== undefined && OUTDATED.includes(data))),
      isWithoutSource,
      mayBeKept: !isWithoutSource && certain(check) === 'source-changed',
    }
  }

export const drawingStanding = pcbOutputStanding({
  none: 'Not generated',
  checking: 'Checking source…',
  states: {
    'source-changed': 'PCB source changed',
    'artifact-changed': 'Preview file changed',
    'matches-source': 'Preview matches saved PCB',
  },
})

export const modelStanding = pcbOutputStanding({
  none: 'Not generated',
  checking: 'Checking source…',
  states: {
    'source-changed': 'PCB source changed',
    'artifact-changed': 'Model file changed',
    'source-unchanged': 'PCB unchanged since export',
  },
})

/**
 * A report can be outdated though its PCB is the same: 'checked-otherwise' warns too, but it does
 * not set `mayBeKept`, which needs 'source-changed'.
 */
export const drcStanding = pcbOutputStanding({
  none: 'No saved DRC report',
  checking: 'Checking report source…',
  states: {
    'source-changed': 'PCB changed since DRC',
    'checked-otherwise': 'Rules or schematic changed since DRC',
    'source-unchanged': 'PCB unchanged since DRC',
  },
})

/**
 * A state without an entry, such as 'untracked', falls back to 'Source unverified'.
 */
const ENCLOSURE_LABELS: Partial<Record<PrintedCaseState, string>> = {
  changed: 'PCB source changed',
  fits: 'PCB changed · Case still fits',
  'artifact-changed': 'Case file changed',
  unchanged: 'Case source unchanged',
}

export const enclosureStanding = (check: Check<PrintedCaseState>): Standing => ({
  status: told(
    check,
    ['Checking source…', 'Could not check source'],
    (state = 'untracked') => ENCLOSURE_LABELS[state] ?? 'Source unverified',
  ),
  warning: caseNeedsReview(check.data),
})

/**
 * Any other value reads 'Saved ERC report · review findings', so no text here claims a pass.
 */
const ERC_LABELS: Partial<Record<OrderReadiness['checks']['erc'], string>> = {
  stale: 'ERC needs updating',
  not_applicable: 'Incomplete or not applicable',
}

/** What the readiness for an order tells of the schematic's saved report. */
export const ercStanding = (check: Check<OrderReadiness>, hasReport: boolean): Standing => ({
  status: hasReport
    ? told(
        check,
        ['Checking saved ERC evidence…', 'Could not check ERC evidence'],
        (order) => (order && ERC_LABELS[order.checks.erc]) ?? 'Saved ERC report · review findings',
      )
    : 'No saved ERC report',
  warning: certain(check)?.checks.erc === 'stale',
})

/** `scopeReady`: the project is known to have one board. */
export function imageStanding(check: Check<OutputRevisionResult>, scopeReady: boolean, hasPcb: boolean): Standing {
  const checked = () =>
    told(check, ['Checking recorded image inputs…', 'Image source check unavailable'], outputRevisionLabel)
  // The text asks for the scope first, then the PCB, then the check. The warning does not follow
  // that order: a missing PCB warns even while the scope is unknown.
  return {
    status: !scopeReady ? 'Source check unavailable' : hasPcb ? checked() : 'PCB source missing · Saved image',
    warning: !hasPcb || outputInputsNeedReview(check.data),
  }
}

/**
 * Takes no flag for the file: `useSavedFiles` leaves the whole entry out when no video is saved.
 */
export const videoStanding = (check: Check<VideoInputState>): Standing => ({
  status: told(check, ['Checking video inputs…', 'Could not check video inputs'], videoInputLabel),
  warning: videoInputsNeedReview(check.data),
})
