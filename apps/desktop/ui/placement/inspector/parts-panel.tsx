/*
 * Composes the parts tab according to how many parts are selected. With none there is a hint, with
 * one its fields and options, with several the align section; the actions and the context come
 * with any selection, and the list of all parts is there in each case. The sections don't talk to
 * each other: they share the workspace, so a choice made in the list reaches the rest through the
 * store.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { singlePart } from '../workspace/workspace-state.ts'
import { AlignSection } from './align-section.tsx'
import { ComponentList } from './component-list.tsx'
import { ContextSection } from './context-section.tsx'
import { PartFields } from './part-fields.tsx'
import { PartOptions } from './part-options.tsx'
import { SelectionActions } from './selection-actions.tsx'

/** What is selected, what stands around it, and all parts to choose from. */
export function PartsPanel({ workspace }: { workspace: PlacementController }) {
  const { selectParts, view } = workspace
  // Only the number is read here, so exchanging one selected part for another changes `part` but
  // not `count`.
  const count = useStore(view, (state) => state.selection.length)
  // Gives the heading its reference. Without a single part the heading falls back to the count,
  // such as "3 parts selected", or to the invitation to select one.
  const part = useStore(view, singlePart)
  return (
    <>
      <section>
        <div className="flex min-h-8 items-center gap-2">
          <h3 className={part ? 'zq-ref min-w-0 flex-1 truncate text-lg' : 'min-w-0 flex-1 text-base'}>
            {part?.ref ?? (count > 1 ? `${count} parts selected` : 'Select a component')}
          </h3>
          {count > 0 && (
            <Button variant="ghost" size="sm" className="-mr-2.5" onClick={() => selectParts([])}>
              Clear
            </Button>
          )}
        </div>
        {part && <PartFields workspace={workspace} part={part} />}
        {count === 0 && (
          <p className="zq-hint">
            Click a footprint on the board or find one below. Drag to move; use the arrow keys for precise nudges.
          </p>
        )}
        {count > 1 && <p className="zq-hint">Edit these components together. Locked members keep their group fixed.</p>}
        {count > 0 && <SelectionActions workspace={workspace} />}
        {part && <PartOptions workspace={workspace} part={part} />}
        {count > 1 && <AlignSection workspace={workspace} />}
      </section>
      {count > 0 && <ContextSection workspace={workspace} />}
      <ComponentList workspace={workspace} />
    </>
  )
}
