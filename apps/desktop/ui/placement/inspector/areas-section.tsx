/*
 * Lists the reserved areas of the shown session and lets them be added, edited, located and
 * removed. Values are read from the view state, and edits go back through the controller's
 * `change`, which hands over the session to modify. Fields find their area by its id at the time
 * of the edit, so ids have to be unique and stay the same.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import type { ReservedArea } from '../geometry/board/session.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked, shownSession } from '../workspace/workspace-state.ts'
import { TextField } from './text-field.tsx'

/**
 * Width and height of a new area, in mm.
 */
const NEW_SIZE = 5

/**
 * The names are keys of `ReservedArea`, used both to read a value and to write it back. Positions
 * may be negative, but width and height start at 0.1, so these fields can't make an area empty.
 */
const LENGTHS = [
  { name: 'x', label: 'X · mm', min: -10_000, max: 2000 },
  { name: 'y', label: 'Y · mm', min: -10_000, max: 2000 },
  { name: 'w', label: 'Width · mm', min: 0.1, max: 2000 },
  { name: 'h', label: 'Height · mm', min: 0.1, max: 2000 },
  { name: 'margin', label: 'Margin · mm', min: 0, max: 100 },
] as const

/** Room in which no part may stand. */
export function AreasSection({ workspace }: { workspace: PlacementController }) {
  const { reserveArea, view } = workspace
  // The empty list stands outside the selector: made inside, it would be a new array at each read
  // and look like a change.
  const areas = useStore(view, (state) => shownSession(state)?.reservedAreas) ?? []
  const blocked = useStore(view, isBlocked)
  const addArea = () => {
    // Read at the click, so the board's current size counts. A session must be shown by then.
    const { x, y, w, h } = shownSession(view.getState())!.board
    // Centred on the board: with x = 10 and w = 50 the area begins at 10 + 45 / 2 = 32.5 and ends
    // at 37.5. On a board narrower than 5 it reaches over both edges equally.
    reserveArea({ x: x + (w - NEW_SIZE) / 2, y: y + (h - NEW_SIZE) / 2, w: NEW_SIZE, h: NEW_SIZE })
  }
  return (
    <section className="flex flex-col gap-2">
      <h3 className="text-base">Reserved space</h3>
      <p className="zq-hint">Keep room for mounting hardware or mechanical features.</p>
      <Button size="sm" disabled={blocked} onClick={addArea}>
        + Reserve an area
      </Button>
      {areas.map((area) => (
        <details key={area.id}>
          <DisclosureSummary variant="compact" icon="stop" label={area.name} />
          <AreaFields workspace={workspace} area={area} disabled={blocked} />
        </details>
      ))}
    </section>
  )
}

interface Props {
  workspace: PlacementController
  area: ReservedArea
  /**
   * Holds back edits and removal. Locating an area stays possible, as it isn't tied to this flag.
   */
  disabled: boolean
}

function AreaFields({ workspace: { change, fit }, area, disabled }: Props) {
  // Takes only the fields that change, so the others keep what the session has for them.
  const edit = (changes: Partial<ReservedArea>) =>
    change(({ reservedAreas }) => {
      // If the area is gone by now, the changes land on a throwaway object and no other area is
      // touched.
      Object.assign(reservedAreas?.find(({ id }) => id === area.id) ?? {}, changes)
    })
  return (
    <div className="flex flex-col gap-2 pt-1">
      <TextField
        label="Name"
        maxLength={120}
        value={area.name}
        disabled={disabled}
        onChange={(name) => edit({ name })}
      />
      <div className="grid grid-cols-2 gap-1.5">
        {LENGTHS.map(({ name, ...limits }) => (
          <NumberField
            key={name}
            {...limits}
            unit=""
            size="sm"
            step={0.25}
            decimals={4}
            value={area[name]}
            disabled={disabled}
            onChange={(value) => edit({ [name]: value })}
          />
        ))}
        <Field label="Side">
          <Select
            size="sm"
            disabled={disabled}
            value={area.side}
            onChange={({ target }) => edit({ side: target.value as ReservedArea['side'] })}
          >
            <option value="both">Both</option>
            <option value="F">Front</option>
            <option value="B">Back</option>
          </Select>
        </Field>
      </div>
      <div className="flex gap-1.5">
        <Button size="sm" onClick={() => fit([area.id])}>
          Locate area
        </Button>
        <Button
          size="sm"
          variant="ghost"
          disabled={disabled}
          onClick={() =>
            change((session) => {
              // Removing the last area leaves an empty list, and a session without a list stays
              // without one.
              session.reservedAreas = session.reservedAreas?.filter(({ id }) => id !== area.id)
            })
          }
        >
          Remove area
        </Button>
      </div>
    </div>
  )
}
