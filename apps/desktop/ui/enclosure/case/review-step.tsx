/*
 * Shows the outside size from the latest report, the fit review and a few ways to look at or redo
 * the preview. All of it reads the designer's store, so a finished check or preview shows up here
 * without being passed along. Longer work goes through `designer.run`: a roomier layout by way of
 * `makePreview`, a new check by way of `recheck`. Discarding the preview merely clears state and
 * leaves the design alone.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { mm } from '../boards/lengths.ts'
import { makePreview } from '../design/case-actions.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import type { DesignerState } from '../design/designer-state.ts'
import { FitReviewPanel } from '../fit/fit-review-panel.tsx'
import { BackendCard } from '../ports/backend-card.tsx'
import { recheck } from './recheck.ts'

/** How large the case has become, and what its check has found. */
export function ReviewStep({ designer }: { designer: EnclosureDesigner }) {
  const { capabilities, design, preview, report } = useStore(designer.view)
  // Without a report there is no size, and the line about it is left out.
  const size = report?.outsideSize
  return (
    <>
      {size && (
        <p className="font-medium">{`Outside: ${mm(size.width)} × ${mm(size.depth)} × ${mm(size.height)} mm`}</p>
      )}
      <FitReviewPanel designer={designer} />
      {!preview && <p className="zq-hint">Make a preview to see your case and check the fit.</p>}
      {design?.mode === 'imported' && !capabilities.cad && <BackendCard designer={designer} kind="cad" />}
      <PreviewOptions designer={designer} />
    </>
  )
}

/** What a larger case may mend. */
const TOO_CLOSE = new Set(['native-clearance', 'outside-space', 'board-collision'])

/**
 * A roomier layout is offered for generated cases alone, and for errors, not for milder issues.
 * The comparison with `true` turns the `undefined` of a missing report into `false`.
 */
const needsRoom = ({ design, report }: DesignerState): boolean =>
  design?.mode === 'generated' &&
  report?.issues.some(({ code, severity }) => severity === 'error' && TOO_CLOSE.has(code)) === true

function PreviewOptions({ designer }: { designer: EnclosureDesigner }) {
  // These are called without their object, so the designer's functions must not rely on `this`.
  const { camera, run, set, update, view } = designer
  const state = useStore(view)
  const { fitState, preview, transparent } = state
  // The choice is stored as well as passed on, because `makePreview` falls back on `layoutChoice`
  // when it is called without one; later previews then keep to the roomier goal.
  const findRoom = () => {
    set({ layoutChoice: 'assembly' })
    void run('Finding more room…', () => makePreview(designer, 'assembly'))
  }
  // A preview whose verification is done speaks for the fit itself. Without one, or while it is
  // pending, the status shows `fitState`, which `recheck` sets.
  return (
    <Disclosure label="Preview options">
      <div className="flex flex-wrap gap-2">
        <Button size="sm" aria-pressed={transparent} onClick={() => set({ transparent: !transparent })}>
          See inside
        </Button>
        <Button size="sm" onClick={() => camera.scene?.fit()}>
          Fit view
        </Button>
        {needsRoom(state) && (
          <Button size="sm" onClick={findRoom}>
            Try a roomier layout
          </Button>
        )}
        <Button size="sm" onClick={() => void run('Checking clearances…', () => recheck(designer))}>
          Check fit again
        </Button>
      </div>
      <p role="status" className="zq-hint">
        {preview && !preview.verificationPending ? 'Fit checked with preview' : fitState}
      </p>
      {preview && (
        <Button
          variant="ghost"
          size="sm"
          className="-ms-2.5 justify-self-start"
          onClick={() => update({ preview: null, archive: null, notice: '' })}
        >
          Discard preview
        </Button>
      )}
    </Disclosure>
  )
}
