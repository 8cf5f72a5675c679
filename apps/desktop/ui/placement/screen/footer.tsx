import { counted } from '@orvenix/common/counted'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { shownSession } from '../workspace/workspace-state.ts'

/** In the classic layout: what is selected, and what there is to look at. */
export function PlacementFooter({ workspace: { setInspector, view } }: { workspace: PlacementController }) {
  const selected = useStore(view, (state) => state.selection.length)
  const count = useStore(view, (state) => shownSession(state)!.parts.length)
  const checking = useStore(view, (state) => state.checking)
  const findings = useStore(view, (state) => state.analysis.findings.length)
  return (
    <footer className="zq-placement-footer">
      <span>{selected > 0 ? `${selected} selected` : `${count} components`}</span>
      <Button variant="ghost" size="sm" onClick={() => setInspector('review')}>
        {checking ? 'Checking…' : counted(findings, 'placement finding')}
      </Button>
      <span className="zq-placement-unchanged">Draft workspace · source board unchanged</span>
    </footer>
  )
}
