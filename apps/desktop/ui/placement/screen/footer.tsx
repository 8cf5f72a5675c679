/*
 * Sums up the classic layout in one line: the number of selected parts, or of all parts if none is
 * selected, and the state of the checks on a button that opens the review panel.
 */
import { counted } from '@orvenix/common/counted'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { shownSession } from '../workspace/workspace-state.ts'

/** In the classic layout: what is selected, and what there is to look at. */
export function PlacementFooter({ workspace: { setInspector, view } }: { workspace: PlacementController }) {
  const selected = useStore(view, (state) => state.selection.length)
  // The `!` needs a shown session, so the footer must be mounted only while there is one.
  const count = useStore(view, (state) => shownSession(state)!.parts.length)
  // Serves as the key into the table of button texts, so a new state of the checks needs a text
  // there as well.
  const checks = useStore(view, (state) => state.checks)
  const findings = useStore(view, (state) => state.analysis.findings.length)
  return (
    <footer className="zq-placement-footer">
      <span>{selected > 0 ? `${selected} selected` : `${count} components`}</span>
      <Button variant="ghost" size="sm" onClick={() => setInspector('review')}>
        {{ running: 'Checking…', failed: 'Could not check', done: counted(findings, 'placement finding') }[checks]}
      </Button>
      <span className="zq-placement-unchanged">Draft workspace · source board unchanged</span>
    </footer>
  )
}
