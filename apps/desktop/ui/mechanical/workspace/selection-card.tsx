/*
 * Shows the selected item with its measured size, a choice of pointer tools, a button that centers
 * it on the PCB, and its transform in numbers. The item comes from the caller, while the mode and
 * the permissions are read from the view store. Choosing a tool changes the mode there, which in
 * turn decides whether the number fields are shown.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import type { ListedItem } from '../assembly/designer-boards.ts'
import { TransformFields } from './transform-fields.tsx'
import { useModelSize } from './use-scene.ts'
import type { Workspace } from './workspace.ts'
import { isEditable, isTransformable } from './mechanical-view.ts'

/**
 * The const assertion keeps each mode a literal type, as toggleMode is given it directly, while
 * satisfies still checks the icon names.
 */
const TOOLS = [
  { mode: 'translate', label: 'Move', icon: 'move' },
  { mode: 'rotate', label: 'Rotate', icon: 'rotate' },
  { mode: 'measure', label: 'Measure', icon: 'measure' },
] as const satisfies { mode: string; label: string; icon: IconName }[]

/** A board, or a part of the case, that is selected. */
export function SelectionCard({ workspace, item }: { workspace: Workspace; item: ListedItem }) {
  const { view } = workspace
  // Null or undefined until a size is known, which the card shows as loading.
  const dimensions = useModelSize(workspace)
  const editable = useStore(view, isEditable)
  // Moving and rotating need this on top of editable; measuring does not. An editable item that
  // may not be transformed therefore has Measure enabled and the other two disabled.
  const mayMove = useStore(view, isTransformable)
  // In measure mode the transform fields are unmounted. They are also keyed by the item's id, so
  // selecting another part builds them anew and no half-typed number passes from one part to the
  // next.
  const mode = useStore(view, (shown) => shown.mode)
  return (
    <FloatingPanel
      title={item.name}
      closeLabel="Close selection"
      onClose={workspace.closeSelection}
      className="zq-mechanical-right max-h-(--side-height)"
    >
      <p className="zq-ref">{dimensions ?? 'Loading dimensions…'}</p>
      <p className="zq-hint">World bounds · X × Y × Z</p>
      <div role="group" aria-label="Tool" className="zq-segment mt-3 flex">
        {TOOLS.map((tool) => (
          <Button
            key={tool.mode}
            size="sm"
            className="flex-1"
            aria-pressed={mode === tool.mode}
            disabled={!editable || (tool.mode !== 'measure' && !mayMove)}
            onClick={() => workspace.toggleMode(tool.mode)}
          >
            <Icon name={tool.icon} width={14} height={14} aria-hidden />
            {tool.label}
          </Button>
        ))}
      </div>
      <Button
        size="sm"
        className="mt-2 w-full"
        disabled={!editable || item.kind === 'board'}
        onClick={() => workspace.session.align(item.id)}
      >
        Center on PCB
      </Button>
      {mode !== 'measure' && <TransformFields key={item.id} workspace={workspace} item={item} />}
    </FloatingPanel>
  )
}
