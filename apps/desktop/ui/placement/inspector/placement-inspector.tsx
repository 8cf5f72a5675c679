/*
 * Frames the inspector: a header with a close button, the tabs, and the panel of the tab that
 * `inspector` names in the store. Choosing a tab goes through `setInspector`, and the new value
 * picks the title, label and component from `PANELS`. With `canvas` set the panel floats, may
 * stand at the start side, and can also be closed with Escape.
 */
import { useRef } from 'react'
import { useStore } from 'zustand'
import { cn } from '../../kit/cn.ts'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tabs } from '../../kit/bars/tabs.tsx'
import { useFocusArrival } from '../../kit/focus/use-focus-arrival.ts'
import { useFocusReturn } from '../../kit/focus/use-focus-return.ts'
import type { PlacementController } from '../workspace/controller.ts'
import type { InspectorTab } from '../workspace/workspace-state.ts'
import { BoardPanel } from './board-panel.tsx'
import { ChecksPanel } from './checks-panel.tsx'
import { PartsPanel } from './parts-panel.tsx'

/**
 * The keys are the tab ids kept in the store, and their order here is the order of the tabs. A new
 * tab needs an entry here and its id in `InspectorTab`.
 */
const PANELS = {
  parts: { title: 'Arrange parts', label: 'Parts', Panel: PartsPanel },
  review: { title: 'Layout checks', label: 'Checks', Panel: ChecksPanel },
  board: { title: 'Board dimensions', label: 'Board', Panel: BoardPanel },
}

/** Beside the board: the selected parts, what is to be looked at, and the board's own measures. */
export function PlacementInspector({ workspace }: { workspace: PlacementController }) {
  const { canvas, set, setInspector, view } = workspace
  const tab = useStore(view, (state) => state.inspector)
  // The side matters only together with `canvas`. The attributes built from it become undefined
  // when they don't apply, since React would otherwise write a `data-` attribute with the text
  // "false".
  const isAtStart = useStore(view, (state) => canvas && state.inspectorAtStart)
  // Counts as 0 until the checks are done, so the tab reads "Checks" during a run and "Checks (3)"
  // once 3 findings are certain.
  const findings = useStore(view, ({ analysis, checks }) => (checks === 'done' ? analysis.findings.length : 0))
  const { title, label, Panel } = PANELS[tab]
  const panelRef = useRef<HTMLElement>(null)
  useFocusReturn(panelRef)
  useFocusArrival(panelRef, tab)
  const tabs = (Object.keys(PANELS) as InspectorTab[]).map((id) => ({
    id,
    label: id === 'review' && findings > 0 ? `Checks (${findings})` : PANELS[id].label,
  }))
  return (
    <aside
      ref={panelRef}
      aria-label="Placement inspector"
      tabIndex={-1}
      data-side-panel={(canvas && !isAtStart) || undefined}
      data-at-start={isAtStart || undefined}
      className={cn('zq-panel zq-placement-inspector', canvas && 'zq-float')}
      onKeyDown={(event) => {
        // Read from the store at the key press, so this handler needs no subscription to either
        // value.
        const { preview, swap } = view.getState() // Escape lets go of these first
        // An Escape that something inside has already used is left alone, and so is one pressed
        // during a preview or a swap. `swap` is compared with null because it holds a part's id
        // when it is set.
        if (event.key !== 'Escape' || event.defaultPrevented || !canvas || preview || swap !== null) return
        // Marks the key as used, so that handlers further out which look at `defaultPrevented`
        // don't act on it as well.
        event.preventDefault()
        set({ inspectorOpen: false })
      }}
    >
      <header className="zq-head">
        <h2>{title}</h2>
        <IconButton title="Collapse placement inspector" size="sm" onClick={() => set({ inspectorOpen: false })}>
          <Icon name="close" width={16} height={16} aria-hidden />
        </IconButton>
      </header>
      <Tabs
        variant="underline"
        label="Placement details"
        className="flex-none px-1"
        tabs={tabs}
        value={tab}
        onChange={setInspector}
      />
      {/* Another tab is another element, which begins at its top. */}
      <div key={tab} role="tabpanel" aria-label={label} className="zq-body">
        <Panel workspace={workspace} />
      </div>
    </aside>
  )
}
