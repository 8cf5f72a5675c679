import type { KeyboardEvent } from 'react'
import { Field, Input } from '../../kit/fields/field.tsx'
import { stepByKey } from '../../kit/fields/number-draft.ts'

interface Props {
  label: string
  /** How far an arrow key goes. */
  step: number
  value: string
  disabled: boolean
  onChange: (value: string) => void
}

/** Takes any text, unlike the browser's own field for numbers, which makes 125 of "12,5". */
export function PositionField({ label, step, value, disabled, onChange }: Props) {
  const number = value.trim() ? Number(value) : Number.NaN
  const onKeyDown = (event: KeyboardEvent) => {
    const next = stepByKey(event.key, number, { step })
    if (next === null || Number.isNaN(number)) return
    event.preventDefault()
    onChange(next)
  }
  return (
    <Field label={label}>
      <Input
        role="spinbutton"
        inputMode="decimal"
        autoComplete="off"
        size="sm"
        disabled={disabled}
        value={value}
        aria-valuenow={Number.isNaN(number) ? undefined : number}
        onChange={({ target }) => onChange(target.value.replace(',', '.'))}
        onKeyDown={onKeyDown}
      />
    </Field>
  )
}
