/*
 * Tells in one line how the move of a part stands and offers the actions that fit. hasMoveStatus
 * decides whether there is anything to show; MoveStatus then takes its state from the editing
 * object and keeps none itself. The short wording comes from moveText, while the tooltip gives the
 * longer account of an outcome or a failure. A proposal brings the buttons to apply, rotate and
 * discard, an outcome those that follow a save, and dismissing is possible only with neither a
 * proposal nor a save under way.
 */
import { Button, IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useOpenInKicad } from '../../widgets/open-in-kicad.tsx'
import { BoardChecksButton } from './board-checks-button.tsx'
import { type PartEditing, unfinishedEdit } from './part-editing.ts'
import { positionInWords, savedMessage, shortOutcome } from './part-positions.ts'

interface Props {
  editing: PartEditing
}

/** Whether there is something to tell of a move, and nobody else tells it. */
export const hasMoveStatus = ({ tools, isProposal, busy, hasNews }: PartEditing): boolean =>
  tools !== 'parts' && (isProposal || busy || hasNews)

/** How far the move of a part has come, and what can be done with it. Stands beside the selected part's name. */
export function MoveStatus({ editing }: Props) {
  const { edit, isProposal, busy, isSourceChanged, selection, canRevert, failure, outcome } = editing
  const text = moveText(editing)
  const openElsewhere = useOpenInKicad(editing)
  // Sets the tone independently of the wording: a failure that is still kept colours the line even
  // while the text says that saving is going on.
  const isWarning = editing.isReminded || failure !== null || isSourceChanged
  return (
    <>
      <Tooltip text={outcome ? savedMessage(outcome) : failure ? `${failure.title} ${failure.text}` : text}>
        <span
          role="status"
          className="zq-status block truncate px-2 tabular-nums"
          data-tone={isWarning ? 'warning' : undefined}
        >
          {text}
        </span>
      </Tooltip>
      {openElsewhere && (
        <Tooltip text={openElsewhere}>
          <span role="status" className="zq-status px-2" data-tone="warning">
            Open in KiCad
          </span>
        </Tooltip>
      )}
      <hr />
      {(isSourceChanged || failure) && selection && (
        <Button variant="ghost" size="sm" disabled={busy} onClick={() => edit.reload(selection)}>
          Reload part
        </Button>
      )}
      {isProposal && (
        <>
          <Button variant="primary" size="sm" disabled={!editing.canApply} onClick={editing.apply}>
            {busy ? 'Saving…' : 'Apply position'}
          </Button>
          <Button variant="ghost" size="sm" disabled={!editing.canEdit} onClick={editing.rotate}>
            Rotate 90°
          </Button>
          <Button variant="ghost" size="sm" disabled={busy} onClick={edit.discard}>
            Discard preview
          </Button>
        </>
      )}
      {outcome && (
        <>
          {canRevert && (
            <Button variant="ghost" size="sm" onClick={edit.revert}>
              Revert last position
            </Button>
          )}
          <BoardChecksButton projectId={editing.projectId} board={editing.board} />
        </>
      )}
      {!isProposal && !busy && (
        <IconButton title="Dismiss" size="sm" onClick={edit.dismissNews}>
          <Icon name="close" width={16} height={16} aria-hidden />
        </IconButton>
      )}
    </>
  )
}

/**
 * The first state that holds wins, so the order is a ranking. With a proposal on a PCB that has
 * changed, the line asks for a reload instead of giving the new position, since the edit can't be
 * applied before that.
 */
function moveText(editing: PartEditing): string {
  const { part, position, busy, isProposal, isSourceChanged, isReminded, failure, outcome } = editing
  if (busy) return 'Saving / refreshing…'
  if (failure) return failure.title
  if (isReminded) return unfinishedEdit(editing) ?? ''
  if (isSourceChanged) return 'The PCB changed. Reload this part before applying edits.'
  // Without a position from the entered texts there are no numbers to show, so the line asks for
  // valid ones. Otherwise a part R2 reads "R2 · … · not saved", with its position in the middle.
  if (isProposal) return position ? `${part?.ref} · ${positionInWords(position)} · not saved` : 'Enter a valid position'
  // Comes last, so a finished move is reported only once no newer proposal, failure or save has
  // something to say.
  return outcome ? shortOutcome(outcome) : ''
}
