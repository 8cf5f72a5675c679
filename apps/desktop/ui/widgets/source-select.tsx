import type { InspectedBoardSource } from '@orvenix/model/assembly'
import type { ComponentProps, ReactNode } from 'react'
import { Select } from '../kit/fields/field.tsx'

type Props = Omit<ComponentProps<typeof Select>, 'value' | 'onChange' | 'aria-label'> & {
  /** The boards of an assembly, of which each can show in several places. */
  sources: readonly InspectedBoardSource[]
  /** The id of the chosen board. */
  value: string | null | undefined
  /** Gets the id; an empty one where no board can be chosen as well. */
  onChoose: (sourceId: string) => void
  /** Stands before it; null where the place says what it is. */
  label?: ReactNode
  /** Names it for who can't see where it stands, such as "Board source for exports". */
  'aria-label': string
  /** What it says before a board is chosen; null where there is always a choice. */
  placeholder?: string | null
  /** Whether the choice can be taken back. */
  clearable?: boolean
  /** What is said of boards whose files can't be read. */
  unavailable?: string
  /** Whether these can be chosen all the same. */
  offersUnavailable?: boolean
  /** What it says when the chosen board is declared no more; null where other choices than boards may be its value. */
  missing?: string | null
  /** Further options, behind the boards. */
  children?: ReactNode
}

/** Chooses the board of an assembly to which a screen belongs. */
export function SourceSelect({
  sources,
  value,
  onChoose,
  label = 'Board source',
  placeholder = 'Choose a board…',
  clearable = false,
  unavailable = 'unavailable',
  offersUnavailable = true,
  missing = 'Source definition changed',
  children,
  ...rest
}: Props) {
  const isMissing = value && missing !== null && !sources.some(({ source }) => source.id === value)
  const select = (
    <Select {...rest} value={value ?? ''} onChange={({ target }) => onChoose(target.value)}>
      {placeholder !== null && (
        <option value="" disabled={!clearable}>
          {placeholder}
        </option>
      )}
      {isMissing && (
        <option value={value} disabled>
          {missing}
        </option>
      )}
      {sources.map(({ source: { id, name }, status }) => (
        <option key={id} value={id} disabled={status !== 'available' && !offersUnavailable}>
          {status === 'available' ? name : `${name} · ${unavailable}`}
        </option>
      ))}
      {children}
    </Select>
  )
  if (label === null) return select
  return (
    <label className="flex min-w-0 items-center gap-2 text-sm text-muted">
      <span className="flex-none">{label}</span>
      {select}
    </label>
  )
}
