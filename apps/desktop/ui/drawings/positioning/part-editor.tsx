/*
 * Shows the panel in which a user picks a part near a place, enters its position, applies it and
 * takes it back. The components hold no React state of their own: they read one PartEditing object
 * and call its functions, and the changed edit state comes back to them through that object. A
 * typed value becomes a proposal through write, and submitting the form applies it. EditOutcome
 * tells the result and is exported apart, so it can stand outside the PartEditor. Whoever adds a
 * control must heed the flags for busy, proposal and changed board, which decide what may be
 * pressed.
 */
import type { FormEvent } from 'react'
import type { SavedPart } from '../../../data/accessors/saved-parts.ts'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { OpenInKicad } from '../../widgets/open-in-kicad.tsx'
import { BoardChecksButton } from './board-checks-button.tsx'
import { type PartEditing, unfinishedEdit } from './part-editing.ts'
import { nearestFirst, positionInWords, savedMessage } from './part-positions.ts'
import { openPlacementDraft } from './placement-entry.ts'
import { PositionField } from './position-field.tsx'

interface Props {
  editing: PartEditing
  onAsk: () => void
}

/** The parts near a place of the board, and the position of the one that is chosen. */
export function PartEditor({ editing, onAsk }: Props) {
  // A failed inspection is told here only while older data is still shown; without data
  // NearbyParts tells it, so there is one message at a time. LastMove likewise gives way to an
  // outcome, which brings its own revert button.
  const { near, part, busy, canPosition } = editing
  return (
    <>
      <NearbyParts editing={editing} />
      {near.isError && near.data && (
        <p role="alert" className="text-sm text-danger">
          The latest part inspection failed.{' '}
          <Button size="sm" disabled={busy} onClick={() => void near.refetch()}>
            Retry inspection
          </Button>
        </p>
      )}
      {!canPosition && !busy && (
        <p className="zq-hint">Waiting for the preview to match the saved PCB before applying part positions.</p>
      )}
      {part && (
        <>
          <PositionForm editing={editing} />
          <OpenInKicad projectId={editing.projectId} board={editing.board} />
          <Button size="sm" className="self-start" onClick={onAsk}>
            <Icon name="sparkles" width={16} height={16} aria-hidden />
            Ask about {part.ref}
          </Button>
          <CompareFootprint editing={editing} />
        </>
      )}
      {!editing.outcome && <LastMove editing={editing} />}
    </>
  )
}

/** The way back, whichever part is looked at. */
function LastMove({ editing }: Pick<Props, 'editing'>) {
  // Null until a move has been saved and found again on the board, and once more after it has been
  // taken back.
  if (!editing.lastMove) return null
  return (
    <div>
      <RevertButton editing={editing} />
      <p className="zq-hint">{wayBack(editing.lastMove)}</p>
    </div>
  )
}

/**
 * The button is off while a proposal or a save is pending, or when the known board isn't the one
 * that the move made. If the board's digest isn't known yet it stays on, since revert inspects the
 * board before it places the part.
 */
const RevertButton = ({ editing: { edit, canRevert } }: Pick<Props, 'editing'>) => (
  <Button variant="ghost" size="sm" className="-ml-2.5" disabled={!canRevert} onClick={edit.revert}>
    Revert last position
  </Button>
)

/**
 * The part in lastMove is the one from before the move: after a move from x 1 to x 5 the words are
 * made from x 1.
 */
const wayBack = ({ part }: SavedPart): string =>
  `Restore ${part.ref} to ${positionInWords(part)}. Available until the PCB changes; routing edits are not undone.`

