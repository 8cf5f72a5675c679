/*
 * Draws the search field, the choices of kind and source, the counts and the buttons that clear
 * filters. The filter itself lives in the Library that is handed in: the controls show its fields
 * and send changes back through setFilter, and the counts follow from the cards that result. A
 * second bar appears while reviewOnly is on, so that this narrowing can be seen and ended without
 * touching the other fields.
 */
import { counted } from '@orvenix/common/counted'
import { useRef } from 'react'
import { Button } from '../../kit/button.tsx'
import { Input, Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { FILTERS } from '../saved/saved-outputs.ts'
import { isFiltered, NO_FILTER, scopeOfSource, sourceOfScope } from './library-view.ts'
import type { Library } from './use-library.ts'

const ORDER_HINT =
  'Uses completed export time when recorded for these exact bytes, otherwise file saved time. Opening or downloading does not change the order.'

export function LibraryFilters({ library }: { library: Library }) {
  const { filter, setFilter, setError, cards, shown, isAssembly } = library
  // Sits on the box around the Input; the input element is looked up inside it when the focus has
  // to move there.
  const searchRef = useRef<HTMLDivElement>(null)
  return (
    <>
      <div className="mt-4 flex flex-wrap items-center gap-x-3 gap-y-2">
        <div ref={searchRef} role="search" aria-label="Find saved outputs" className="w-60">
          <Input
            type="search"
            size="sm"
            aria-label="Find saved outputs"
            placeholder="Find an output…"
            before={<Icon name="search" width={14} height={14} aria-hidden />}
            value={filter.query}
            onChange={({ target }) => {
              // This and the other controls pass just the field that they change; the button that
              // clears the filters passes all four at once.
              setFilter({ query: target.value })
              setError(null)
            }}
          />
        </div>
        <Segment
          label="Filter saved outputs"
          options={FILTERS}
          value={filter.kind}
          onChange={(kind) => setFilter({ kind })}
        />
        {isAssembly && <SourceFilter library={library} />}
        <span role="status" className="text-sm text-muted">
          {counted(cards.length, 'output')} · {counted(shown.length, 'file')}
        </span>
        {isFiltered(filter) && (
          <Button
            variant="ghost"
            size="sm"
            onClick={() => {
              setFilter(NO_FILTER)
              setError(null)
              // The clear button goes away once the filter equals NO_FILTER, and the focus would
              // be lost with it. Keyboard users go on in the search field instead.
              searchRef.current?.querySelector('input')?.focus()
            }}
          >
            Clear filters
          </Button>
        )}
        <Tooltip text={ORDER_HINT} className="ml-auto max-[1100px]:hidden">
          <span className="text-sm text-muted">Newest first · export or file time</span>
        </Tooltip>
      </div>
      {filter.reviewOnly && (
        <div className="mt-3 flex flex-wrap items-center gap-x-3 rounded-lg border border-line px-3 py-1.5 text-sm">
          <Icon name="filter" width={14} height={14} className="text-warning" aria-hidden />
          <b>Needs review filter is on</b>
          <span role="status" className="flex-1 text-muted">
            Showing {counted(cards.length, 'matching output')}
          </span>
          <Button variant="ghost" size="sm" onClick={() => setFilter({ reviewOnly: false })}>
            <Icon name="close" width={14} height={14} aria-hidden />
            Clear review filter
          </Button>
        </div>
      )}
    </>
  )
}

function SourceFilter({ library: { filter, setFilter, setError, members } }: { library: Library }) {
  // Undefined for "all" and "project"; "source:b1" gives "b1". When no member has that id any
  // more, a disabled option with the very same value is added below, because the select would
  // otherwise have no option for the scope that is still in force.
  const chosen = sourceOfScope(filter.scope)
  return (
    <label className="flex items-center gap-2 text-sm text-muted">
      Source
      <Select
        size="sm"
        aria-label="Filter output source"
        value={filter.scope}
        onChange={({ target }) => {
          // The options carry scopes in the form the filter stores, so the value goes in
          // unchanged. For a board, scopeOfSource has made it and sourceOfScope takes it apart
          // again.
          setFilter({ scope: target.value })
          setError(null)
        }}
      >
        <option value="all">All sources</option>
        <option value="project">Project outputs</option>
        {members.map(({ source: { id, name } }) => (
          <option key={id} value={scopeOfSource(id)}>
            {name}
          </option>
        ))}
        {chosen !== undefined && !members.some(({ source }) => source.id === chosen) && (
          <option value={filter.scope} disabled>
            Source unavailable
          </option>
        )}
      </Select>
    </label>
  )
}
