/*
 * Shows one dialog for both directions of the output trash, chosen by whether `paths` is null.
 * useTrash supplies the items, the selection and the state. While there is neither an outcome nor
 * an error, the dialog shows the list with its checkboxes; confirming calls `apply`, and the
 * resulting `outcome` replaces the list with a line for each file. From that result the user can
 * refresh, close, or restore at once what has just been moved. While the state is busy, closing is
 * disabled and leaving the project is guarded.
 */
import { counted } from '@orvenix/common/counted'
import type { OutputTrashResult } from '@orvenix/model/core-answers'
import { useMemo } from 'react'
import { formatFileSize } from '../../kit/byte-size.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Table } from '../../kit/lists/table.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useProjectExitGuard } from '../../state/navigation.ts'
import { dayAndTimeText } from '../../kit/times.ts'
import { type TrashItem, useTrash } from './use-trash.ts'

interface Props {
  projectId: string
  /** The files to move; null to restore what lies in the trash. */
  paths: readonly string[] | null
  /**
   * OutputsLibrary unmounts the dialog here, so the choice of files and the result are gone
   * afterwards.
   */
  onClose: () => void
  /** Gets the files that have moved, none where nobody knows what has. */
  onChanged: (paths: string[]) => void
}

/** Moves outputs to the trash after a look at each, and brings them back from there. */
export function OutputTrashDialog({ projectId, paths, onClose, onChanged }: Props) {
  const { items, selected, outcome, error, state, load, apply, toggle } = useTrash(projectId, paths, onChanged)
  const busy = state === 'busy'
  // Nearly all wording, the button's colour and the empty state follow from this one flag. An
  // empty array still means moving; only null means restoring.
  const restores = paths === null
  // Collects the trash ids for the offer to take the move back. Rows that failed or have no id
  // give an empty array, which flatMap drops: three rows of which two moved with ids give two ids,
  // and the button says "Restore 2 moved files". In restore mode it stays empty, so that button
  // doesn't appear.
  const moved = restores ? [] : (outcome?.rows ?? []).flatMap((row) => (isMoved(row) && row.id ? row.id : []))

  // Registers with a higher priority number than OutputsLibrary uses for itself, 5 or 40. Before
  // there is an outcome `results` is undefined, and JSON.stringify then leaves the key out.
  useAssistantSurface({
    projectId,
    label: restores ? 'Output Trash / Restore' : 'Output Trash / Confirmation',
    priority: 45,
    details: JSON.stringify({
      view: restores ? 'Restore saved outputs' : 'Move selected output files to recoverable Trash',
      paths,
      selected,
      results: outcome?.rows,
      error,
    }),
  })
  // A message is passed only while an operation runs; null stands for no objection to leaving.
  useProjectExitGuard(projectId, busy ? 'Wait for the output Trash operation to finish.' : null)

  // The list, its confirm button and its hint need `outcome` to be empty, so a finished operation
  // can't be confirmed a second time from the same list. Refresh calls `load` again.
  return (
    <Dialog
      open
      title={restores ? 'Output Trash' : 'Move outputs to Trash'}
      closeDisabled={busy}
      onClose={onClose}
      fallbackFocus={() => document.querySelector<HTMLElement>('[data-testid="output-trash-open"]')}
    >
      <div className="grid gap-3" data-testid="output-trash">
        <p className="text-muted">
          {restores
            ? 'Restore files to their original paths. Existing files are never overwritten.'
            : 'Only checked files will be moved. Unselected formats, models, sources and supporting files stay in place. You can restore moved files from Output Trash.'}
        </p>
        {state === 'loading' && (
          <p role="status" className="flex items-center gap-2 text-muted">
            <Spinner aria-hidden />
            Checking saved files…
          </p>
        )}
        {error && (
          <>
            <p role="alert" className="text-danger">
              {error}
            </p>
            <LoadError title="Output Trash needs attention" onRetry={() => void load()} />
          </>
        )}
        {outcome && <Outcome {...outcome} />}
        {state !== 'loading' && !error && !outcome && (
          <>
            {restores && items.length === 0 ? (
              <p className="py-4 text-center text-muted">Output Trash is empty.</p>
            ) : (
              <TrashList items={items} selected={selected} onToggle={toggle} />
            )}
            {!restores && items.some(({ eligible }) => !eligible) && (
              <p className="zq-hint">
                Protected files will stay in the Library. They can still be selected for preview or download.
              </p>
            )}
          </>
        )}
        <div className="zq-actions">
          {outcome && (
            <Button variant="ghost" disabled={busy} onClick={() => void load()}>
              Refresh
            </Button>
          )}
          <Button disabled={busy} onClick={onClose}>
            {outcome ? 'Done' : 'Cancel'}
          </Button>
          {moved.length > 0 && (
            <Button variant="primary" disabled={busy} onClick={() => void apply(moved)}>
              {busy ? 'Restoring…' : `Restore ${counted(moved.length, 'moved file')}`}
            </Button>
          )}
          {!outcome && (
            <Button
              variant={restores ? 'primary' : 'danger'}
              disabled={state !== 'ready' || error !== null || selected.length === 0}
              onClick={() => void apply()}
            >
              {busy && (restores ? 'Restoring…' : 'Moving…')}
              {!busy && `${restores ? 'Restore' : 'Move'} ${counted(selected.length, 'file')}`}
              {!busy && !restores && ' to Trash'}
            </Button>
          )}
        </div>
        <p className="zq-hint">Restoring a saved output does not mark its source or engineering checks as current.</p>
      </div>
    </Dialog>
  )
}

