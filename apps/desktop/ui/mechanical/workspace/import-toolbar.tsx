/*
 * Draws the tools for one selected imported model: a toolbar to move, align and measure it, a row
 * for its units, and a section with its transform fields. Mode, editability and confirmed scales
 * come from the workspace's view store; changes go out through the session or the workspace's
 * actions. The open details and the chosen unit are stored with the model's id and scale, so they
 * stop counting when another model is selected, without an effect that resets them.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import type { ListedItem } from '../assembly/designer-boards.ts'
import { ImportToolIcon } from '../assembly/import-tool-icon.tsx'
import { isEditable } from './mechanical-view.ts'
import { TransformFields } from './transform-fields.tsx'
import { useModelSize } from './use-scene.ts'
import type { Workspace } from './workspace.ts'

/**
 * Each scale is the number of millimetres in one unit: a mesh 4 units long becomes 40 mm with cm
 * and 101.6 mm with in.
 */
const UNITS = [
  { scale: 1, label: 'mm' },
  { scale: 10, label: 'cm' },
  { scale: 25.4, label: 'in' },
]

interface Props {
  workspace: Workspace
  item: ListedItem
}

/**
 * The state before a choice is made. `scale` is read only when `of` equals the subject of the
 * model on show.
 */
const NO_CHOICE = { of: '', scale: 1 }

/** What the user does here holds for one model at one scale. */
const subject = ({ id, scale }: ListedItem) => `${scale} ${id}`

/** The tools of an imported model that is selected. */
export function ImportToolbar({ workspace, item }: Props) {
  // Holds the subject whose details are open, not a boolean. When the scale of model `a` goes from
  // 1 to 10, its subject goes from `1 a` to `10 a` and the section closes.
  const [detailed, setDetailed] = useState('')
  const showsDetails = detailed === subject(item)
  const { toggleMode, view } = workspace
  const dimensions = useModelSize(workspace)
  const editable = useStore(view, isEditable)
  // While measuring, the details section keeps the dimensions but drops the transform fields.
  const mode = useStore(view, (shown) => shown.mode)
  return (
    <>
      <section aria-label="Selected model" className="zq-mechanical-import zq-float">
        <div role="toolbar" aria-label="Selected model tools" className="zq-toolbar">
          <Icon name="cube" width={16} height={16} className="ms-2 flex-none text-muted" aria-hidden />
          <Tooltip cut text={item.name} className="me-2 block max-w-48 min-w-0 flex-1 truncate">
            <b>{item.name}</b>
          </Tooltip>
          <Button
            variant="ghost"
            size="sm"
            aria-pressed={mode === 'translate'}
            disabled={!editable}
            onClick={() => toggleMode('translate')}
          >
            <ImportToolIcon name="move" />
            Move
          </Button>
          <AlignMenu workspace={workspace} item={item} />
          <Button
            variant="ghost"
            size="sm"
            aria-pressed={mode === 'measure'}
            disabled={!editable}
            onClick={() => toggleMode('measure')}
          >
            <ImportToolIcon name="measure" />
            Measure
          </Button>
          <MoreActions workspace={workspace} onDetails={() => setDetailed(showsDetails ? '' : subject(item))} />
        </div>
        <Units workspace={workspace} item={item} />
      </section>
      {showsDetails && (
        <section
          aria-label="Position, rotation & scale"
          className="zq-mechanical-right zq-panel zq-float max-h-(--side-height)"
        >
          <div className="zq-body pt-3">
            <p className="zq-hint">{dimensions ?? 'Reading dimensions…'} · world bounds</p>
            {mode !== 'measure' && <TransformFields key={item.id} workspace={workspace} item={item} />}
          </div>
        </section>
      )}
    </>
  )
}

