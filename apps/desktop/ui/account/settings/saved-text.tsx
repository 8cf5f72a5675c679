import { type ComponentProps, useState } from 'react'
import { Input } from '../../kit/field.tsx'

interface Props extends Omit<ComponentProps<typeof Input>, 'value' | 'onChange' | 'onBlur' | 'onKeyDown'> {
  saved: string
  /** Gets what was typed when the field is left. `done` has the field show the saved text again. */
  onSave: (text: string, done: () => void) => void
}

/** A text that is saved when its field is left, or with Enter. */
export function SavedText({ saved, onSave, ...input }: Props) {
  const [typed, setTyped] = useState<string | null>(null)
  const save = () => typed !== null && onSave(typed, () => setTyped(null))
  return (
    <Input
      {...input}
      value={typed ?? saved}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={save}
      onKeyDown={({ key }) => key === 'Enter' && save()}
    />
  )
}