/**
 * Compares the reason word for word with the text in the result. If that text changes where it is
 * produced, this must change too, or the offer to restore moved files disappears without an error.
 */
const isMoved = ({ ok, reason }: OutputTrashResult) => ok && reason === 'Moved to Output Trash.'

interface ListProps {
  items: readonly TrashItem[]
  selected: readonly string[]
  onToggle: (item: TrashItem) => void
}

function TrashList({ items, selected, onToggle }: ListProps) {
  const columns = useMemo(() => {
    // An item that isn't eligible is drawn unchecked even if its key is among the selected ones,
    // in line with its disabled checkbox.
    const isSelected = ({ key, eligible }: TrashItem) => eligible && selected.includes(key)
    return [
      {
        id: 'selected',
        heading: 'Selected',
        hidesHeading: true,
        width: 36,
        // The path is the accessible name of the checkbox, since the column's heading is hidden.
        // The tests find the box by it.
        cell: (item: TrashItem) => (
          <input
            type="checkbox"
            className="grid"
            aria-label={item.path}
            checked={isSelected(item)}
            disabled={!item.eligible}
            onChange={() => onToggle(item)}
          />
        ),
      },
      {
        id: 'file',
        heading: 'File',
        // Paths have no spaces to break at, so the cell may wrap anywhere instead of widening the
        // dialog.
        cell: (item: TrashItem) => (
          <span className="block [overflow-wrap:anywhere]">
            <b className="font-medium">{item.path}</b>
            <span className="block text-muted">{aboutItem(item)}</span>
          </span>
        ),
      },
    ]
  }, [selected, onToggle])
  // Opening a row runs the same handler as changing its checkbox.
  return (
    <Table
      label="Saved files"
      columns={columns}
      items={items}
      keyOf={keyOfItem}
      textOf={pathOfItem}
      onOpen={onToggle}
      className="max-h-[46vh]"
    />
  )
}

/**
 * Both functions stand outside the component, so the table gets the same ones at each render.
 */
const keyOfItem = ({ key }: TrashItem) => key
const pathOfItem = ({ path }: TrashItem) => path

function aboutItem({ reason, size, trashedAt }: TrashItem): string {
  // Only an undefined size is left out, so an empty file still shows its size of 0. Parts that are
  // missing are dropped before joining, which avoids stray separators.
  const about = [reason, size === undefined ? undefined : formatFileSize(size)]
  return [...about, trashedAt && `Moved ${dayAndTimeText(trashedAt)}`].filter(Boolean).join(' · ')
}

/**
 * The caller's `action` ends the sentence: with one successful row and "moved to Trash" it reads
 * "1 of 1 file moved to Trash."
 */
function Outcome({ rows, action }: { rows: readonly OutputTrashResult[]; action: string }) {
  // Counts successes only, while the total covers all rows, so a partial result shows as such and
  // the failed rows below give their reasons.
  const done = rows.filter(({ ok }) => ok).length
  return (
    <div role="status" className="grid gap-2">
      <b>
        {done} of {counted(rows.length, 'file')} {action}.
      </b>
      <ul className="max-h-[46vh] overflow-auto">
        {rows.map(({ ok, path, id, reason }) => (
          <li key={id ?? path} className="border-t border-line py-1.5 text-sm [overflow-wrap:anywhere]">
            <b className="font-medium">{path}</b>
            <span className={ok ? 'block text-muted' : 'block text-warning'}>
              {ok ? reason : `Not changed: ${reason}`}
            </span>
          </li>
        ))}
      </ul>
    </div>
  )
}