/** How the last move has gone. It stays in sight, whatever else there is to say. */
export function EditOutcome({ editing }: Pick<Props, 'editing'>) {
  // The reminder goes before a failure, and a failure before an outcome. A failed reload leaves
  // the older outcome in the state, so asking for the outcome first would hide the failure.
  const { outcome, failure, isReminded, part, lastMove } = editing
  if (isReminded) return <FeedbackNotice tone="warning" title={unfinishedEdit(editing) ?? ''} />
  if (failure) {
    // Reloading needs a part to ask for, so without one the notice has no button.
    return (
      <FeedbackNotice tone="error" title={failure.title} actions={part && <ReloadButton editing={editing} />}>
        {failure.text}
      </FeedbackNotice>
    )
  }
  // A move that was taken back leaves no lastMove: its message then comes with the board checks
  // alone.
  return (
    outcome && (
      <>
        <p role="status" className="text-sm">
          {savedMessage(outcome)}
        </p>
        <div className="flex flex-wrap gap-2.5">
          {lastMove && (
            <Tooltip text={wayBack(lastMove)}>
              <RevertButton editing={editing} />
            </Tooltip>
          )}
          <BoardChecksButton projectId={editing.projectId} board={editing.board} />
        </div>
      </>
    )
  )
}

/**
 * Reloading keeps a proposal if its part still stands where the move began, and only renews the
 * board it starts from. With C1 proposed at x 5, a change to another part leaves the 5 in the
 * field; if C1 itself was moved, the proposal is dropped.
 */
const ReloadButton = ({ editing: { edit, busy, selection } }: Pick<Props, 'editing'>) => (
  <Button size="sm" disabled={busy} onClick={() => selection && edit.reload(selection)}>
    Reload part
  </Button>
)

function NearbyParts({ editing }: Pick<Props, 'editing'>) {
  const { near, place, part, busy, isProposal, choosePart } = editing
  const { data } = near
  // Data that is already there stays in use when a later inspection fails, so this is only for a
  // place about which nothing is known yet.
  if (!data) {
    return near.isError ? (
      <p role="alert">
        Could not inspect parts.{' '}
        <Button size="sm" onClick={() => void near.refetch()}>
          Retry
        </Button>
      </p>
    ) : (
      <p role="status" className="flex items-center gap-2 text-muted">
        <Spinner className="size-4" />
        Inspecting saved PCB…
      </p>
    )
  }
  // Made once for two places below: open while no part is chosen, folded away afterwards. It is
  // off during a proposal because the edit would refuse another part, while the selection shared
  // with other views would still change. The empty option is ignored, so it can't clear a choice.
  const picker = (
    <Field label="Component">
      <Select
        size="sm"
        aria-label="Select nearby PCB component"
        aria-labelledby={undefined}
        disabled={busy || isProposal}
        value={part?.ref ?? ''}
        onChange={({ target }) => target.value && choosePart(target.value)}
      >
        <option value="">Select a component</option>
        {nearestFirst(data.parts, place ?? data.parts[0]!).map(({ ref, value }) => (
          <option key={ref} value={ref}>
            {value ? `${ref} · ${value}` : ref}
          </option>
        ))}
      </Select>
    </Field>
  )
  // A single part needs no picker, as usePartEditing chooses it by itself. The key folds the
  // picker up again once another part has been chosen.
  return (
    <>
      {data.parts.length === 0 && !part && (
        <p className="zq-hint">No components found here. Click closer to the component you want to inspect.</p>
      )}
      {data.parts.length > 1 &&
        (part ? (
          <details key={part.ref}>
            <DisclosureSummary icon="pcb" label="Select nearby component" variant="compact" />
            <div className="flex flex-col gap-2 pt-2">
              <p className="zq-hint">Select a component already on this board.</p>
              {picker}
              {isProposal && (
                <p className="zq-hint">Apply or discard your position preview before changing the selection.</p>
              )}
            </div>
          </details>
        ) : (
          picker
        ))}
      {data.truncated && <p className="zq-hint">More parts are nearby. Select a more precise location.</p>}
    </>
  )
}

/** With the step that an arrow key takes. */
const FIELDS = [
  ['x', 'X (mm)', 0.1],
  ['y', 'Y (mm)', 0.1],
  ['rotation', 'Rotation (°)', 1],
] as const

/**
 * The fields are bound to texts, not numbers, so an entry that can't be read yet stays as it was
 * typed. Position is null meanwhile, which turns Apply off and shows the request for valid values.
 */
