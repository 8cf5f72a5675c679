/*
 * A controlled supplier picker that hands on the chosen identifier and goes on showing a value
 * that its options lack.
 */
import type { PurchaseDestination } from '@orvenix/model/shopping'
import type { ComponentProps } from 'react'
import { Select } from '../../kit/fields/field.tsx'

interface Props extends Pick<ComponentProps<typeof Select>, 'disabled'> {
  /** A supplier's identifier; one that isn't offered any more can stay. */
  value: string
  options: readonly PurchaseDestination[]
  onChange: (id: string) => void
}

/**
 * With the value "x" and options "a" and "b", an extra "x" comes first; without it the browser
 * could show "a" as if it were chosen.
 */
export const DestinationSelect = ({ value, options, onChange, ...rest }: Props) => (
  <Select {...rest} value={value} onChange={({ target }) => onChange(target.value)}>
    {!options.some(({ id }) => id === value) && <option value={value}>{value || 'Choose a supplier'}</option>}
    {options.map(({ id, name }) => (
      <option key={id} value={id}>
        {name}
      </option>
    ))}
  </Select>
)
