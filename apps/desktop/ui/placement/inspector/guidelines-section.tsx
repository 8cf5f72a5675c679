/*
 * Edits the advisory distances stored in the session itself, as opposed to settings of the view.
 * The values are read from the shown session and written through `change`; the two number fields
 * appear only while the targets are switched on.
 */
import { useStore } from 'zustand'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import type { SpacingGuidelines } from '../geometry/board/session.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked, shownSession } from '../workspace/workspace-state.ts'

/** Distances that one would like to see. Nothing enforces them. */
export function GuidelinesSection({ workspace: { change, view } }: { workspace: PlacementController }) {
  // The `!` requires an open session: without one, reading `spacingGuidelines` would throw.
  const { enabled, courtyard, edge } = useStore(view, (state) => shownSession(state)!.spacingGuidelines)
  const blocked = useStore(view, isBlocked)
  // Merges into the session that `change` hands over, so settings that aren't named keep their
  // values: `edit({ edge: 1 })` leaves `courtyard` and `enabled` alone.
  const edit = (changes: Partial<SpacingGuidelines>) =>
    change((session) => void Object.assign(session.spacingGuidelines, changes))
  // Zero is allowed as a distance, and both fields are disabled together while the workspace is
  // blocked.
  const distance = { unit: '', size: 'sm', min: 0, max: 10, step: 0.25, disabled: blocked } as const
  return (
    <section className="flex flex-col gap-2">
      <h3 className="text-base">Optional spacing guidelines</h3>
      <p className="zq-hint">Advisory only. These do not push parts or count as overlaps.</p>
      <CheckLine
        label="Show spacing targets"
        checked={enabled}
        disabled={blocked}
        onChange={(isOn) => edit({ enabled: isOn })}
      />
      {enabled && (
        <div className="grid grid-cols-2 gap-1.5">
          <NumberField
            {...distance}
            label="Courtyard · mm"
            value={courtyard}
            onChange={(value) => edit({ courtyard: value })}
          />
          <NumberField {...distance} label="Board edge · mm" value={edge} onChange={(value) => edit({ edge: value })} />
        </div>
      )}
    </section>
  )
}