function PositionForm({ editing }: Pick<Props, 'editing'>) {
  // A proposal goes by the texts and isChanged by the parsed numbers, so another spelling of the
  // same number, such as 1.0 for 1, can be a proposal with nothing to apply.
  const { edit, part, position, texts, write, busy, canEdit, isChanged, isProposal, isSourceChanged } = editing
  if (!part || !texts) return null
  const reload = !editing.failure && <ReloadButton editing={editing} /> // a failure brings its own
  // Without preventDefault the browser would send the form and load the page anew. Apply asks
  // canApply itself, so it doesn't rely on the button being off.
  const onSubmit = (event: FormEvent) => {
    event.preventDefault()
    editing.apply()
  }
  // The reload button stands beside the notice of a changed board, or else in the folded part, not
  // in both. Rotating writes a proposal just as typing does: 45 becomes 135, and a rotation that
  // isn't a number counts as 0 and becomes 90.
  return (
    <>
      {isSourceChanged && (
        <div className="flex items-center gap-2">
          <p role="status">The PCB changed. Reload this part before applying edits.</p>
          {reload}
        </div>
      )}
      {part.locked && <p>This part or its group is locked. Unlock it in KiCad before positioning it here.</p>}
      <form className="flex flex-col gap-2.5" onSubmit={onSubmit}>
        <details key={part.ref}>
          <DisclosureSummary icon="move" label="Position & rotation" variant="compact" />
          <div className="flex flex-col gap-2.5 pt-2">
            <p className="zq-hint wrap-anywhere">
              {part.footprint || 'Embedded footprint'} · {part.flipped ? 'Bottom' : 'Top'}
            </p>
            <div className="grid grid-cols-3 gap-2">
              {FIELDS.map(([name, label, step]) => (
                <PositionField
                  key={name}
                  {...{ label, step }}
                  disabled={!canEdit}
                  value={texts[name]}
                  onChange={(value) => write({ [name]: value })}
                />
              ))}
            </div>
            <div className="flex items-center gap-2">
              <p className="zq-hint flex-1">Coordinates use KiCad’s board origin.</p>
              {!isSourceChanged && reload}
            </div>
          </div>
        </details>
        <p className="zq-hint">
          Drag the part to preview a move, or enter an exact position above. Applying keeps existing copper; review
          routing and run checks afterward.
        </p>
        {!busy && position && !isChanged && <p className="text-sm text-muted">No changes yet.</p>}
        {isProposal &&
          (position ? (
            <p role="status" className="text-sm tabular-nums">
              Preview · Not saved · X {position.x} mm · Y {position.y} mm · {position.rotation}°
            </p>
          ) : (
            <p role="status" className="text-sm text-danger">
              Enter valid X, Y and rotation values to apply, or discard this proposal.
            </p>
          ))}
        <div className="flex flex-wrap gap-1">
          <Button type="submit" variant="primary" size="sm" disabled={!editing.canApply}>
            {busy ? 'Saving / refreshing…' : 'Apply position'}
          </Button>
          <Button size="sm" disabled={!canEdit} onClick={editing.rotate}>
            Rotate 90°
          </Button>
          {isProposal && (
            <Button variant="ghost" size="sm" disabled={busy} onClick={edit.discard}>
              Discard preview
            </Button>
          )}
        </div>
      </form>
    </>
  )
}

/**
 * Opens a draft for the saved part, not for a proposal: during a move the selection is still the
 * part from which it goes, so the button waits until the move is applied or discarded.
 */
function CompareFootprint({ editing }: Pick<Props, 'editing'>) {
  const { projectId, board, selection, busy, isProposal, isSourceChanged } = editing
  if (!selection) return null
  // Both come from one selection, so the draft gets the digest of the board on which this part was
  // read.
  const { part, sourceSha256 } = selection
  return (
    <details key={part.ref}>
      <DisclosureSummary icon="measure" label="Compare footprint in a draft" variant="compact" />
      <div className="flex flex-col items-start gap-2 pt-2">
        <p className="zq-hint">
          Compare geometry and numbered pads for {part.ref}. This does not verify component function or update the BOM.
        </p>
        <Button
          size="sm"
          disabled={busy || isProposal || isSourceChanged}
          onClick={() =>
            openPlacementDraft({ projectId, tool: 'compare', ref: part.ref, sourceSha256, sourceId: board?.sourceId })
          }
        >
          Compare footprint…
        </Button>
      </div>
    </details>
  )
}
