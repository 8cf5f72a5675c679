/*
 * Offers the board picker, the two revision pickers and the save button, and shows how the last
 * save went. Choosing a board writes its path to the UI store; choosing a revision sets a pair by
 * hand through setCustom, which the parent puts before the timeline. Saving runs through
 * useSaving, which allows one save at a time and ties its success note to the version of the board
 * file. Once that version changes, the note goes away by itself.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { ProjectBoard, TimelineEntry } from '@orvenix/model/board-workspace'
import { useState } from 'react'
import { useBoardWorkspaceAction } from '../../../data/accessors/board-workspace.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { fileVersion } from '../../../data/inspections/file-version.ts'
import { Button } from '../../kit/button.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { Status } from '../../kit/feedback/status.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { BoardOptions } from '../pairs/board-options.tsx'
import { boardPickerLabel } from '../pairs/part-lines.ts'
import { dateLabel } from './history-labels.ts'
import { type RevisionPair, timelineEntryLabel } from './timeline.ts'

/**
 * The pair is what is on show, wherever it came from, and is null when there is nothing to
 * compare. Custom is set only when the pair was chosen by hand, and brings up "Back to timeline".
 */
interface Props {
  projectId: string
  board: ProjectBoard
  boards: readonly ProjectBoard[]
  entries: readonly TimelineEntry[]
  pair: RevisionPair | null
  custom: RevisionPair | null
  setCustom: (pair: RevisionPair | null) => void
}

/** Which board and which revisions, and the button that saves one more. */
export function HistoryBar({ projectId, board, boards, entries, pair, custom, setCustom }: Props) {
  const inBar = useToolbarSlot('data-area-toolbar-slot')
  // While a save runs, both the board picker and the save button are disabled.
  const { save, isSaving, outcome } = useSaving(projectId, board.path)
  const choose = (path: string) => {
    useUiStore.getState().setBoardWorkspacePath(projectId, path)
    focusIfLost(() => document.querySelector('[data-history-board]')) // the other board has a bar of its own
  }
  // Each revision picker changes one side and takes the other from the pair on show. From A and B,
  // choosing C as older gives C and B. Without a pair, the missing side is "worktree", the board
  // as it is now.
  return (
    <>
      {inBar(
        <div className="zq-float zq-toolbar min-w-0">
          <Tooltip text={board.path}>
            <Select
              aria-label="Board"
              data-history-board
              value={board.path}
              disabled={isSaving}
              onChange={({ target }) => choose(target.value)}
            >
              <BoardOptions boards={boards} chosen={board.path} />
            </Select>
          </Tooltip>
          <hr />
          <WorkspaceMenu
            align="end"
            label={
              <>
                Choose revisions
                <Icon name="chevronDown" width={14} height={14} aria-hidden />
              </>
            }
          >
            <div className="grid gap-3 p-2">
              <RevisionSelect
                {...{ board, boards, entries }}
                which="Older"
                value={pair?.from ?? 'worktree'}
                onChange={(from) => setCustom({ from, to: pair?.to ?? 'worktree' })}
              />
              <RevisionSelect
                {...{ board, boards, entries }}
                which="Newer"
                value={pair?.to ?? 'worktree'}
                onChange={(to) => setCustom({ from: pair?.from ?? 'worktree', to })}
              />
              {custom && (
                <Button size="sm" onClick={() => setCustom(null)}>
                  Back to timeline
                </Button>
              )}
            </div>
          </WorkspaceMenu>
          <Button variant="primary" size="sm" disabled={isSaving} onClick={() => void save()}>
            {isSaving ? 'Saving…' : 'Save this revision'}
          </Button>
        </div>,
      )}
      <PageHead
        title="Board history"
        text="Choose a board, then step through its saved revisions. Older is on the left; newer is on the right."
      >
        {outcome && 'note' in outcome && <Status state="saved">{outcome.note}</Status>}
        {outcome && 'error' in outcome && (
          <p role="alert" className="zq-status" data-tone="danger">
            {outcome.error}
          </p>
        )}
      </PageHead>
    </>
  )
}

/**
 * Keeps the state of saving for one board. The outcome is filtered on the way out and not cleared
 * by an effect, so an outdated note is gone in the same render that brings the new version.
 */
function useSaving(projectId: string, pcbPath: string) {
  const act = useBoardWorkspaceAction(projectId)
  const [isSaving, setSaving] = useState(false)
  // A note remembers in "of" which file version it speaks about. An error has no version, so it
  // stays until the next save begins.
  const [outcome, setOutcome] = useState<{ note: string; of: string | undefined } | { error: string } | null>(null)
  const { data: version } = useProject(projectId, ({ files }) => fileVersion(files, pcbPath))
  const save = async () => {
    // Stops a second call that comes in while the button is still being disabled or from
    // elsewhere.
    if (isSaving) return
    setSaving(true)
    setOutcome(null)
    try {
      const label = `Saved ${dateLabel(new Date().toISOString())}`
      // The answer tells whether a new revision was made. Anything but true is reported as one
      // that was already there, which is no error.
      const { created } = await act('board_revision_save', { pcbPath, label })
      // The version is the one from the render in which the save began. If the file changes in the
      // meantime, the two differ and the note isn't shown for a board that it doesn't describe.
      setOutcome({
        note: created === true ? 'Saved this revision.' : 'This exact revision was already saved.',
        of: version,
      })
    } catch (error) {
      // An error without a message would give an empty alert, hence the fixed text.
      setOutcome({ error: messageOf(error) || 'Could not save this revision.' })
    }
    // Reached after success and failure alike, as the catch above doesn't throw again. Without it
    // the button would stay disabled.
    setSaving(false)
  }
  // Once the board has changed, that is another revision.
  return { save, isSaving, outcome: outcome && 'note' in outcome && outcome.of !== version ? null : outcome }
}

/**
 * Values are refs: that of a timeline entry, or "file:" and a path for another board. The board
 * itself is filtered out of the others, since its revisions are listed already.
 */
interface RevisionSelectProps extends Pick<Props, 'board' | 'boards' | 'entries'> {
  which: 'Older' | 'Newer'
  value: string
  onChange: (ref: string) => void
}

/** All revisions, and the project's other boards as they are now. */
function RevisionSelect({ board, boards, entries, which, value, onChange }: RevisionSelectProps) {
  return (
    <Field label={which}>
      <Select
        aria-label={`${which} revision`}
        aria-labelledby={undefined}
        size="sm"
        value={value}
        onChange={({ target }) => onChange(target.value)}
      >
        {entries.map((entry) => (
          <option key={entry.ref} value={entry.ref}>
            {timelineEntryLabel(entry)}
          </option>
        ))}
        {boards
          .filter(({ path }) => path !== board.path)
          .map((other) => (
            <option key={other.path} value={`file:${other.path}`}>
              Other board: {boardPickerLabel(other, boards)}
            </option>
          ))}
      </Select>
    </Field>
  )
}
