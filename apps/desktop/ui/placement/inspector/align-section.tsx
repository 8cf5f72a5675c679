/*
 * Lines up or spaces the selected parts in two ways. The mode buttons edit the session directly
 * through `alignParts`, while exact spacing is sent as a job and comes as a proposal under its own
 * title. Direction and gap are kept in the workspace's view state, and only the spacing job reads
 * them here.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import { alignParts } from '../geometry/moves/arrange.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { useSelectionLimits } from './selection.ts'

/**
 * `as const` keeps each mode a literal type instead of a plain string, so that it can be checked
 * against what `alignParts` takes.
 */
const MODES = [
  ['align-y', 'Align row'],
  ['align-x', 'Align column'],
  ['distribute-x', 'Distribute X'],
  ['distribute-y', 'Distribute Y'],
] as const

/** Several parts in a row, at equal distances or with exact gaps. */
export function AlignSection({ workspace }: { workspace: PlacementController }) {
  // These functions are called without their controller, so they must not rely on `this`.
  const { change, propose, set, view } = workspace
  // Fixed parts disable the buttons only; direction and gap can still be set for a later
  // selection.
  const { fixed } = useSelectionLimits(workspace)
  // Each value has its own selector, so the section renders again only when one of these three
  // changes. An object built in a single selector would be new at each read.
  const selection = useStore(view, (state) => state.selection)
  const gap = useStore(view, (state) => state.gap)
  const axis = useStore(view, (state) => state.axis)
  return (
    <details className="mt-2">
      <DisclosureSummary variant="compact" icon="move" label="Align & space" />
      <div className="flex flex-col gap-2 pt-1">
        <div className="grid grid-cols-2 gap-1.5">
          {MODES.map(([mode, label]) => (
            <Button
              key={mode}
              size="sm"
              disabled={fixed}
              onClick={() => change((session) => alignParts(session, selection, mode))}
            >
              {label}
            </Button>
          ))}
        </div>
        <div className="grid grid-cols-2 gap-1.5">
          <Field label="Direction">
            <Select size="sm" value={axis} onChange={({ target }) => set({ axis: target.value as 'x' | 'y' })}>
              <option value="x">Horizontal</option>
              <option value="y">Vertical</option>
            </Select>
          </Field>
          <NumberField
            label="Gap · mm"
            unit=""
            size="sm"
            min={0}
            max={100}
            step={0.25}
            value={gap}
            onChange={(value) => set({ gap: value })}
          />
        </div>
        <Button
          size="sm"
          disabled={fixed}
          onClick={() => void propose({ kind: 'space', ids: [...selection], axis, gap }, 'Exact spacing')}
        >
          Preview spacing
        </Button>
      </div>
    </details>
  )
}