function AlignMenu({ workspace: { session, view }, item }: Props) {
  // The first option has an empty value, which is handed to `session.align` as undefined: no
  // particular board was asked for.
  const [target, setTarget] = useState('')
  const editable = useStore(view, isEditable)
  // The filter runs outside the selector. Inside it, each call would return a new array, which
  // `useStore` would take for a change even if the same boards were in it.
  const boards = useStore(view, ({ listed }) => listed).filter(({ kind, visible }) => kind === 'board' && visible)
  return (
    <WorkspaceMenu
      ariaLabel="Align model"
      label={
        <>
          <ImportToolIcon name="align" />
          Align
        </>
      }
    >
      <div className="grid gap-2 p-2">
        Align with
        <Select
          size="sm"
          aria-label="Alignment target board"
          value={target}
          onChange={(event) => setTarget(event.currentTarget.value)}
        >
          <option value="">First visible board</option>
          {boards.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
        <Button
          size="sm"
          disabled={!editable || boards.length === 0}
          onClick={() => session.align(item.id, target || undefined)}
        >
          Center over board
        </Button>
        <p className="zq-hint">Keeps the model’s height and rotation.</p>
      </div>
    </WorkspaceMenu>
  )
}

function MoreActions({ workspace, onDetails }: { workspace: Workspace; onDetails: () => void }) {
  const { toggleMode, view } = workspace
  const hasDesigner = useStore(view, ({ designer }) => designer !== null)
  const editable = useStore(view, isEditable)
  const mode = useStore(view, (shown) => shown.mode)
  // Makes the entries that need an editable assembly. The two plain buttons below, for the details
  // and for closing the selection, stay usable while the assembly is busy or the lid is lifted.
  // Without `isPressed` the entry has no `aria-pressed` at all, so it isn't announced as a toggle.
  const action = (label: string, run: () => void, isPressed?: boolean) => (
    <button type="button" aria-pressed={isPressed} disabled={!editable} onClick={run}>
      {label}
    </button>
  )
  return (
    <WorkspaceMenu align="end" ariaLabel="More model actions" label={<Icon name="more" aria-hidden />}>
      {action('Rotate model', () => toggleMode('rotate'), mode === 'rotate')}
      <button type="button" onClick={onDetails}>
        Position, rotation & scale
      </button>
      {hasDesigner && action('Use as enclosure', workspace.openAsEnclosure)}
      {action('Reset transform', workspace.resetTransform)}
      {action('Remove from assembly', workspace.removeSelected)}
      <button type="button" onClick={workspace.closeSelection}>
        Close selection
      </button>
    </WorkspaceMenu>
  )
}

/** A mesh doesn't say what its numbers mean, so the user does. Until that is confirmed nothing changes. */
function Units({ workspace, item }: Props) {
  const { session, view } = workspace
  // Null as long as the size isn't known, which keeps the confirm button disabled until then.
  const dimensions = useModelSize(workspace)
  const editable = useStore(view, isEditable)
  // A model without an entry gives undefined, which equals no scale, so it counts as unconfirmed.
  const confirmed = useStore(view, ({ assembly }) => assembly.confirmedScales[item.id])
  const [choice, setChoice] = useState(NO_CHOICE)
  // A choice counts only for the model and scale it was made at. With an item at scale 1, picking
  // cm makes this 10 while `item.scale` stays 1; once confirming has set the item to 10, the
  // subject differs and the item's own scale is used.
  const scale = choice.of === subject(item) ? choice.scale : item.scale
  // Judged by the file's extension in either case. It locks the unit list, but the scale can still
  // be confirmed.
  const isGlb = /\.glb$/i.test(item.path)
  // The confirmed scale, the item's scale and the one in the list must all agree. If 10 was
  // confirmed and the item now has 20, the button asks again; the same goes for a unit that was
  // picked but not yet confirmed.
  const isConfirmed = confirmed === scale && item.scale === scale
  return (
    <div className="flex items-center gap-2 border-t border-line px-3 py-1.5 text-sm">
      Units:
      <Tooltip
        text={
          isGlb ? 'GLB units are converted to millimetres automatically' : 'Choose the units used by this STL or OBJ'
        }
      >
        <Select
          size="sm"
          className="w-auto"
          aria-label="Imported model units"
          disabled={!editable || isGlb}
          value={scale}
          onChange={(event) => setChoice({ of: subject(item), scale: Number(event.currentTarget.value) })}
        >
          {UNITS.map((unit) => (
            <option key={unit.scale} value={unit.scale}>
              {unit.label}
            </option>
          ))}
          {UNITS.every((unit) => unit.scale !== scale) && <option value={scale}>Custom ×{scale}</option>}
        </Select>
      </Tooltip>
      <Button
        size="sm"
        disabled={isConfirmed || !editable || dimensions === null}
        onClick={() => {
          session.confirmScale(item.id, scale)
          setChoice(NO_CHOICE) // it would hold again after undo
        }}
      >
        {isConfirmed ? 'Scale confirmed' : 'Confirm scale'}
      </Button>
    </div>
  )
}
