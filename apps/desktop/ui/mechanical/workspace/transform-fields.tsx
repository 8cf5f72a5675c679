/*
 * Edits the position, rotation and scale of the selected model as numbers. Every committed value
 * goes to the session as a patch that holds just the one property, so the other two stay out of
 * it. Which fields are open depends on the view store and on whether the model is a board lent by
 * the designer. Reset and removal go through the workspace, which acts on its own selection and is
 * given no id.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { FieldGroup } from '../../kit/fields/field.tsx'
import type { Vector } from '../assembly/assembly-items.ts'
import { isDesignerBoard, type ListedItem } from '../assembly/designer-boards.ts'
import { TransformNumber } from '../assembly/transform-number.tsx'
import { isEditable, isTransformable } from './mechanical-view.ts'
import type { Workspace } from './workspace.ts'

/**
 * The order must match that of the vector, since an axis is looked up by its index here.
 */
const AXES = ['X', 'Y', 'Z']

/** Where the selected model stands, in numbers. */
export function TransformFields({ workspace, item }: { workspace: Workspace; item: ListedItem }) {
  const { session, view } = workspace
  const editable = useStore(view, isEditable)
  // Guards position and rotation. The scale field does not ask for it and goes by editable and
  // isLent.
  const mayMove = useStore(view, isTransformable)
  // A lent board can be moved but turned about Z alone. Its scale is locked, and the buttons for
  // reset and removal are not shown.
  const isLent = isDesignerBoard(item.id)
  return (
    <details open className="mt-3">
      <DisclosureSummary
        variant="compact"
        icon="move"
        label={item.kind === 'import' ? 'Position, rotation & scale' : 'Transform'}
      />
      <VectorFields
        name="Position"
        unit="mm"
        step={0.1}
        value={item.position}
        disabled={() => !editable || !mayMove}
        onChange={(position) => session.patch(item.id, { position })}
      />
      <VectorFields
        name="Rotation"
        unit="°"
        step={1}
        value={item.rotation}
        disabled={(axis) => !editable || !mayMove || (isLent && axis !== 'Z')}
        onChange={(rotation) => session.patch(item.id, { rotation })}
      />
      <TransformNumber
        label="Uniform scale · 1 = original size"
        inputLabel="Model scale"
        unit="×"
        size="sm"
        className="mt-3"
        min={0.001}
        max={10_000}
        value={item.scale}
        disabled={!editable || isLent}
        onCommit={(scale) => session.patch(item.id, { scale })}
      />
      {!isLent && (
        <div className="-mx-2.5 mt-3 flex flex-wrap">
          <Button variant="ghost" size="sm" disabled={!editable} onClick={workspace.resetTransform}>
            Reset transform
          </Button>
          <Button
            variant="ghost"
            size="sm"
            className="text-danger"
            disabled={!editable}
            onClick={workspace.removeSelected}
          >
            Remove from assembly
          </Button>
        </div>
      )}
    </details>
  )
}

interface VectorProps {
  name: string
  unit: string
  step: number
  value: Vector
  /**
   * Asked per axis, so that a single field of a group can stay open: for a lent board, rotation
   * returns true for X and Y whatever else is allowed.
   */
  disabled: (axis: string) => boolean
  /**
   * Receives the whole vector, including the two axes that were not edited.
   */
  onChange: (value: Vector) => void
}

/**
 * The array method with returns a copy, so the vector from the store is not changed in place.
 * Committing 25 for Y on [10, 20, 30] replaces index 1 and passes on [10, 25, 30]. The cast is
 * needed because the copy is typed as a plain array.
 */
const VectorFields = ({ name, unit, step, value, disabled, onChange }: VectorProps) => (
  <FieldGroup label={`${name} · ${unit}`} className="mt-3">
    <div className="grid grid-cols-3 gap-1.5">
      {AXES.map((axis, index) => (
        <TransformNumber
          key={axis}
          label={`${name} ${axis}`}
          letter={axis}
          size="sm"
          step={step}
          decimals={2}
          value={value[index]!}
          disabled={disabled(axis)}
          onCommit={(number) => onChange(value.with(index, number) as Vector)}
        />
      ))}
    </div>
  </FieldGroup>
)
