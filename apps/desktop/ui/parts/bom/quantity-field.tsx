import { useState } from 'react'
import { Input } from '../../kit/fields/field.tsx'
import { isQuantity } from '../hardware/parts-file.ts'

interface Props {
  label: string
  value: number
  /** Called with each whole number as it is typed. */
  onChange: (value: number) => void
}

/** While somebody types, the field holds what they have typed, whatever becomes of it meanwhile. */
export function QuantityField({ label, value, onChange }: Props) {
  const [typed, setTyped] = useState<string | null>(null)
  const [before, setBefore] = useState(value)
  return (
    <Input
      type="number"
      size="sm"
      min={1}
      step={1}
      className="h-6 w-16 text-end"
      aria-label={label}
      value={typed ?? value}
      onFocus={() => setBefore(value)}
      onChange={({ target }) => {
        setTyped(target.value)
        if (isQuantity(target.valueAsNumber)) onChange(target.valueAsNumber)
      }}
      onBlur={() => setTyped(null)}
      data-takes-escape={typed !== null || undefined}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || typed === null) return
        event.stopPropagation() // it takes back what was typed, nothing around the field
        setTyped(null)
        if (value !== before) onChange(before)
      }}
    />
  )
}
