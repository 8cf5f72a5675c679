/*
 * Gives the fit findings a toggle button and a floating panel, both tied to reviewOpen in the
 * designer store. The button appears once there are issues, or an error from the fit check or the
 * models. Both close through closeReview instead of clearing the flag themselves.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { reviewCountOf } from '../design/designer-state.ts'
import { closeReview } from '../fit/review-focus.ts'
import { FitReviewPanel } from '../fit/fit-review-panel.tsx'

/** Opens the findings of the fit check. */
export function FitReviewToggle({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const { report, fitError, models, reviewOpen } = state
  // A missing report and one with an empty issue list are treated alike; an error alone is enough
  // to keep the button.
  if (!report?.issues.length && !fitError && !models.error) return null
  // At 0 the label and the badge leave the number out.
  const count = reviewCountOf(state)
  const problems = count === 1 ? '1 problem' : `${count} problems`
  return (
    <Button
      size="sm"
      className="zq-enclosure-review-toggle zq-float"
      aria-label={count > 0 ? `Fit review: ${problems}` : 'Fit review'}
      aria-expanded={reviewOpen}
      data-blocked={report?.status === 'blocked' || undefined}
      onClick={() => {
        if (reviewOpen) closeReview(designer)
        else designer.set({ reviewOpen: true })
        // Runs on opening and on closing alike, so the export panel gives way in both cases.
        designer.set({ exportOpen: false })
      }}
    >
      <Icon name="warning" width={16} height={16} aria-hidden />
      Fit review
      {count > 0 && <Badge tone="warning">{count}</Badge>}
    </Button>
  )
}

export function FitReview({ designer }: { designer: EnclosureDesigner }) {
  return (
    <FloatingPanel
      as="aside"
      title="Fit review"
      closeLabel="Close fit review"
      onClose={() => closeReview(designer)}
      className="zq-enclosure-review"
    >
      <FitReviewPanel designer={designer} />
    </FloatingPanel>
  )
}
