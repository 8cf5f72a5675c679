/*
 * Shows a repository's boards in two lists, current ones in view and backups folded away, both in
 * the order that the user selects. Sorting happens once, before the split, so the two lists agree.
 * A chosen path goes straight to the caller, which does the work and disables the controls
 * meanwhile.
 */
import { type BoardOrder, importedBoardLabel, isBackupBoard, sortImportedBoards } from '@orvenix/common/imported-boards'
import { type Ref, useState } from 'react'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { List } from '../../kit/lists/list.tsx'
import type { ListHandle } from '../../kit/lists/row-list.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useFirstRow } from './use-first-row.ts'

interface Props {
  boards: readonly string[]
  disabled: boolean
  onChoose: (path: string) => void
}

/** The boards of an imported repository, one of which the project will work on. */
export function BoardChoice({ boards, disabled, onChoose }: Props) {
  const [order, setOrder] = useState<BoardOrder>('version')
  const sorted = sortImportedBoards(boards, order)
  // Filtering keeps the sorted order. With V1, V2 and a backups folder, newest first, the current
  // list is V2, V1 and the backup stands alone in the folded one.
  const backups = sorted.filter(isBackupBoard)
  const current = sorted.filter((path) => !isBackupBoard(path))
  // Follows the current boards, not the sorted list, since a backup may sit in the closed part
  // where its row can't be seen. It is undefined if all boards are backups or there are none.
  const listRef = useFirstRow(current[0])

  return (
    <>
      <div className="mb-3 flex items-center gap-3">
        <p className="flex-1">Choose the board to open. Other versions stay in Files.</p>
        <Select
          size="sm"
          className="w-auto"
          aria-label="Sort imported boards"
          value={order}
          disabled={disabled}
          onChange={(event) => setOrder(event.target.value as BoardOrder)}
        >
          <option value="version">Version · newest first</option>
          <option value="path">Path · A–Z</option>
        </Select>
      </div>
      <div role="group" aria-label="KiCad boards" className="max-h-[50vh] overflow-y-auto">
        <BoardList ref={listRef} label="Boards" boards={current} {...{ disabled, onChoose }} />
        {backups.length > 0 && (
          <details>
            <DisclosureSummary icon="folder" label={`Backups & archives · ${backups.length}`} variant="compact" />
            <BoardList label="Backups and archives" boards={backups} {...{ disabled, onChoose }} />
          </details>
        )}
      </div>
    </>
  )
}

/**
 * A path identifies its row. The label can't, as two boards may be shortened to the same one.
 */
const itself = (path: string) => path

function BoardList({ ref, label, boards, disabled, onChoose }: Props & { ref?: Ref<ListHandle>; label: string }) {
  // The ref is spread in just when there is one, because the backups list is rendered without it.
  // While disabled, the list gets no open handler at all, so a second board can't be chosen during
  // the first one's adoption.
  return (
    <List
      {...(ref && { ref })}
      label={label}
      items={boards}
      keyOf={itself}
      textOf={importedBoardLabel}
      onOpen={disabled ? undefined : onChoose}
    >
      {(path) => (
        <>
          <Icon name="pcb" width={16} height={16} className="flex-none text-muted" aria-hidden />
          <span className="zq-lines">
            <b>{importedBoardLabel(path)}</b>
            <Tooltip cut text={path} className="zq-ref truncate text-sm text-muted">
              {path}
            </Tooltip>
          </span>
        </>
      )}
    </List>
  )
}
