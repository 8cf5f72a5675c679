/*
 * Lays one saved check finding over the board's drawing and lets the user ask the assistant about
 * it or go back to the checks. `ready` governs the whole: without it no coordinates are shown, no
 * position is worked out and no question can be asked. Actions check once more, when they run,
 * that this finding is still the open one.
 */
import { SavedFindingOverlay } from '../../drawings/embed/saved-finding-overlay.tsx'
import { type DrawingBox, placeOnDrawing } from '../../drawings/viewer/svg-geometry.ts'
import { Button } from '../../kit/button.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import type { AssemblyCheckFinding } from '../../../data/inspections/pinned-findings.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  finding: AssemblyCheckFinding
  /** Whether report, board and drawing are those in which it was found. */
  ready: boolean
  /** The drawing's own units; null where there is no drawing. */
  box: DrawingBox | null
  instanceName: string
  directory: string
  /** The board is being changed. */
  busy: boolean
  visible: boolean
  onOpenChecks: () => void
}

/** What a check has found on one of several boards, and where. */
export function MemberFinding({ finding, ready, box, instanceName, directory, busy, visible, onOpenChecks }: Props) {
  const { selection, point, description, itemDescription, sourceSha256 } = finding
  const { projectId, instanceId, sourceId, manifestSha256 } = selection
  // Null if the finding isn't proven to match, if there is no drawing, or if the point can't be
  // placed on it. With `ready` true, null is reported as `outside`; with `ready` false, the text
  // says that the location is hidden.
  const position = ready && box ? placeOnDrawing(box, point) : null
  // A function, so that it reads the store at the moment of the click. Findings are compared by
  // reference: an equal copy put in its place counts as another one.
  const isShown = () => isActiveProject(projectId) && useUiStore.getState().assemblyFinding === finding

  const ask = () => {
    if (!ready || busy || !isShown()) return
    // `locationVerified` is false when the finding matches but has no place on the drawing; the
    // question may still be asked then.
    const details = {
      board: { sourceId, manifestSha256 },
      instance: instanceId,
      directory,
      finding: { description, item: itemDescription, pointMm: point, recordedSourceSha256: sourceSha256 },
      locationVerified: position !== null,
      instruction:
        'Inspect the latest saved source and PCB-only report. Source may be shared. Explain the cause and proposed fix before editing; this is not schematic parity or an electrical pass.',
    }
    askAboutSurface(
      { projectId, label: `${instanceName} / PCB finding`, details: JSON.stringify(details) },
      `Explain this finding on ${instanceName}: ${description}. What should I check before fixing it?`,
    )
  }
  return (
    <SavedFindingOverlay
      description={description}
      detail={
        ready
          ? `${point.x.toFixed(3)}, ${point.y.toFixed(3)} mm · ${itemDescription}`
          : 'Location hidden until the saved PCB, project definition and displayed preview match this finding.'
      }
      point={point}
      position={position}
      outside={ready && !position}
      focusKey={finding}
      canFocus={() => visible && isShown()}
      busy={busy}
      onDismiss={() => useUiStore.getState().dismissAssemblyFinding()}
    >
      <Button size="sm" disabled={!ready || busy} onClick={ask}>
        Ask about finding
      </Button>
      <Button size="sm" variant="ghost" disabled={busy} onClick={() => isShown() && onOpenChecks()}>
        Back to checks
      </Button>
    </SavedFindingOverlay>
  )
}
