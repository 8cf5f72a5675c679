/*
 * Two floating panels about the generated case: one lists what to look at before printing, the
 * other offers the case's files for download. Both read the same assembly status from the view
 * store, and both close by setting the shared report field to null. Their buttons hand the session
 * to the case actions and are disabled while the workspace is busy. Neither keeps state of its
 * own, so a changed status shows up at the next render.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { Icon } from '../../kit/icon.tsx'
import { reviewWarnings } from '../assembly/case-status.ts'
import { checkAlignment, downloadCaseFile } from './case-actions.ts'
import { isBusy } from './mechanical-view.ts'
import type { Workspace } from './workspace.ts'

/** What should be looked at before anything is printed. */
export function ReviewPanel({ workspace: { go, session, view } }: { workspace: Workspace }) {
  // The whole status is selected because the warnings are derived from it, and its exists flag
  // also enables the alignment check.
  const status = useStore(view, ({ assembly }) => assembly.status)
  const busy = useStore(view, isBusy)
  // Worked out during render and not in a selector: a selector that returns a new array on each
  // call would look like a change to the store hook every time. An empty result brings up the
  // general inspection advice instead.
  const warnings = reviewWarnings(status)
  return (
    <FloatingPanel
      title="Assembly review"
      closeLabel="Close review"
      onClose={() => go({ report: null })}
      className="zq-mechanical-right max-h-(--side-height)"
    >
      <p className="text-muted">Positioning models does not run a collision or print-fit check.</p>
      <ul className="my-3 grid gap-2">
        {warnings.map((warning, index) => (
          <li key={index} className="flex gap-2">
            <Icon name="warning" width={16} height={16} className="mt-px flex-none text-warning" aria-hidden />
            {warning}
          </li>
        ))}
        {warnings.length === 0 && <li>Inspect connector openings, wall clearance and fasteners before printing.</li>}
      </ul>
      <Button size="sm" disabled={busy || !status.exists} onClick={() => void checkAlignment(session)}>
        Check board alignment
      </Button>
    </FloatingPanel>
  )
}

/** The files of the generated case. */
export function ExportPanel({ workspace: { go, session, view } }: { workspace: Workspace }) {
  // The two hints compare with false on purpose. An alignment that was not checked, or params
  // without snapFit, leaves its value undefined and shows no hint, which a plain negation would
  // do.
  const { alignment, exists, stl, lidStl, step, params } = useStore(view, ({ assembly }) => assembly.status)
  const busy = useStore(view, isBusy)
  // Affects the wording alone: whoever has the designer is told to generate an enclosure there,
  // others are told to ask for one.
  const hasDesigner = useStore(view, ({ designer }) => designer !== null)
  // An entry without a path gets no button. With stl and step set but no lidStl, two buttons
  // appear; with all three undefined the grid has no children and its empty:hidden class takes
  // away the margin too.
  const files = [
    { label: 'Download Base STL', path: stl },
    { label: 'Download Lid STL', path: lidStl },
    { label: 'Download STEP', path: step },
  ]
  return (
    <FloatingPanel
      title="Export enclosure"
      closeLabel="Close export"
      onClose={() => go({ report: null })}
      className="zq-mechanical-right max-h-(--side-height)"
    >
      <p>STL for 3D printing. STEP for editing in CAD.</p>
      {alignment?.ok === false && (
        <p className="mt-2 text-warning">These files don't suit the board as it is now. See the assembly review.</p>
      )}
      <p className="mt-2 text-muted">
        Files use generated dimensions. Assembly moves, rotation and scale do not change these exports.
      </p>
      {lidStl && (
        <p className="mt-2 text-muted">
          Print the lid turned over, with its rim upwards.
          {params?.snapFit === false && ' It lies loose on the base: ask for a snap-fit lid if it is to hold.'}
        </p>
      )}
      {!exists && (
        <p className="mt-2">
          {hasDesigner
            ? 'Generate and apply an enclosure to make export files available.'
            : 'These files come with an enclosure. Ask Tallvine to make one for your board.'}
        </p>
      )}
      <div className="mt-3 grid gap-2 empty:hidden">
        {files.map(
          ({ label, path }) =>
            path && (
              <Button key={path} size="sm" disabled={busy} onClick={() => void downloadCaseFile(session, path)}>
                <Icon name="export" width={16} height={16} aria-hidden />
                {label}
              </Button>
            ),
        )}
      </div>
    </FloatingPanel>
  )
}
