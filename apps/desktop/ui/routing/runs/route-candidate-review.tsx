/*
 * Offers a routing candidate for inspection behind a button and lets the user apply, download, ask
 * about or leave it. The outer component holds the open state and the candidate hook, tells the
 * assistant what is on screen while the dialog is open, and shows an error, a spinner or the
 * loaded review. The inner component only renders: flags in the review choose which texts and
 * buttons appear, and flags from the hook decide which of them can be pressed. Applying and
 * downloading go back through the hook.
 */
import { type ReactNode, useState } from 'react'
import type { RouteReview } from '../../../data/inspections/route-review.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Icon } from '../../kit/icon.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { WayBack } from '../../review/embed/way-back.tsx'
import { OpenInKicad } from '../../widgets/open-in-kicad.tsx'
import { type CandidateProps, useCandidate } from './candidate.ts'

interface Props extends CandidateProps {
  /** Whether this is what the user came for. */
  isMain: boolean
  /** Names the board. */
  sourceName?: string | undefined
  /**
   * Called after the dialog has been closed, so the caller only has to move to the PCB.
   */
  onOpenPcb: () => void
}

const LABEL = 'Routing / Candidate review'
const QUESTION =
  'Review this routing candidate, its remaining connections and quality warnings. Explain whether applying it would help. Inspect the latest PCB first and propose the next action before changing it.'

/**
 * Looked up by the result state. Any other state falls back to "Recorded routing result", and an
 * applied candidate shows "Candidate applied" whatever its state.
 */
const HEADLINES: Record<string, string> = {
  complete: 'All requested connections routed',
  partial: 'Partial routing candidate',
}

/** The way to what a run has made, and the decision about it. */
export function RouteCandidateReview({ isMain, onOpenPcb, sourceName, ...props }: Props) {
  // When this turns false while the dialog is open, the dialog stays and only Apply is blocked;
  // the opening button is disabled too.
  const { projectId, runId, board, enabled } = props
  const [isOpen, setOpen] = useState(false)
  // Called here and not in the dialog's content, because the opening button and the dialog's close
  // lock need the applying state as well.
  const candidate = useCandidate(props, isOpen)
  const { review, isApplying } = candidate
  // The review is null until it has loaded, so the assistant can be told which run is meant before
  // there is anything to say about it.
  const details = { board, sourceName, runId, review: review.data ?? null }
  const status = 'Recorded route candidate; applying is separate from electrical validation.'
  // Null while closed, so this dialog describes itself only when it is on screen. Its priority of
  // 40 stands above the 10 that the routing view gives its own surface.
  useAssistantSurface(
    isOpen ? { projectId, label: LABEL, priority: 40, details: JSON.stringify({ ...details, status }) } : null,
  )
  const close = () => setOpen(false)
  return (
    <>
      <Button
        variant={isMain ? 'primary' : 'secondary'}
        size="sm"
        disabled={!enabled || isApplying}
        data-testid="routing-review"
        onClick={() => setOpen(true)}
      >
        <Icon name="route" width={16} height={16} aria-hidden />
        Review candidate
      </Button>
      <Dialog open={isOpen} title="Review routing candidate" closeDisabled={isApplying} onClose={close}>
        {review.isError ? (
          <LoadError title="Could not inspect the saved routing candidate" onRetry={() => void review.refetch()} />
        ) : !review.data ? (
          <div className="grid h-32 place-items-center">
            <Spinner />
          </div>
        ) : (
          <Review
            review={review.data}
            candidate={candidate}
            enabled={enabled}
            openInKicad={<OpenInKicad {...{ projectId, board }} />}
            wayBack={
              review.data.before && (
                <WayBack projectId={projectId} path={review.data.before} onDecided={() => void review.refetch()} />
              )
            }
            boardName={sourceName ?? board?.sourceId ?? 'Saved PCB'}
            onClose={close}
            onOpenPcb={() => {
              // The dialog closes first, so it does not stay open over the view that the caller
              // switches to.
              close()
              onOpenPcb()
            }}
            onAsk={() => {
              // The context is handed over directly, so the question does not depend on the
              // surface above, which becomes null once the dialog closes. These details leave out
              // the status sentence that the surface adds.
              askAboutSurface({ projectId, label: LABEL, details: JSON.stringify(details) }, QUESTION)
              close()
            }}
          />
        )}
      </Dialog>
    </>
  )
}

