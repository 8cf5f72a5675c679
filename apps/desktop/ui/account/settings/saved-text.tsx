import { type ComponentProps, useRef, useState } from 'react'
import { Input } from '../../kit/fields/field.tsx'

interface Props extends Omit<ComponentProps<typeof Input>, 'value' | 'onChange' | 'onBlur' | 'onKeyDown'> {
  saved: string
  /** Gets what was typed, trimmed, when it isn't what is saved. Once that has settled, the field shows what is saved. */
  onSave: (text: string) => Promise<unknown> | undefined
}

/** A text that is saved when its field is left, or with Enter. */
export function SavedText({ saved, onSave, ...input }: Props) {
  const [typed, setTyped] = useState<string | null>(null)
  const underWay = useRef<string>(null) // saved with Enter, it isn't saved once more when the field is left

  async function save() {
    if (typed === null || typed === underWay.current) return
    underWay.current = typed
    const text = typed.trim()
    if (text !== saved) await onSave(text)
    underWay.current = null
    setTyped((now) => (now === typed ? null : now)) // else more was typed meanwhile
  }
  return (
    <Input
      {...input}
      value={typed ?? saved}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={() => void save()}
      onKeyDown={({ key }) => key === 'Enter' && void save()}
    />
  )
}
