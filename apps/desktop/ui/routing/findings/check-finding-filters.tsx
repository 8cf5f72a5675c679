/*
 * Draws the search field, the severity select and the counts above a list of findings. It holds no
 * search of its own: query and severity come in as props, and each change goes out through
 * onChange for the parent to filter and pass back. FilterSelect also serves the parent for further
 * selects.
 */
import { type ReactNode, useMemo, useRef } from 'react'
import type { CheckFinding } from '../../../data/inspections/check-reports.ts'
import { Button } from '../../kit/button.tsx'
import { Input, Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { ALL, findingCounts, type FindingSearch, NO_SEARCH, severityOptions } from './finding-words.ts'

interface Props extends FindingSearch {
  /** All findings among which is searched. */
  rows: readonly CheckFinding[]
  /** How many of them are found. */
  count: number
  /**
   * Gets both values each time, the unchanged one included, so the parent can replace its whole
   * search.
   */
  onChange: (query: string, severity: string) => void
  /** A further select before the one of severities. */
  children?: ReactNode
}

/** Finds findings by words and severity. */
export function CheckFindingFilters({ rows, count, query, severity, onChange, children }: Props) {
  const fieldRef = useRef<HTMLInputElement>(null)
  // Made from the rows before the search, so choosing one severity doesn't remove the others from
  // the select.
  const options = useMemo(() => severityOptions(rows), [rows])
  const counts = useMemo(() => findingCounts(rows, count), [rows, count])
  // Clearing removes the button that was pressed, so the focus goes to the search field first. A
  // select passed as children keeps its value.
  const clear = () => {
    fieldRef.current?.focus()
    onChange(NO_SEARCH.query, NO_SEARCH.severity)
  }
  return (
    <div className="flex flex-none flex-wrap items-center gap-x-3 gap-y-2">
      <Input
        ref={fieldRef}
        type="search"
        size="sm"
        aria-label="Find saved check findings"
        placeholder="Rule, component or description…"
        className="w-64 flex-initial"
        before={<Icon name="search" width={14} height={14} aria-hidden />}
        value={query}
        onChange={({ target }) => onChange(target.value, severity)}
      />
      {children}
      <FilterSelect
        label="Severity"
        name="Filter findings by severity"
        value={severity}
        options={[{ value: ALL, label: 'All severities' }, ...options]}
        onChange={(value) => onChange(query, value)}
      />
      {(query !== '' || severity !== ALL) && (
        <Button variant="ghost" size="sm" aria-label="Clear finding filters" onClick={clear}>
          Clear filters
        </Button>
      )}
      <div className="ms-auto text-end text-sm">
        <p role="status">{counts}</p>
        <small className="zq-hint block">Errors first · Select a finding for details</small>
      </div>
    </div>
  )
}

interface SelectProps {
  label: string
  /** For who can't see where it stands. */
  name: string
  value: string
  options: readonly { value: string; label: string }[]
  onChange: (value: string) => void
}

/**
 * The visible label is short; name becomes the aria-label, which takes precedence over it for
 * assistive technology.
 */
export const FilterSelect = ({ label, name, value, options, onChange }: SelectProps) => (
  <label className="flex items-center gap-2 text-sm text-muted">
    {label}
    <Select
      size="sm"
      className="w-auto text-fg"
      aria-label={name}
      value={value}
      onChange={({ target }) => onChange(target.value)}
    >
      {options.map((option) => (
        <option key={option.value} value={option.value}>
          {option.label}
        </option>
      ))}
    </Select>
  </label>
)
