/*
 * Shows board, schematic and 3D model side by side and keeps one selected part in common. The size
 * of the box picks one of three layouts, and the split remembers its sizes per project and layout.
 * A selection made in a pane or in the list above becomes a numbered focus request that goes to
 * all panes, together with the view it came from. Escape clears the selection unless something
 * nearer has a use for the key.
 */
import { type KeyboardEvent, type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react'
import { Group, Panel, Separator, useDefaultLayout } from 'react-resizable-panels'
import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { takesText } from '../../kit/focus/keys.ts'
import { ThreeDView } from '../../mechanical/embed/three-d-tab.tsx'
import { pageStorage } from '../../state/page-storage.ts'
import { useBoardPartSelection } from '../selection/board-part-selection.ts'
import type { LinkedFocus } from '../selection/comparison-controls.ts'
import { SvgTab } from '../tab/svg-tab.tsx'
import { Pane } from './pane.tsx'

interface Props {
  projectId: string
  /** The view that the user works in. */
  active: 'pcb' | 'schematic' | '3d'
  /**
   * Only the board's tab is given this.
   */
  onOpenChecks: () => void
}

/** All below each other, all beside each other, or the board at the left and the others at its right. */
type Layout = 'rows' | 'columns' | 'stacked'

/**
 * The order of the checks matters: 1280 by 380 gives columns although it is lower than 400. 1000
 * by 380 gives rows, 600 by 800 rows as well, and 1000 by 500 stacked.
 */
function layoutOf(width: number, height: number): Layout {
  if (height < 560 && width >= 1080) return 'columns'
  return width < 620 || height < 400 ? 'rows' : 'stacked' // rows scroll: each is high enough to see something
}

/** The board, its schematic and its model at once. A part that is selected in one comes into sight in the other. */
export function BoardComparison({ projectId, active, onOpenChecks }: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  const [layout, setLayout] = useState<Layout>('stacked')
  // Runs before the browser paints, so the "stacked" that the state begins with doesn't flash up
  // in a box of another shape.
  useLayoutEffect(() => {
    const box = boxRef.current
    if (!box) return undefined
    const measure = () => {
      // clientHeight includes the padding that keeps the canvas bar free, so it is taken off. A
      // box 600 high with 60 of padding counts as 540, which is low enough for columns.
      const bar = Number.parseFloat(getComputedStyle(box).paddingTop)
      setLayout(layoutOf(box.clientWidth, box.clientHeight - bar))
    }
    measure()
    // Fires for each change of size, but setting the same layout again changes nothing, so the
    // panes are only rebuilt when a limit is crossed.
    const observer = new ResizeObserver(measure)
    observer.observe(box)
    return () => observer.disconnect()
  }, [])

  const [focus, setFocus] = useState<LinkedFocus | null>(null)
  // The rising id makes choosing the same part twice two different requests, so a view can bring
  // it back into sight. Reading the last one inside the setter lets the callback keep its
  // identity.
  const followSelection = useCallback(
    (ref: string, origin: string | null) => setFocus((last) => ({ ref, origin, id: (last?.id ?? 0) + 1 })),
    [],
  )
  const selection = useBoardPartSelection({ projectId })
  const onKeyDown = (event: KeyboardEvent) => {
    // Without a selection the key is left alone, for others to use. In a text field it belongs to
    // the field.
    if (event.key !== 'Escape' || event.defaultPrevented || selection.ref === null || takesText(event.target)) return
    // Events inside a dialog or menu bubble up to here as well, and there Escape is meant for that
    // layer.
    if ((event.target as Element).closest('[role="dialog"], [role="menu"]')) return
    event.preventDefault()
    selection.clear()
  }
  // Every pane gets the same request; its origin tells where the selection was made, and is null
  // for the list.
  const pane = { projectId, focus, onSelect: followSelection }
  // The key makes a new Split for each layout, so sizes are read under the new name instead of
  // being carried over. The views inside are mounted anew with it.
  return (
    <div ref={boxRef} className="flex h-full flex-col pt-(--zq-canvas-bar)" onKeyDown={onKeyDown}>
      <SharedSelection selection={selection} onSelect={(ref) => followSelection(ref, null)} />
      <div className="min-h-0 flex-1 overflow-y-auto px-(--zq-canvas-gutter) pb-4">
        <Split key={layout} projectId={projectId} layout={layout}>
          <Pane {...pane} view="pcb" active={active === 'pcb'}>
            <SvgTab kind="pcb" active={active === 'pcb'} onOpenChecks={onOpenChecks} />
          </Pane>
          <Pane {...pane} view="schematic" active={active === 'schematic'}>
            <SvgTab kind="schematic" active={active === 'schematic'} />
          </Pane>
          <Pane {...pane} view="3d" active={active === '3d'}>
            <ThreeDView compact active={active === '3d'} />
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
  // Empty until the index has loaded, which leaves only the blank option in the list.
  const references = index.data?.references ?? []
  // An error is looked at first, or a failed index could be announced as still loading.
  const status = index.isError
    ? 'Component selection unavailable'
    : !ready
      ? 'Loading components…'
      : ref === null
        ? 'Click a part to focus it in the other views'
        : `${ref} selected · PCB, schematic & 3D`
  return (
    <div className="flex flex-none px-(--zq-canvas-gutter) pb-3">
      <div className="zq-float zq-toolbar min-w-0">
        <Select
          aria-label="Selected component across views"
          className="flex-none"
          disabled={!ready}
          value={ref !== null && references.includes(ref) ? ref : ''}
          onChange={({ target: { value } }) => {
            // The blank option has an empty value and means no part. It must not go on to
            // onSelect, which would ask the views to focus a part without a name.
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

/**
 * Used where the page has no storage: sizes can still be pulled, but are forgotten.
 */
const NO_STORAGE = { getItem: () => null, setItem() {} }

interface SplitProps {
  projectId: string
  layout: Layout
  /**
   * A fixed order of exactly three, since each child goes into a panel of its own.
   */
  children: [pcb: ReactNode, schematic: ReactNode, model: ReactNode]
}

/** What the sizes of each layout are remembered under. */
const VARIANTS = { rows: 'narrow', columns: 'short', stacked: 'tall' }

/** The views with lines between them to pull. Each project remembers its sizes, for each layout by itself. */
function Split({ projectId, layout, children: [pcb, schematic, model] }: SplitProps) {
  const storage = pageStorage() ?? NO_STORAGE
  // The outer split of stacked views in project p1 is kept under
  // "tallvine-three-view-columns-tall-p1". The words "columns" and "rows" here name the outer and
  // inner split, not the layout.
  const id = (split: string) => `tallvine-three-view-${split}-${VARIANTS[layout]}-${projectId}`
  const outer = useDefaultLayout({ id: id('columns'), storage })
  const inner = useDefaultLayout({ id: id('rows'), storage })
  // All three stand in one row: the board takes 33%, and the other two share 67% by halves, so
  // each gets about a third.
  const isRow = layout === 'columns'
  // The limits of the outer panels fit together: a board of at most 36% leaves at least 64%, and
  // one of 60% leaves 40%. Change them in pairs.
  return (
    <Group
      {...outer}
      orientation={layout === 'rows' ? 'vertical' : 'horizontal'}
      className={layout === 'rows' ? 'min-h-[960px]' : undefined}
    >
      <Panel
        id="pcb"
        defaultSize={isRow ? '33%' : '42%'}
        minSize={isRow ? '28%' : '32%'}
        maxSize={isRow ? '36%' : '60%'}
      >
        {pcb}
      </Panel>
      <Line name="Resize PCB and other views" isLying={layout === 'rows'} />
      <Panel id="other-views" defaultSize={isRow ? '67%' : '58%'} minSize={isRow ? '64%' : '40%'}>
        <Group {...inner} orientation={isRow ? 'horizontal' : 'vertical'}>
          <Panel id="schematic" defaultSize="50%" minSize={isRow ? '45%' : '40%'}>
            {schematic}
          </Panel>
          <Line name="Resize schematic and 3D views" isLying={!isRow} />
          <Panel id="3d" defaultSize="50%" minSize={isRow ? '45%' : '40%'}>
            {model}
          </Panel>
        </Group>
      </Panel>
    </Group>
  )
}

/**
 * The line lies flat between panes that are above each other and stands upright between
 * neighbours, so isLying has to follow the orientation of the group around it.
 */
const Line = ({ name, isLying }: { name: string; isLying: boolean }) => (
  <Separator
    aria-label={name}
    className={isLying ? 'zq-pane-handle my-1.5 h-px w-full bg-transparent' : 'zq-pane-handle mx-1.5 bg-transparent'}
  />
)
