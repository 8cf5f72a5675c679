import { type ReactNode, useState } from 'react'
import { Field, Input } from '../../kit/fields/field.tsx'

interface Props {
  label: ReactNode
  /** The input's name, where the label alone says too little. */
  inputLabel?: string
  value: string
  maxLength?: number
  disabled: boolean
  /** Called with another text, when the field is left. */
  onChange: (text: string) => void
}

/** A text that is passed on when it is complete: on Enter, or when the field is left. */
export function TextField({ label, inputLabel, value, maxLength, disabled, onChange }: Props) {
  const [edit, setEdit] = useState({ of: value, draft: value })
  if (edit.of !== value) setEdit({ of: value, draft: value }) // what comes from outside wins over a draft
  const restart = () => setEdit({ of: value, draft: value })
  return (
    <Field label={label} className="min-w-0 flex-1">
      <Input
        {...(inputLabel && { 'aria-label': inputLabel, 'aria-labelledby': undefined })}
        size="sm"
        autoComplete="off"
        spellCheck={false}
        maxLength={maxLength}
        disabled={disabled}
        value={edit.draft}
        onChange={({ target }) => setEdit({ of: value, draft: target.value })}
        onBlur={() => {
          restart()
          if (edit.draft !== value) onChange(edit.draft)
        }}
        onKeyDown={(event) => {
          if (event.key === 'Enter') event.currentTarget.blur()
          if (event.key !== 'Escape') return
          event.stopPropagation() // it takes back the draft, not the selection around the field
          restart()
        }}
      />
    </Field>
  )
}
