/*
 * Shows a banner while the user has to finish something first: one while `swap` is set in the
 * workspace store, and one while a preview is waiting there. Both only read the store and answer
 * through the controller, which clears the swap or applies or discards the preview; the banner
 * goes when that state does. The preview text is short on the canvas and carries the full
 * comparison in the classic layout.
 */
import { counted } from '@orvenix/common/counted'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import type { PlacementPreview } from '../workspace/workspace-state.ts'
import { fmt } from './numbers.ts'

/** What is to be settled before the draft can be edited again: a proposal, or a part that waits for another. */
export function Banners({ workspace }: { workspace: PlacementController }) {
  const preview = useStore(workspace.view, (state) => state.preview)
  // Reduced to a boolean, so the banner is drawn again when a swap begins or ends, not when its
  // details change.
  const isSwapping = useStore(workspace.view, (state) => state.swap !== null)
  return (
    <>
      {isSwapping && (
        <div role="status" className="zq-placement-banner">
          <p className="flex-1">Choose another unlocked individual component to swap positions.</p>
          <Button size="sm" onClick={() => workspace.set({ swap: null })}>
            Cancel swap
          </Button>
        </div>
      )}
      {preview && <PreviewBanner workspace={workspace} preview={preview} />}
    </>
  )
}

function PreviewBanner({ workspace, preview }: { workspace: PlacementController; preview: PlacementPreview }) {
  // These are handed to the buttons without their object, so the controller's methods must not
  // depend on `this`.
  const { applyPreview, canvas, discardPreview } = workspace
  const { changed, resolved, added } = preview.review
  return (
    <div className="zq-placement-banner" data-testid="placement-preview">
      <div role="status" className="min-w-0 flex-1">
        <b className="font-semibold">Preview — not applied · {preview.label}</b>
        {canvas ? (
          <p className="text-sm text-muted">
            {[
              `${counted(changed.length, 'part')} changed`,
              ...limitText(preview),
              'review the canvas before applying',
            ].join(' · ')}
          </p>
        ) : (
          <>
            <p className="text-sm text-muted">{comparisonText(preview)}</p>
            <p className="text-sm text-muted">
              {counted(changed.length, 'part')} changed · {resolved.length} findings resolved · {added.length} new
              findings · dashed outlines show the original
            </p>
          </>
        )}
      </div>
      <Button size="sm" onClick={discardPreview}>
        Cancel
      </Button>
      <Button size="sm" variant="primary" onClick={applyPreview}>
        Use this layout
      </Button>
    </div>
  )
}

/**
 * An array rather than a string, so that callers can spread it: without a timeout it adds no item,
 * and the joined text gets no stray separator.
 */
const limitText = ({ comparison }: PlacementPreview) => (comparison.timedOut ? ['Search time limit reached'] : [])

/**
 * A length that goes from 120.456 to 98.5 reads "Estimated connections 120.46 → 98.5 mm"; the
 * scores follow, then the time limit if it was reached.
 */
function comparisonText(preview: PlacementPreview): string {
  const { before, after, beforeScore, afterScore } = preview.comparison
  const lengths = `Estimated connections ${fmt(before)} → ${fmt(after)} mm`
  const scores = `Weighted score ${fmt(beforeScore)} → ${fmt(afterScore)}`
  return [lengths, scores, ...limitText(preview)].join(' · ')
}
