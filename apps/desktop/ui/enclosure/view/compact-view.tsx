/*
 * Lays out the controls and panels that float over the 3D scene, deciding from flags in the shared
 * designer store which of them are mounted. The children get the same designer, and those that
 * open or close another panel do so by setting such a flag, so no callbacks pass between them
 * here. The generator card gives way to the connections and review panels. While it is away or
 * collapsed, the notice bar takes over its error text.
 */
import { useStore } from 'zustand'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { ConnectionsPanel } from '../ports/connections-panel.tsx'
import { ReviewCallouts } from '../scene/review-callouts.tsx'
import { BoardChooser } from './board-chooser.tsx'
import { ExportPanel } from './export-panel.tsx'
import { FitReview, FitReviewToggle } from './fit-review.tsx'
import { GeneratorCard } from './generator-card.tsx'
import { PreviewActions } from './preview-actions.tsx'
import { SelectionBar } from './selection-bar.tsx'
import { Measurement, ViewBar } from './view-bar.tsx'
import { ViewOptions } from './view-options.tsx'

/** What floats over the 3D view while the options are closed. */
export function CompactView({ designer }: { designer: EnclosureDesigner }) {
  const { view } = designer
  // The selector yields a boolean, so edits that replace the design object don't render this
  // component again; the change from null to a design does.
  const hasDesign = useStore(view, ({ design }) => design !== null)
  const connectionsOpen = useStore(view, (state) => state.connectionsOpen)
  const choosingBoards = useStore(view, (state) => state.choosingBoards)
  const viewMenu = useStore(view, (state) => state.viewMenu)
  const reviewOpen = useStore(view, (state) => state.reviewOpen)
  const exportOpen = useStore(view, (state) => state.exportOpen)
  const hasPreview = useStore(view, ({ preview }) => preview !== null)
  return (
    <>
      <Notice designer={designer} />
      {!connectionsOpen && !reviewOpen && <GeneratorCard designer={designer} />}
      {connectionsOpen && hasDesign && <ConnectionsPanel designer={designer} />}
      {choosingBoards && hasDesign && <BoardChooser designer={designer} />}
      <SelectionBar designer={designer} />
      {viewMenu && <ViewOptions designer={designer} />}
      <ViewBar designer={designer} />
      <Measurement designer={designer} />
      <ReviewCallouts designer={designer} />
      <FitReviewToggle designer={designer} />
      {exportOpen && <ExportPanel designer={designer} />}
      {reviewOpen && <FitReview designer={designer} />}
      {hasPreview && <PreviewActions designer={designer} />}
    </>
  )
}

/**
 * Shows one message at a time, an error before a notice. Dismissing clears just the one shown, so
 * with both set, closing the problem brings up the notice behind it. The key changes with the kind
 * of message, so React mounts a new paragraph instead of changing the role of the old one.
 */
function Notice({ designer: { set, view } }: { designer: EnclosureDesigner }) {
  const { connectionsOpen, error, generatorCollapsed, notice, reviewOpen } = useStore(view)
  const isCardAway = connectionsOpen || reviewOpen || generatorCollapsed // otherwise that tells what went wrong
  // Empty while the card shows the error itself; a notice can still appear then.
  const problem = isCardAway ? error : ''
  if (!problem && !notice) return null
  return (
    <div className="zq-enclosure-notice zq-float">
      <p
        key={problem ? 'problem' : 'notice'}
        role={problem ? 'alert' : 'status'}
        className="min-w-0 flex-1 wrap-anywhere whitespace-pre-line"
      >
        {problem || notice}
      </p>
      <IconButton
        title="Dismiss enclosure notice"
        size="sm"
        onClick={() => set(problem ? { error: '' } : { notice: '' })}
      >
        <Icon name="close" width={16} height={16} aria-hidden />
      </IconButton>
    </div>
  )
}
