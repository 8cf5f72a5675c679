/*
 * Lists the parts of the target side's board to which the source part may connect, ranked by the
 * pin-map model, with a board select and a search above them. Ranking, filtering and cutting to a
 * limit follow one another, so a search reaches parts that the uncut list had no room for. Opening
 * a row passes its reference to connections.chooseTarget; only the search text is kept here.
 */
import type { BoardPart } from '@orvenix/model/board-workspace'
import { rankConnectionTargets, sharedNetLabel, sharedSignalNetCount } from '@orvenix/model/pin-map'
import { useMemo, useState } from 'react'
import { Field, Input, Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { List } from '../../kit/lists/list.tsx'
import { NONE, partLabel, TARGET_LIMIT } from '../pairs/pair-parts.ts'
import { BoardOptions } from '../pairs/board-options.tsx'
import type { Connections } from './use-connections.ts'

interface Props {
  connections: Connections
  source: BoardPart
  /** Whether the part has no connection yet. */
  isFirst: boolean
}

/** Offers the parts to which a part may connect, the likeliest first. */
export function TargetChoice({ connections, source, isFirst }: Props) {
  const { boards, choice, targetSide, views, isOneBoard, busy } = connections
  const view = views[targetSide]
  // NONE is one shared value, so the memo below isn't run again on each render while the board is
  // still being read.
  const parts = view.data?.parts ?? NONE
  const [search, setSearch] = useState('')
  // The search is no dependency, so typing filters the ranked list without ranking it again.
  const ranked = useMemo(() => {
    // With the same board on both sides the source would be offered to itself, so it is taken out.
    // On two boards an equal reference names a different part and stays.
    const others = parts.filter(({ ref }) => !isOneBoard || ref !== source.ref)
    return rankConnectionTargets(source, others)
  }, [parts, isOneBoard, source])
  // A search of blanks only counts as none.
  const wanted = search.trim().toLowerCase()
  // Filtering keeps the ranked order, so the likeliest match stays on top.
  const found = wanted ? ranked.filter((part) => textOf(part).toLowerCase().includes(wanted)) : ranked
  // Cut only after the filter. Without a search `found` is the ranked array itself, and the list
  // then gets the same items from render to render. How many were left out is told below the list.
  const offered = useMemo(() => found.slice(0, TARGET_LIMIT), [found])
  return (
    <section aria-label="Choose where it connects" className="flex h-full flex-col border-t border-line pt-3">
      <h3 className="text-md">{isFirst ? 'Connect to' : 'Add a connection'}</h3>
      <div className="mt-2 grid gap-2">
        {/* Their short labels would name several fields of the screen alike. */}
        <Field label="Board">
          <Select
            size="sm"
            aria-label="Target board"
            aria-labelledby={undefined}
            disabled={busy}
            value={choice.boards[targetSide] ?? ''}
            onChange={({ target }) => connections.changeTargetBoard(target.value)}
          >
            <BoardOptions boards={boards} chosen={choice.boards[targetSide]} />
          </Select>
        </Field>
        <Field label="Part">
          <Input
            size="sm"
            type="search"
            aria-label="Find target part"
            aria-labelledby={undefined}
            placeholder="Find a part…"
            before={<Icon name="search" width={14} height={14} aria-hidden />}
            value={search}
            onChange={({ target }) => setSearch(target.value)}
          />
        </Field>
      </div>
      <p role="status" className="zq-hint py-2">
        Pick one below, or click it on the {isOneBoard ? 'board' : 'other board'}.
      </p>
      <List
        label="Target parts"
        className="-mx-2 min-h-40 flex-1 [--zq-row:48px]"
        items={offered}
        keyOf={refOf}
        textOf={refOf}
        onOpen={({ ref }) => connections.chooseTarget(ref)}
        loading={view.isPending && 'Reading this board…'}
        empty={<p className="px-2.5 py-2 text-sm text-muted">No parts match.</p>}
      >
        {(part) => <Target part={part} source={source} />}
      </List>
      {found.length > TARGET_LIMIT && (
        <p className="zq-hint pt-2">{`${found.length - TARGET_LIMIT} more. Search to narrow this list.`}</p>
      )}
    </section>
  )
}

/**
 * A reference is enough as a key, because the offered parts are all from one board.
 */
const refOf = ({ ref }: BoardPart) => ref

/**
 * The empty defaults keep the word "undefined" out of the searched text when a part has no value
 * or footprint. A search may match any of the three, or run across the space between them.
 */
const textOf = ({ ref, value = '', footprint = '' }: BoardPart) => `${ref} ${value} ${footprint}`

function Target({ part, source }: { part: BoardPart; source: BoardPart }) {
  // Counted against the source for each offered row. At zero the label is left out.
  const shared = sharedSignalNetCount(source, part)
  return (
    <>
      <span className="zq-lines">
        <b className="zq-ref">{part.ref}</b>
        <small>{partLabel(part)}</small>
      </span>
      {shared > 0 && <small>{sharedNetLabel(shared)}</small>}
    </>
  )
}
