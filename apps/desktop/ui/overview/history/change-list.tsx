/*
 * Lists the changed parts beside the drawings, each with its colour, its name and a short
 * description. The parent owns the selection: a choice goes out through onSelect and comes back as
 * selected.
 */
import type { PartChange } from '@orvenix/model/board-workspace'
import { List } from '../../kit/lists/list.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { changeDescription, changeRef, changeTone } from './history-labels.ts'

interface Props {
  changes: readonly PartChange[]
  selected: string | null
  onSelect: (ref: string | null) => void
}

/**
 * A part's ref is its key, its text and its selection at once. Choosing the selected ref again, or
 * nothing at all, hands null to onSelect and so clears the selection.
 */
export function ChangeList({ changes, selected, onSelect }: Props) {
  return (
    <aside className="zq-panel zq-card w-60 flex-none @max-3xl:h-36 @max-3xl:w-full" aria-label="Changes">
      <List
        label="Changed parts"
        items={changes}
        keyOf={changeRef}
        textOf={changeRef}
        chosen={selected === null ? [] : [selected]}
        onChoose={([ref = null]) => onSelect(ref === selected ? null : ref)}
        className="p-1.5"
      >
        {(change) => (
          <>
            <i className="zq-swatch" data-tone={changeTone(change.kind)} />
            <b className="zq-ref min-w-7 font-medium">{changeRef(change)}</b>
            <Tooltip cut text={changeDescription(change)} className="min-w-0">
              <span className="truncate text-sm text-muted">{changeDescription(change)}</span>
            </Tooltip>
          </>
        )}
      </List>
    </aside>
  )
}
