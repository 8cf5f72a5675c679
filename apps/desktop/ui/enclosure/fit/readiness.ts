/*
 * Decides whether the shown case can be exported, and in which words that is told. The conditions
 * are tried from the most to the least pressing and the first that holds returns, so their order
 * matters: unfinished checks, loading models, no preview, blockers, things to review, ready. Only
 * the last two allow export.
 */
import { counted } from '@orvenix/common/counted'
import type { EnclosureFitReport } from '@orvenix/model/enclosure-fit'

export interface EnclosureReadiness {
  kind: 'pending' | 'blocked' | 'review' | 'ready'
  title: string
  detail: string
  canExport: boolean
}

/** They tell how the checks work, not what to look at. */
const NO_NOTES = ['coverage', 'shell-coverage']

/** Whether the case that is shown can be exported, and what it still needs. */
export function enclosureReadiness(
  hasPreview: boolean,
  report: EnclosureFitReport | null,
  modelsLoading: boolean,
): EnclosureReadiness {
  // Stands before the blockers, so an unfinished report with errors is still pending.
  if (report?.issues.some(({ code }) => code === 'verification-pending')) {
    return {
      kind: 'pending',
      title: 'Fit checks not finished',
      detail: 'You can inspect the shape now. Export unlocks after the checks finish; retry the preview if they fail.',
      canExport: false,
    }
  }
  if (modelsLoading) {
    return {
      kind: 'pending',
      title: 'Checking board models',
      detail: 'Wait for loading to finish before exporting.',
      canExport: false,
    }
  }
  if (!hasPreview || !report) {
    return {
      kind: 'pending',
      title: 'Preview needed',
      detail: 'Make a preview to check the current layout and case.',
      canExport: false,
    }
  }
  const blockers = report.issues.filter(({ severity }) => severity === 'error').length
  // Either sign is enough: a blocked status without errors, or errors under another status.
  if (report.status === 'blocked' || blockers > 0) {
    // One error gives 'Resolve 1 blocking issue below'; with none to count, the text names the
    // failed check instead.
    const what = blockers > 0 ? `${counted(blockers, 'blocking issue')} below` : 'the failed fit check'
    return {
      kind: 'blocked',
      title: 'Cannot export yet',
      detail: `Resolve ${what}, then preview again.`,
      canExport: false,
    }
  }
  // Only the severity 'review' counts here; a mere 'warning' leaves the case ready.
  if (report.issues.some(({ severity, code }) => severity === 'review' && !NO_NOTES.includes(code))) {
    return {
      kind: 'review',
      title: 'Needs review before printing',
      detail:
        'Review the checks below. You can export a test case, but a test print is still needed to confirm the fit.',
      canExport: true,
    }
  }
  return {
    kind: 'ready',
    title: 'Ready for prototype export',
    detail: 'No known fit blockers. Check a printed sample before final use.',
    canExport: true,
  }
}
