import { type KeyboardEvent, type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react'
import { Group, Panel, Separator, useDefaultLayout } from 'react-resizable-panels'
import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/field.tsx'
import { takesText } from '../../kit/keys.ts'
import { pageStorage } from '../../state/page-storage.ts'
import { useBoardPartSelection } from '../selection/board-part-selection.ts'
import type { LinkedFocus } from '../selection/comparison-controls.ts'
import { SvgTab } from '../tab/svg-tab.tsx'
import { Pane } from './pane.tsx'

interface Props {
  projectId: string
  /** The view that the user works in. */
  active: 'pcb' | 'schematic' | '3d'
  onOpenChecks: () => void
}

/** Below it there is no room for views beside each other. */
const NARROW = 620

/** The board and its schematic at once. A part that is selected in one comes into sight in the other. */
export function BoardComparison({ projectId, active, onOpenChecks }: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  const [isNarrow, setIsNarrow] = useState(false)
  useLayoutEffect(() => {
    const box = boxRef.current
    if (!box) return undefined
    const measure = () => setIsNarrow(box.clientWidth < NARROW)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(box)
    return () => observer.disconnect()
  }, [])

  const [focus, setFocus] = useState<LinkedFocus | null>(null)
  const followSelection = useCallback(
    (ref: string, origin: string | null) => setFocus((last) => ({ ref, origin, id: (last?.id ?? 0) + 1 })),
    [],
  )
  const selection = useBoardPartSelection({ projectId })
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || selection.ref === null || takesText(event.target)) return
    if ((event.target as Element).closest('[role="dialog"], [role="menu"]')) return
    event.preventDefault()
    selection.clear()
  }
  const pane = { projectId, focus, onSelect: followSelection }
  return (
    <div ref={boxRef} className="flex h-full flex-col pt-(--zq-canvas-bar)" onKeyDown={onKeyDown}>
      <SharedSelection selection={selection} onSelect={(ref) => followSelection(ref, null)} />
      <div className="min-h-0 flex-1 overflow-y-auto px-(--zq-canvas-gutter) pb-4">
        <Split key={String(isNarrow)} projectId={projectId} isNarrow={isNarrow}>
          <Pane {...pane} view="pcb" active={active === 'pcb'}>
            <SvgTab kind="pcb" active={active === 'pcb'} onOpenChecks={onOpenChecks} />
          </Pane>
          <Pane {...pane} view="schematic" active={active === 'schematic'}>
            <SvgTab kind="schematic" active={active === 'schematic'} />
          </Pane>
        </Split>
      </div>
    </div>
  )
}

interface SharedSelectionProps {
  selection: ReturnType<typeof useBoardPartSelection>
  onSelect: (ref: string) => void
}

/** The part that is selected in all views. */
function SharedSelection({ selection, onSelect }: SharedSelectionProps) {
  const { ref, ready, index, select, clear } = selection
  const references = index.data?.references ?? []
  const status = index.isError
    ? 'Component selection unavailable'
    : !ready
      ? 'Loading components…'
      : ref === null
        ? 'Click a part to focus it in the other view'
        : `${ref} selected · PCB & schematic`
  return (
    <div className="flex flex-none px-(--zq-canvas-gutter) pb-3">
      <div className="zq-float zq-toolbar min-w-0">
        <Select
          aria-label="Selected component across views"
          className="flex-none"
          disabled={!ready}
          value={ref !== null && references.includes(ref) ? ref : ''}
          onChange={({ target: { value } }) => {
            if (!value) return clear()
            select(value)
            onSelect(value)
          }}
        >
          <option value="">Select a part…</option>
          {references.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </Select>
        <span role="status" className="truncate px-2 text-sm text-muted">
          {status}
        </span>
        {ref !== null && (
          <>
            <hr />
            <Button variant="ghost" size="sm" onClick={clear}>
              Clear
            </Button>
          </>
        )}
      </div>
    </div>
  )
}

const NO_STORAGE = { getItem: () => null, setItem() {} }

interface SplitProps {
  projectId: string
  isNarrow: boolean
  children: [ReactNode, ReactNode]
}

/** Both views with a line between them to pull. Each project remembers it, for narrow and for wide places. */
function Split({ projectId, isNarrow, children: [first, second] }: SplitProps) {
  const id = `tallvine-three-view-columns-${isNarrow ? 'narrow' : 'tall'}-${projectId}`
  const layout = useDefaultLayout({ id, storage: pageStorage() ?? NO_STORAGE })
  return (
    <Group
      {...layout}
      orientation={isNarrow ? 'vertical' : 'horizontal'}
      className={isNarrow ? 'min-h-[640px]' : undefined}
    >
      <Panel id="pcb" defaultSize="50%" minSize="32%" maxSize="60%">
        {first}
      </Panel>
      <Separator
        aria-label="Resize PCB and other views"
        className={
          isNarrow ? 'zq-pane-handle my-1.5 h-px w-full bg-transparent' : 'zq-pane-handle mx-1.5 bg-transparent'
        }
      />
      <Panel id="other-views" minSize="40%">
        {second}
      </Panel>
    </Group>
  )
}
