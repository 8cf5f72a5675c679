/*
 * Frames one view of a board with a header and makes it the workspace's tab as soon as a pointer
 * goes down or focus lands inside it. The section and both header buttons share `activate`, which
 * reads the UI store at the moment of the event. The drawing gets its settings through
 * `ComparisonControls`, including an empty element of the header as `target`.
 */
import { type ReactNode, useMemo, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ComparisonControls, type PaneControls } from '../selection/comparison-controls.ts'

const LABELS = { pcb: 'PCB', schematic: 'Schematic', '3d': '3D' }

interface Props extends Pick<PaneControls, 'view' | 'focus' | 'onSelect'> {
  projectId: string
  /** Whether it is the view that the user works in. */
  active: boolean
  children: ReactNode
}

/** One of several views side by side. Whatever is done in it makes it the one in use first. */
export function Pane({ projectId, view, active, focus, onSelect, children }: Props) {
  const label = LABELS[view]
  // Kept as state, not as a ref: the element exists only after the first render, and setting it
  // renders again with the real target in `controls`.
  const [target, setTarget] = useState<HTMLElement | null>(null)
  const controls = useMemo(() => ({ target, label, view, focus, onSelect }), [target, label, view, focus, onSelect])
  const activate = () => {
    // One click can run this on pointer down, on focus and on click. Once `boardTab` equals
    // `view`, the later runs change nothing.
    const { boardTab, setWorkspaceTab } = useUiStore.getState()
    if (isActiveProject(projectId) && boardTab !== view) setWorkspaceTab(view)
  }
  const expand = () => {
    // The tab is set before the comparison ends, so the view left alone is this one.
    activate()
    if (isActiveProject(projectId)) useUiStore.getState().setBoardComparison(false)
  }
  return (
    <section
      className="zq-pane h-full"
      aria-label={`${label} comparison pane`}
      data-view={view}
      data-active={active}
      onPointerDownCapture={activate}
      onFocusCapture={activate}
    >
      <header>
        <Button variant="ghost" size="sm" aria-pressed={active} onClick={activate}>
          {label}
        </Button>
        <div ref={setTarget} className="flex min-w-0 flex-1 items-center justify-end gap-2" />
        <Tooltip text={`View ${label} on its own`}>
          <Button variant="ghost" size="sm" aria-label={`Expand ${label}`} onClick={expand}>
            ↗
          </Button>
        </Tooltip>
      </header>
      <div className="@container min-h-0 flex-1 bg-bg [--zq-canvas-bar:8px] [--zq-canvas-gutter:8px]">
        <ComparisonControls value={controls}>{children}</ComparisonControls>
      </div>
    </section>
  )
}
