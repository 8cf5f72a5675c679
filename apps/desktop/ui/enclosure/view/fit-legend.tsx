/*
 * Explains the fit overlay: what the red and dashed marks stand for, that the bounds are
 * estimates, and which issue is in focus. An imported case gets extra guidance and a shortcut to
 * the Start step, where its usable interior is set. The last button depends on the focus: with a
 * focused issue it leads back to the whole view, otherwise a blocked report offers the way to the
 * Review step.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Legend } from '../../kit/legend.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { workflowOf } from '../design/designer-state.ts'
import { clearIssue } from '../fit/review-focus.ts'

/** What the marks over the case mean, and how sure they are. */
export function FitLegend({ designer }: { designer: EnclosureDesigner }) {
  const { camera, set, view } = designer
  const state = useStore(view)
  const { design, fitState, focusedIssue, preview, report, showRisks, showSpace, step } = state
  // No report yet counts as not blocked, so the review button stays out until a check has found
  // otherwise.
  const isBlocked = report?.status === 'blocked'
  // Regions without a name drop out, because flatMap flattens the empty array away: the names "A",
  // undefined and "A" give ["A", "A"], and the Set further down shows A once. No focused issue, or
  // one without regions, gives an empty list.
  const names = focusedIssue?.regions?.flatMap(({ name }) => name ?? []) ?? []
  return (
    <section aria-label="Fit overlay legend" className="mt-2.5 grid gap-1.5 border-t border-line pt-2.5">
      <h3 className="text-sm">Fit guidance</h3>
      {design?.mode === 'imported' && (
        <>
          <b className="text-sm font-medium">Check the actual case walls</b>
          <p className="zq-hint">
            {report?.issues.some(({ code }) => code === 'shell-coverage')
              ? 'STL surface risks are highlighted using estimated part boxes. Review real shapes and mounting holes.'
              : 'Red checks use your defined interior. Surface checks are unavailable for this case; inspect its walls visually.'}
          </p>
          <Button size="sm" onClick={() => set({ step: 'Start', notice: '', showSpace: true })}>
            Set usable interior
          </Button>
        </>
      )}
      <Legend
        items={[
          { label: 'Red: affected parts / clearance risk', color: 'var(--zq-conflict)' },
          ...(showSpace
            ? [{ label: 'Dashed: usable interior', color: 'var(--zq-usable)', line: 'dashed' as const }]
            : []),
        ]}
      />
      <p className="zq-hint text-xs">Estimated bounds · Not exact surface collisions</p>
      {!preview && fitState && (
        <p role="status" className="zq-hint text-xs">
          {fitState}
        </p>
      )}
      {focusedIssue && (
        <>
          {names.length > 0 && <p className="text-sm">Selected: {[...new Set(names)].join(', ')}</p>}
          <Button
            size="sm"
            onClick={() => {
              // The focus is cleared first, then the camera widens to the whole scene; the
              // optional call covers the time when no scene is set.
              clearIssue(designer)
              camera.scene?.fit()
            }}
          >
            Show all issues
          </Button>
        </>
      )}
      {!focusedIssue && isBlocked && step !== 'Review' && (
        <Button
          size="sm"
          disabled={!workflowOf(state).previewUnlocked}
          onClick={() => set({ step: 'Review', notice: '' })}
        >
          Review fit issues
        </Button>
      )}
      {!showRisks && <p className="zq-hint text-xs">Red highlights hidden</p>}
    </section>
  )
}
