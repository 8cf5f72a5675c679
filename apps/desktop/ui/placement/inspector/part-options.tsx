/*
 * Sets what ties one part to a board edge and starts a swap or a change of footprint. Anchor,
 * offset and overhang are edited in the session through `change`. Swapping and replacing only put
 * the part's id into the workspace state with `set`, so nothing in the session changes at that
 * click. The offset and the overhang switch are shown only for a part that has an anchor.
 */
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import { EdgeAnchor } from '../geometry/board/anchors.ts'
import type { PlacementPart, PlacementSession } from '../geometry/board/session.ts'
import { setAnchor, setAnchorOffset } from '../geometry/moves/edit-part.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { useSelectionLimits } from './selection.ts'

interface Props {
  workspace: PlacementController
  part: PlacementPart
}

/** What holds one part in its place, and what could stand there instead. */
export function PartOptions({ workspace, part }: Props) {
  const { change, set } = workspace
  // The anchor, its offset, the swap and the replacement need a part that isn't `fixed`. The
  // overhang switch asks only for `blocked`.
  const { blocked, fixed } = useSelectionLimits(workspace)
  // A part with an anchor or a group can't be swapped, though it can still get another footprint.
  const { id, anchor, group } = part
  // Looks the part up by id in the session that `change` provides, since edits belong on that
  // object and not on the `part` prop. The `!` relies on the part still being there. `act` gets
  // the session too, because `setAnchor` needs both.
  const edit = (act: (part: PlacementPart, session: PlacementSession) => void) =>
    change((session) =>
      act(
        session.parts.find((other) => other.id === id)!,
        session,
      ),
    )
  return (
    <div className="mt-3 flex flex-col gap-2">
      <label className="flex items-center gap-3 text-sm">
        <span className="flex-1">Edge anchor</span>
        <Select
          size="sm"
          disabled={fixed}
          value={anchor?.edge ?? ''}
          onChange={({ target }) => {
            // The cast holds because the select offers nothing but "Free to move" and the edges of
            // the `EdgeAnchor` schema. An edge added to that schema turns up in the list without a
            // change here.
            const edge = target.value as EdgeAnchor['edge'] | ''
            // Choosing "Free to move" takes this same path, so `setAnchor` also handles the case
            // in which no edge is wanted.
            edit((copy, session) => setAnchor(session, copy, edge))
          }}
        >
          <option value="">Free to move</option>
          {EdgeAnchor.shape.edge.options.map((edge) => (
            <option key={edge}>{edge}</option>
          ))}
        </Select>
      </label>
      {anchor && (
        <>
          <NumberField
            label="Anchor origin offset · mm"
            unit=""
            size="sm"
            min={-2000}
            max={2000}
            step={0.25}
            decimals={4}
            value={anchor.offset}
            disabled={fixed}
            onChange={(offset) => change((session) => setAnchorOffset(session, id, offset))}
          />
          <CheckLine
            label="Allow overhang at this edge"
            checked={part.overhang ?? false}
            disabled={blocked}
            onChange={(overhang) => edit((copy) => void (copy.overhang = overhang))}
          />
        </>
      )}
      <div className="-ml-2.5 flex flex-col items-start">
        <Button
          variant="ghost"
          size="sm"
          disabled={fixed || anchor !== undefined || !!group}
          onClick={() => set({ swap: id })}
        >
          Swap position…
        </Button>
        <Button variant="ghost" size="sm" disabled={fixed} onClick={() => set({ library: { target: id } })}>
          Compare replacement footprint…
        </Button>
      </div>
      <p className="zq-hint">Compare library or local footprints, dimensions, pin 1 and pad-to-net mappings.</p>
      <p className="zq-hint">Geometry: {part.geometrySource}. Orange dot marks pin 1.</p>
    </div>
  )
}
