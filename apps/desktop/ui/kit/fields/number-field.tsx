import { Field, Input } from './field.tsx'
import { type NumberDraftOptions, useNumberDraft } from './number-draft.ts'

interface Props extends Omit<NumberDraftOptions, 'onCommit'> {
  label: string
  /** The input's name where the label alone would stand for several of them. */
  inputLabel?: string
  /** Called with a complete number inside the limits, never while somebody types. */
  onChange: (value: number) => void
  unit?: string
  /** Stands in the frame in place of the label above it: "X". */
  letter?: string
  size?: 'sm' | 'md'
  disabled?: boolean
  className?: string
}

export function NumberField(props: Props) {
  const { label, inputLabel, onChange, unit = 'mm', letter, size, disabled, className, ...options } = props
  const draft = useNumberDraft({ ...options, onCommit: onChange })
  return (
    <Field label={label} labelHidden={letter !== undefined} error={draft.message} className={className}>
      <Input
        {...draft.props}
        {...(inputLabel && { 'aria-label': inputLabel, 'aria-labelledby': undefined })}
        size={size}
        disabled={disabled}
        before={letter && <b aria-hidden>{letter}</b>}
        after={unit && <small>{unit}</small>}
      />
    </Field>
  )
}