/**
 * The KiCad link and the way back arrive as finished elements, so the content needs neither the
 * project id nor the board selection.
 */
interface ReviewProps {
  review: RouteReview
  candidate: ReturnType<typeof useCandidate>
  enabled: boolean
  openInKicad: ReactNode
  /**
   * Has nothing to show when the review names no earlier state, and is rendered only once the
   * candidate is applied.
   */
  wayBack: ReactNode
  boardName: string
  onClose: () => void
  onOpenPcb: () => void
  onAsk: () => void
}

/**
 * Lays out the review from top to bottom: headline, open nets, warnings, metrics, notices, then
 * actions. For a candidate that can be applied while the board is busy with other work, canApply
 * is true and enabled is false, so the Apply button is there but disabled, and a sentence asks to
 * finish the active operation first.
 */
function Review({ review, candidate, enabled, boardName, onClose, onOpenPcb, onAsk, ...rest }: ReviewProps) {
  // Each flag adds its own parts: canApply the explanation and the Apply button, available the
  // download, applied the way back and "Open saved PCB". The KiCad link needs either canApply or
  // applied. Applied also turns "Keep saved PCB" into "Close".
  const { applied, canApply, openNets, available } = review
  // Applying locks asking, downloading, closing and a second apply, while downloading locks only
  // its own button. Apply also waits while the review is being fetched again, so the decision is
  // not made on data that is about to be replaced.
  const { isApplying, isDownloading, applyError, downloadError } = candidate
  return (
    <div className="flex flex-col gap-3">
      <div>
        <p className="zq-hint">{boardName}</p>
        <h3 className="text-lg">
          {applied ? 'Candidate applied' : (HEADLINES[review.resultState] ?? 'Recorded routing result')}
        </h3>
        <p role="status">{review.reason}</p>
      </div>
      {openNets.length > 0 && (
        <p>Unrouted nets: {openNets.join(', ')}. Applying this candidate does not complete routing.</p>
      )}
      {review.warnings.map(({ kind, text }) => (
        <p key={`${kind} ${text}`} className="flex gap-2 text-warning">
          <Icon name="warning" width={16} height={16} className="mt-0.5 flex-none" aria-hidden />
          {text}
        </p>
      ))}
      <details>
        <DisclosureSummary icon="info" label="Routing metrics" variant="compact" />
        <pre className="px-2 py-1 text-sm whitespace-pre-wrap select-text">{review.quality}</pre>
      </details>
      {canApply && (
        <p className="text-sm text-muted">
          Apply saves this candidate over the current PCB. Refresh its drawing, models and electrical checks afterward.
          Routing does not mark the design as checked.
        </p>
      )}
      {(canApply || applied) && rest.openInKicad}
      {applied && rest.wayBack}
      {!enabled && !isApplying && !applied && (
        <p className="text-sm">Finish the active board operation before applying this candidate.</p>
      )}
      {downloadError && (
        <p role="alert" className="text-sm text-danger">
          {downloadError}
        </p>
      )}
      {applyError && <ErrorNotice error={applyError} />}
      <div className="zq-actions flex-wrap">
        <Button variant="ghost" size="sm" disabled={isApplying} onClick={onAsk}>
          <Icon name="sparkles" width={16} height={16} aria-hidden />
          Ask Tallvine
        </Button>
        {available && (
          <Button
            variant="ghost"
            size="sm"
            disabled={isApplying || isDownloading}
            onClick={() => void candidate.download()}
          >
            {isDownloading ? 'Downloading…' : 'Download candidate PCB'}
          </Button>
        )}
        <Button disabled={isApplying} onClick={onClose}>
          {applied ? 'Close' : 'Keep saved PCB'}
        </Button>
        {applied && (
          <Button variant="primary" onClick={onOpenPcb}>
            Open saved PCB
          </Button>
        )}
        {canApply && (
          <Button
            variant="primary"
            disabled={!enabled || isApplying || candidate.review.isFetching}
            data-testid="routing-apply"
            onClick={() => void candidate.apply()}
          >
            {isApplying ? 'Applying…' : 'Apply candidate'}
          </Button>
        )}
      </div>
    </div>
  )
}
