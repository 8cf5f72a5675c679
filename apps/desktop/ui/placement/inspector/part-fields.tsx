/*
 * Shows a single part's picture, value, footprint and pose, and lets the value and pose be edited.
 * Each edit is a callback for `change` that works on the session it is given, so the `part` prop
 * is only read and never written. The number fields hold absolute values, but `moveParts` and
 * `rotateParts` take differences, so each handler subtracts the shown value first.
 */
import { NumberField } from '../../kit/fields/number-field.tsx'
import type { PlacementPart } from '../geometry/board/session.ts'
import { moveParts, rotateParts } from '../geometry/moves/arrange.ts'
import { setPartValue } from '../geometry/moves/edit-part.ts'
import { FootprintPicture } from '../library/footprint-picture.tsx'
import { fmt } from '../screen/numbers.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { useSelectionLimits } from './selection.ts'
import { TextField } from './text-field.tsx'

interface Props {
  workspace: PlacementController
  part: PlacementPart
}

/** What one part is, and where it stands. */
export function PartFields({ workspace, part }: Props) {
  const { change } = workspace
  // `blocked` alone governs the value. Moving also needs the part not to be `fixed`, and an anchor
  // takes away just the axis it holds, whereas turning is ruled out by any anchor.
  const { blocked, fixed, anchoredX, anchoredY } = useSelectionLimits(workspace)
  // These are the starting points for the differences. With x at 10, entering 12.5 moves the part
  // by 2.5 and leaves y alone; with the angle at 90, entering 0 turns it by -90.
  const { id, x, y, angle } = part
  // The rotation field spreads this as well and then sets `step` to 90. That prop has to come
  // after the spread, or 0.25 would win.
  const place = { unit: '', size: 'sm', step: 0.25, decimals: 4 } as const
  return (
    <div className="flex flex-col gap-2.5">
      <div className="flex gap-3">
        <FootprintPicture part={part} className="h-16 w-24 flex-none rounded-md bg-bg" />
        <TextField
          label="Value"
          inputLabel="Part value"
          value={part.value}
          disabled={blocked}
          onChange={(value) =>
            change(({ parts }) =>
              setPartValue(
                parts.find((other) => other.id === id)!,
                value,
              ),
            )
          }
        />
      </div>
      <p className="zq-hint wrap-anywhere">
        {part.footprint} · {part.side === 'F' ? 'Front' : 'Back'} · {fmt(angle)}°
      </p>
      <div className="grid grid-cols-3 gap-1.5">
        <NumberField
          {...place}
          label="X · mm"
          value={x}
          disabled={fixed || anchoredX}
          onChange={(next) => change((session) => void moveParts(session, [id], next - x, 0))}
        />
        <NumberField
          {...place}
          label="Y · mm"
          value={y}
          disabled={fixed || anchoredY}
          onChange={(next) => change((session) => void moveParts(session, [id], 0, next - y))}
        />
        <NumberField
          {...place}
          label="Rotation · °"
          inputLabel="Rotation · degrees"
          step={90}
          value={angle}
          disabled={fixed || part.anchor !== undefined}
          onChange={(next) => change((session) => rotateParts(session, [id], next - angle))}
        />
      </div>
    </div>
  )
}
