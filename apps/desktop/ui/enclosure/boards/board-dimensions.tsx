import type { BoardFeatures } from '@orvenix/model/enclosure-fit'
import { useId } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/fields/field.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, featuresFor } from '../design/designer-state.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { BOARD_MODEL } from '../scene/model-ids.ts'
import { mm } from './lengths.ts'

/** How large the selected board is. */
export function BoardDimensions({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const { design, selectedBoard } = state
  return (
    <EnclosureBoardDimensions
      paths={design?.boards.map(({ path }) => path) ?? []}
      selected={selectedBoard}
      features={selectedBoard === null ? undefined : featuresFor(state, selectedBoard)}
      disabled={actionsDisabled(state)}
      onSelect={designer.selectBoard}
      onFocus={() => selectedBoard !== null && designer.camera.scene?.focusModel(BOARD_MODEL + selectedBoard)}
    />
  )
}

interface Props {
  /** The boards of the design. */
  paths: readonly string[]
  selected: string | null
  features: BoardFeatures | undefined
  disabled: boolean
  onSelect: (path: string | null) => void
  onFocus: () => void
}

export function EnclosureBoardDimensions({ paths, selected, features, disabled, onSelect, onFocus }: Props) {
  const id = useId()
  if (paths.length === 0) return null
  return (
    <section aria-label="Selected board measurements" className="grid gap-1.5">
      <div className="flex min-h-8 items-center justify-between">
        <label htmlFor={id} className="zq-label">
          Board measurements
        </label>
        {selected !== null && (
          <Button variant="ghost" size="sm" className="-me-2.5" disabled={disabled} onClick={onFocus}>
            Focus
          </Button>
        )}
      </div>
      <Select
        id={id}
        size="sm"
        className="w-full"
        value={selected ?? ''}
        disabled={disabled}
        onChange={({ currentTarget }) => onSelect(currentTarget.value || null)}
      >
        <option value="">Select a board…</option>
        {paths.map((path) => (
          <option key={path} value={path}>
            {enclosureFileLabel(path)}
          </option>
        ))}
      </Select>
      {selected !== null && features ? (
        <Measurements features={features} />
      ) : (
        <p className="zq-hint">
          {selected === null
            ? 'Click a board in 3D or choose one above.'
            : 'Board measurements are not available yet. Run a preview to read them.'}
        </p>
      )}
    </section>
  )
}

function Measurements({ features: { outline, thicknessMm } }: { features: BoardFeatures }) {
  const sizes = [
    ['Width', outline.widthMm],
    ['Length', outline.heightMm],
    ['Thickness', thicknessMm],
  ] as const
  return (
    <>
      <dl className="mt-1 grid grid-cols-3 gap-2">
        {sizes.map(([name, size]) => (
          <div key={name}>
            <dt className="text-xs text-muted">{name}</dt>
            <dd className="text-md font-medium tabular-nums">
              {mm(size)} <small className="text-sm font-normal text-muted">mm</small>
            </dd>
          </div>
        ))}
      </dl>
      <p className="zq-hint">
        PCB outline & thickness · components excluded{outline.closed === false && ' · outline needs review'}
      </p>
    </>
  )
}
