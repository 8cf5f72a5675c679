import { useRef, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { CheckBox } from '../../kit/fields/check-box.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { enclosureFileLabel, enclosureSourceBoards } from '../geometry/board-files.ts'
import { MOST_BOARDS } from '../geometry/design-boards.ts'
import { chooseBoards } from '../view/preview-flow.ts'

/** More files than this need a search. */
const FEW_FILES = 6

/** Chooses what goes into the case. */
export function BoardPicker({ designer }: { designer: EnclosureDesigner }) {
  const files = useStore(designer.view, (state) => state.files)
  const boards = useStore(designer.view, (state) => state.design?.boards)
  const selected = boards?.map(({ path }) => path) ?? []
  return (
    <EnclosureBoardPicker
      files={enclosureSourceBoards(files, selected)}
      selected={selected}
      onChange={(paths) => chooseBoards(designer, paths, 'Choose boards')}
    />
  )
}

interface Props {
  /** Paths of boards. */
  files: readonly string[]
  selected: readonly string[]
  onChange: (paths: string[]) => void
}

export function EnclosureBoardPicker({ files, selected, onChange }: Props) {
  const [search, setSearch] = useState('')
  const listRef = useRef<HTMLUListElement>(null)
  const onKeyDown = useRovingFocus(listRef, { isColumn: true })
  const shown = files.filter((path) => path.toLowerCase().includes(search.toLowerCase()))
  const clears = files.length > MOST_BOARDS || files.every((path) => selected.includes(path))
  const note = noteFor(files.length, shown.length, selected.length)
  return (
    <section aria-label="Choose boards" data-enclosure-control="boards" className="grid gap-2">
      <div>
        <h3 className="text-base">What goes inside?</h3>
        <p className="zq-hint">Choose the boards for this case. We’ll read their sizes for you.</p>
      </div>
      <div className="flex min-h-8 items-center justify-between text-sm text-muted">
        <span role="status">{selected.length} selected</span>
        {files.length > 0 && (
          <Button variant="ghost" size="sm" className="-me-2.5" onClick={() => onChange(clears ? [] : [...files])}>
            {clears ? 'Clear selection' : 'Select all'}
          </Button>
        )}
      </div>
      {files.length > FEW_FILES && (
        <Input
          type="search"
          size="sm"
          aria-label="Find a board"
          placeholder="Find a board…"
          before={<Icon name="search" width={16} height={16} aria-hidden />}
          value={search}
          onChange={({ currentTarget }) => setSearch(currentTarget.value)}
        />
      )}
      <ul ref={listRef} className="-mx-2" onKeyDown={onKeyDown}>
        {shown.map((path) => (
          <BoardEntry
            key={path}
            path={path}
            isChosen={selected.includes(path)}
            isFull={selected.length >= MOST_BOARDS}
            onChoose={(isChosen) =>
              onChange(isChosen ? [...selected, path] : selected.filter((chosen) => chosen !== path))
            }
          />
        ))}
      </ul>
      {note.map((text) => (
        <p key={text} role="status" className="zq-hint">
          {text}
        </p>
      ))}
    </section>
  )
}

function noteFor(files: number, shown: number, selected: number): string[] {
  return [
    ...(files > MOST_BOARDS ? [`Choose up to ${MOST_BOARDS} boards for one case.`] : []),
    ...(files === 0 ? ['Add a KiCad board to this project, then reopen Enclosure to choose it here.'] : []),
    ...(files > 0 && shown === 0 ? ['No boards match. Try a shorter name.'] : []),
    ...(files > 0 && selected === 0 ? ['Select a board to continue.'] : []),
  ]
}

interface EntryProps {
  path: string
  isChosen: boolean
  /** No other board can be added. */
  isFull: boolean
  onChoose: (isChosen: boolean) => void
}

function BoardEntry({ path, isChosen, isFull, onChoose }: EntryProps) {
  const folder = path.slice(0, Math.max(0, path.lastIndexOf('/')))
  return (
    <li>
      <Tooltip text={path} className="flex">
        <label className="zq-row min-h-11 flex-1">
          <CheckBox checked={isChosen} disabled={isFull && !isChosen} onChange={onChoose} />
          <Icon name="cube" width={18} height={18} className="flex-none text-muted" aria-hidden />
          <span className="zq-lines">
            <b>{enclosureFileLabel(path).replace(/\.kicad_pcb$/i, '')}</b>
            <small>{folder || 'Project board'}</small>
          </span>
        </label>
      </Tooltip>
    </li>
  )
}
