/*
 * A dialog that lists library footprints, filters them by fit and by search text, and compares the
 * chosen one with the target part. A choice comes from a card, an imported file or the `initial`
 * prop, and all three end up in `task.choice`. The preview button hands it to the parent. Cards
 * can also be dragged out; meanwhile the dialog is only restyled, so the dragged card stays
 * mounted and its end handler still runs.
 */
import { KICAD_LIBRARY_LICENSE_URL } from '@orvenix/common/addresses'
import { messageOf } from '@orvenix/common/message-of'
import { type DragEvent, useEffect, useMemo, useRef, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { cn } from '../../kit/cn.ts'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { FileChooser } from '../../kit/fields/file-chooser.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { PlacementPart } from '../geometry/board/session.ts'
import { compareFootprints } from './comparison.ts'
import { ComparisonPanel } from './comparison-panel.tsx'
import { FOOTPRINT_DRAG_TYPE, type FootprintChoice, footprintChoice, LARGEST_FOOTPRINT } from './footprint-choice.ts'
import './footprint-library.css'
import { FootprintPicture } from './footprint-picture.tsx'
import { type FootprintLibraryEntry, loadPlacementLibrary } from './placement-library.ts'

interface Props {
  /** The part whose footprint is to be replaced; without one a footprint is added. */
  target: PlacementPart | undefined
  /**
   * Already chosen when the dialog opens. It is compared by identity, so the parent has to keep
   * passing the same object while nothing has changed.
   */
  initial: FootprintChoice | undefined
  onClose: () => void
  onPreview: (choice: FootprintChoice) => void
}

/** Footprints to choose from, each compared with the one that it would replace. Cards can be dragged onto the board. */
export function FootprintLibrary({ target, initial, onClose, onPreview }: Props) {
  const [entries, setEntries] = useState<readonly FootprintLibraryEntry[]>([])
  const [query, setQuery] = useState('')
  const [error, setError] = useState('')
  // Everything that belongs to one target and one initial choice is kept together, so that it can
  // be replaced in one step. Search text, entries and error live apart and survive that.
  const [task, setTask] = useState(() => newTask(target, initial))
  // Setting state while rendering makes React render again at once, before the outdated choice is
  // shown. The new task records both compared values, so the condition is false the next time and
  // there is no loop.
  if (task.targetId !== target?.id || task.initial !== initial) setTask(newTask(target, initial)) // a card was dropped
  const { choice, matchesOnly, isDragging } = task
  const chooserRef = useRef<HTMLInputElement>(null)

  // Loads the library once per mount. The flag keeps a late result or failure from setting state
  // after the dialog is gone.
  useEffect(() => {
    let isOpen = true
    loadPlacementLibrary().then(
      (loaded) => isOpen && setEntries(loaded),
      (failure: unknown) => isOpen && setError(messageOf(failure)),
    )
    return () => void (isOpen = false)
  }, [])

  // Every entry is compared with the target, so the result is kept while the user types; the query
  // is not among the dependencies. An entry whose comparison throws counts as not compatible and
  // is left out. Without a target, or with the filter off, all entries pass.
  const fitting = useMemo(
    () => (target && matchesOnly ? entries.filter((entry) => compareFootprints(target, entry).compatible) : entries),
    [entries, target, matchesOnly],
  )
  const wanted = query.toLowerCase()
  // The query has to occur in one piece, in any case of letters: "soic-8" finds Package_SO:SOIC-8.
  // An empty query matches everything.
  const listed = fitting.filter(({ name, title }) => `${name} ${title}`.toLowerCase().includes(wanted))
  const comparison = useMemo(() => (target && choice ? compareFootprints(target, choice) : null), [target, choice])

  // Builds on the latest task, since an import calls this after waiting for the file, when the
  // filter may have changed.
  const choose = (next: FootprintChoice) => setTask((now) => ({ ...now, choice: next }))
  // Failures of any step end as the message in the dialog, and the earlier choice then stays.
  const importFile = async (file: File) => {
    try {
      // Checked before reading, so that a huge file is never loaded into memory or parsed.
      if (file.size > LARGEST_FOOTPRINT) throw new Error('Choose a footprint smaller than 1 MB.')
      choose(footprintChoice(file.name, await file.text()))
      // Only a successful import clears the message, which may also be one left from loading the
      // library.
      setError('')
    } catch (failure) {
      setError(messageOf(failure))
    }
  }
  return (
    <Dialog
      open
      title={target ? `Compare pad patterns for ${target.ref}` : 'Add an unconnected footprint'}
      className={cn('zq-footprint-library w-wide', isDragging && 'is-dragging')}
      onClose={onClose}
    >
      <div className="flex flex-col gap-3">
        <p className="zq-hint">
          KiCad community library · 42 footprints ·{' '}
          <a href={KICAD_LIBRARY_LICENSE_URL} target="_blank" rel="noreferrer" className="text-accent underline">
            CC-BY-SA with design exception
          </a>
        </p>
        <p>
          {target
            ? 'Compare the physical pads and size of this component. This does not choose a replacement electronic part or change the schematic.'
            : 'A footprint is a physical pad pattern on the PCB. Add one for layout exploration only; it has no circuit connections or BOM part.'}
        </p>
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
          <Input
            type="search"
            className="min-w-52 flex-1"
            before={<Icon name="search" width={16} height={16} aria-hidden />}
            aria-label="Search footprint library"
            placeholder="Search packages, names or sizes…"
            value={query}
            onChange={({ currentTarget }) => setQuery(currentTarget.value)}
          />
          {target && (
            <CheckLine
              label="Matching numbered pads only"
              checked={matchesOnly}
              onChange={(isOn) => setTask((now) => ({ ...now, matchesOnly: isOn }))}
            />
          )}
        </div>
        <div className="zq-footprint-choice" data-chosen={choice !== undefined}>
          <div>
            <p className="zq-hint">
              {listed.length} of {entries.length} footprints
            </p>
            <div className="zq-footprint-cards">
              {listed.map((entry) => (
                <FootprintCard
                  key={entry.name}
                  entry={entry}
                  isChosen={entry.name === choice?.name}
                  onChoose={() => choose(entry)}
                  onDrag={(isOn) => setTask((now) => ({ ...now, isDragging: isOn }))}
                  onDragAway={onClose}
                />
              ))}
            </div>
          </div>
          {choice ? (
            <ComparisonPanel choice={choice} target={target} comparison={comparison} />
          ) : (
            <p className="zq-hint">Select a footprint to compare shape, dimensions and pads.</p>
          )}
        </div>
        {error && (
          <p role="alert" className="text-sm text-danger">
            {error}
          </p>
        )}
        <div className="zq-actions">
          <Button className="mr-auto" onClick={() => chooserRef.current?.click()}>
            Import footprint file…
          </Button>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            variant="primary"
            disabled={!choice || target?.locked || comparison?.compatible === false}
            onClick={() => choice && onPreview(choice)}
          >
            Preview {target ? 'pad change' : 'unconnected footprint'}
          </Button>
        </div>
      </div>
      <FileChooser ref={chooserRef} accept=".kicad_mod" onFiles={([file]) => file && void importFile(file)} />
    </Dialog>
  )
}

/**
 * The filter starts switched on if there is a target, as only then is there something to match.
 */
const newTask = (target: PlacementPart | undefined, initial: FootprintChoice | undefined) => ({
  targetId: target?.id,
  initial,
  choice: initial,
  matchesOnly: target !== undefined,
  isDragging: false,
})

interface CardProps {
  entry: FootprintLibraryEntry
  isChosen: boolean
  onChoose: () => void
  /**
   * Called with true shortly after a drag starts and with false when it ends, however it ends.
   */
  onDrag: (isDragging: boolean) => void
  /** It was let go where nothing takes it. */
  onDragAway: () => void
}

function FootprintCard({ entry, isChosen, onChoose, onDrag, onDragAway }: CardProps) {
  const { name, title, text, part } = entry
  const startDrag = ({ dataTransfer }: DragEvent) => {
    // The whole text travels along, so the place where it is dropped can build the footprint
    // without looking it up in the library.
    dataTransfer.setData(FOOTPRINT_DRAG_TYPE, JSON.stringify({ name, title, text }))
    dataTransfer.effectAllowed = 'copy'
    setTimeout(() => onDrag(true)) // the browser first takes its picture of the card
  }
  return (
    <button
      type="button"
      draggable
      aria-pressed={isChosen}
      className="zq-card"
      onClick={onChoose}
      onDragStart={startDrag}
      onDragEnd={({ dataTransfer }) => {
        onDrag(false)
        // The browser reports 'none' when no drop target accepted the card or the drag was
        // cancelled. The dialog then closes; after an accepted drop it is left to the parent what
        // to show.
        if (dataTransfer.dropEffect === 'none') onDragAway()
      }}
    >
      <span aria-hidden>
        <FootprintPicture part={part} className="zq-thumb w-full p-2" />
      </span>
      <span className="block p-2">
        <b className="block truncate text-sm font-semibold">
          <span className="sr-only">Choose </span>
          {title}
        </b>
        <small className="zq-ref block truncate text-xs text-muted" aria-hidden>
          {name}
        </small>
      </span>
    </button>
  )
}
