/*
 * Shows one row for each part that a preview changes, with its state before and after, and focuses
 * the part on a click. The "before" comes from the present step of the history and the "after"
 * from the preview's own session; both are looked up by the same id. Without a preview or a
 * history there is nothing to compare, and nothing is drawn.
 */
import { useStore } from 'zustand'
import type { PlacementPart, PlacementSession } from '../geometry/board/session.ts'
import { fmt } from '../screen/numbers.ts'
import type { PlacementController } from '../workspace/controller.ts'

/** What a preview changes, part by part. */
export function ChangesSection({ workspace: { focusParts, view } }: { workspace: PlacementController }) {
  const preview = useStore(view, (state) => state.preview)
  const present = useStore(view, (state) => state.history?.present)
  if (!preview || !present) return null
  return (
    <section>
      <h3 className="text-base">Changed parts</h3>
      <div className="zq-placement-rows">
        {preview.review.changed.map(({ id, ref }) => (
          <button key={id} type="button" className="zq-row min-h-11" onClick={() => focusParts([id])}>
            <span className="zq-lines">
              <b className="zq-ref">{ref}</b>
              <small className="wrap-anywhere whitespace-normal">
                {changeText(partOf(present, id), partOf(preview.session, id))}
              </small>
            </span>
          </button>
        ))}
      </div>
    </section>
  )
}

/**
 * Gives undefined for a part that the session doesn't hold, which is how `changeText` recognises
 * new and removed parts.
 */
const partOf = ({ parts }: PlacementSession, id: string) => parts.find((part) => part.id === id)

/**
 * Only the first difference is told, in the order footprint, value, pose: a part with another
 * footprint that has also moved shows just the footprint. A part without a "before" skips both
 * comparisons and reads "New → " and its pose.
 */
export function changeText(before: PlacementPart | undefined, after: PlacementPart | undefined): string {
  if (before && after && before.footprint !== after.footprint)
    return `Footprint: ${before.footprint} → ${after.footprint}`
  if (before && after && before.value !== after.value) return `Value: ${before.value} → ${after.value}`
  return `${before ? poseText(before) : 'New'} → ${after ? poseText(after) : 'Removed'}`
}

const poseText = ({ x, y, angle }: PlacementPart) => [x, y, angle].map(fmt).join(', ')
