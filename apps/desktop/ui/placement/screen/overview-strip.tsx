/*
 * Describes the board in one line for the classic layout and lets the user step through the
 * findings. Board facts, recovery text and findings come from the workspace store; the only state
 * of its own is which finding was visited last.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { Button } from '../../kit/button.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { shownSession } from '../workspace/workspace-state.ts'
import { sizeText } from './numbers.ts'

/** In the classic layout: what board this is, how its copy on this device stands, and the way through the findings. */
export function OverviewStrip({ workspace }: { workspace: PlacementController }) {
  const { focusParts, setInspector, view } = workspace
  // The selector builds a new object at each call. `useShallow` compares its fields instead,
  // without which each store update would count as a change.
  const { board, count, resized } = useStore(
    view,
    useShallow((state) => {
      const session = shownSession(state)!
      return { board: sizeText(session.board), count: session.parts.length, resized: session.resized }
    }),
  )
  const recovery = useStore(view, (state) => state.recovery)
  const findings = useStore(view, (state) => state.analysis.findings)
  const [cursor, setCursor] = useState(-1)
  // Wraps around: with three findings the cursor goes from -1 to 0, 1, 2 and back to 0. If the
  // list shrinks from five to two while it stands at 4, the next is 5 % 2 = 1, still within range.
  // An empty list would give NaN, which is why the button is disabled then.
  const showNext = () => {
    const next = (cursor + 1) % findings.length
    setCursor(next)
    focusParts(findings[next]!.ids)
    setInspector('review')
  }
  return (
    <div className="zq-placement-strip">
      <b className="font-medium">{board}</b>
      <Button variant="ghost" size="sm" onClick={() => setInspector('board')}>
        Resize board…
      </Button>
      <span className="text-muted">
        {count} components · {resized ? 'Resized outline' : 'Original outline'}
      </span>
      <Tooltip cut text={recovery} className="min-w-0 flex-1">
        <span role="status" className="block truncate text-muted">
          {recovery}
        </span>
      </Tooltip>
      <Button variant="ghost" size="sm" disabled={findings.length === 0} onClick={showNext}>
        Review next finding →
      </Button>
    </div>
  )
}
