/*
 * Renders the status line and buttons for the previewed case straight from the designer's store.
 * The presence of an archive decides the mode: without one the user can cancel or apply, with one
 * Cancel disappears and the main button downloads. Both main actions go through the flow
 * functions, which wrap the work in the designer's run.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, type DesignerState, readinessOf } from '../design/designer-state.ts'
import { apply, downloadFiles } from './preview-flow.ts'

/** What becomes of the case that is shown. */
export function PreviewActions({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const { archive, preview } = state
  const isOff = actionsDisabled(state)
  return (
    <div role="group" aria-label="Preview actions" className="zq-enclosure-apply zq-float zq-toolbar">
      <p role="status" className="px-2">
        {statusOf(state)}
      </p>
      {!archive && (
        <Button variant="ghost" size="sm" disabled={isOff} onClick={() => void designer.cancelPreview()}>
          Cancel
        </Button>
      )}
      <Button
        variant="primary"
        size="sm"
        disabled={isOff || !readinessOf(state).canExport || preview?.verificationPending === true}
        onClick={() => (archive ? downloadFiles(designer) : apply(designer))}
      >
        {archive ? 'Download' : 'Apply'}
      </Button>
    </div>
  )
}

/**
 * The order settles overlaps: busy together with an archive reads 'Checking…', and a blocked
 * report is mentioned only while there is no archive.
 */
function statusOf({ archive, busy, report }: DesignerState): string {
  if (busy) return 'Checking…'
  if (archive) return 'Applied'
  return report?.status === 'blocked' ? 'Fit needs attention' : 'Preview · not applied'
}
