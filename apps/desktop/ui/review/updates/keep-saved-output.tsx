/*
 * Offers to keep an output that is out of date, and shows whether an earlier choice still holds.
 * Keeping captures the output's present state through captureKeptOutput and stores it under a key;
 * from then on the stored choice is compared with the current identity that the query delivers. A
 * mismatch, a failed query or a withdrawn choice brings the keep button back. The choice lives in
 * the UI store, while the progress and the failure text belong to this component.
 */
import { useRef, useState } from 'react'
import { useProjectReader } from '../../../data/accessors/projects.ts'
import { captureKeptOutput, type KeptOutputKind, keptOutputMatches } from '../../../data/inspections/kept-outputs.ts'
import { Button } from '../../kit/button.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useKeptOutput } from '../../state/kept-output.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useSteady } from './steady.ts'

const NAMES: Record<KeptOutputKind, string> = { 'pcb-preview': 'PCB preview', 'board-model': 'board model' }

interface Props {
  projectId: string
  kind: KeptOutputKind
  /** Whether there is something to choose: the output is out of date, and nothing else is wrong with it. */
  eligible: boolean
}

/** Lets the user go on with an output whose PCB has changed. The choice ends with the next change of either. */
export function KeepSavedOutput({ projectId, kind, eligible }: Props) {
  const reader = useProjectReader()
  const { key, choice, identity } = useKeptOutput(projectId, kind, eligible)
  const { data: current, isFetching, isError } = useSteady([identity])(identity)
  const [isSaving, setSaving] = useState(false)
  const [failure, setFailure] = useState<string>()
  const groupRef = useRef<HTMLDivElement>(null)
  // Has to stay below the hooks, since React needs the same hooks in the same order on each
  // render, whether or not the output is eligible.
  if (!eligible) return null

  const { setKeptOutputChoice } = useUiStore.getState()
  // With a choice stored, nothing is claimed until the identity has arrived: a running query
  // counts as checking, and so does having neither a result nor an error.
  const isChecking = choice !== undefined && (isFetching || (!current && !isError))
  // Old data can still be there after a failed query, so an error rules out "kept" even when the
  // choice matches that data.
  const isKept = choice && current && !isChecking && !isError && keptOutputMatches(choice, current)
  // The buttons change places with each other.
  const focusGroup = () => requestAnimationFrame(() => groupRef.current?.focus({ preventScroll: true }))

  const keep = async () => {
    // The project may have been switched since the button was drawn; the choice must not be made
    // for one that is no longer open.
    if (isSaving || !isActiveProject(projectId)) return
    setSaving(true)
    setFailure(undefined)
    try {
      const kept = await captureKeptOutput(reader, projectId, kind)
      // The capture takes time. If the group has left the page by now, or another project is open,
      // the result is dropped without an error, and the finally block still ends the saving state.
      if (!groupRef.current || !isActiveProject(projectId)) return
      setKeptOutputChoice(key, kept)
      // The button just pressed disappears with this change. The group around it stays, and its
      // tabIndex of -1 lets code focus it, so keyboard users don't lose their place.
      focusGroup()
    } catch (error) {
      const reason = error instanceof Error ? error.message : ''
      setFailure(reason || 'Could not keep this version. Review the saved files again.')
    } finally {
      setSaving(false)
    }
  }
  const review = () => {
    // Clearing the choice leaves the saved file alone and only brings the keep button back.
    setKeptOutputChoice(key, null)
    setFailure(undefined)
    focusGroup()
  }

  return (
    <div
      ref={groupRef}
      role="group"
      tabIndex={-1}
      aria-label={`Saved version choice for ${NAMES[kind]}`}
      className="grid max-w-56 justify-items-end gap-1 @max-xl:justify-items-start @max-xl:text-start"
    >
      {isKept ? (
        <>
          <div className="flex items-center">
            <span className="font-medium text-warning">Kept saved version</span>
            <Button variant="ghost" size="sm" onClick={review}>
              Review choice
            </Button>
          </div>
          <p className="zq-hint">This device · review again if the PCB or output changes</p>
        </>
      ) : (
        <Tooltip text="Keep the saved file without regenerating it. Its stale-source warning stays visible.">
          <Button variant="ghost" size="sm" disabled={isSaving || isChecking} onClick={() => void keep()}>
            {isSaving ? 'Checking saved version…' : isChecking ? 'Checking kept version…' : 'Keep saved version'}
          </Button>
        </Tooltip>
      )}
      {choice && isError && (
        <p className="zq-hint">Kept version could not be rechecked. Choose again after reviewing the current files.</p>
      )}
      {failure && (
        <p role="alert" className="zq-hint">
          {failure}
        </p>
      )}
    </div>
  )
}
