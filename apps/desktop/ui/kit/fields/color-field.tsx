/*
 * Offers one colour through two inputs, a text field and the browser's colour input, which both
 * report through onChange. The text being typed is kept apart from the value, so a half-written
 * colour can stand in the field without reaching the owner.
 */
import { type CSSProperties, useState } from 'react'
import { Field, Input } from './field.tsx'
import { Tooltip } from '../popups/tooltip.tsx'

interface Props {
  label: string
  /** Stands above the field in place of the label, where that is a heading already. */
  caption?: string
  /** As "#f4efd8"; null while none is chosen. */
  value: string | null
  /**
   * Gets a complete colour, never null: emptying the field doesn't unset it.
   */
  onChange: (color: string) => void
  size?: 'sm' | 'md'
  className?: string
}

/** A colour to pick from the system's wheel or to write down. */
export function ColorField({ label, caption = label, value, onChange, size, className }: Props) {
  // Remembers which value the text was written for. With "#f4efd8" chosen, typing "#F4EFD" keeps
  // that text and shows the error; "#F4EFD9" reports "#f4efd9", and once that comes back as the
  // value, the text follows it.
  const [edit, setEdit] = useState({ of: value, text: value ?? '' })
  // Set while rendering, so React renders again before showing stale text; of then equals value,
  // which ends it.
  if (edit.of !== value) setEdit({ of: value, text: value ?? '' })
  const isValid = isHexColor(edit.text) || (edit.text === '' && value === null)

  const write = (text: string) => {
    setEdit({ of: value, text })
    if (isHexColor(text)) onChange(text.toLowerCase())
  }
  return (
    <Field label={caption} error={!isValid && 'Use # followed by six hex digits.'} className={className}>
      <Input
        aria-label={`${label} hex`}
        aria-labelledby={undefined}
        size={size}
        mono
        placeholder="#RRGGBB"
        maxLength={7}
        spellCheck={false}
        value={edit.text}
        onChange={(event) => write(event.currentTarget.value)}
        before={
          <span className="relative grid flex-none">
            <Tooltip text="Color wheel · choose any color" className="peer absolute -inset-1.5 size-6">
              <input
                type="color"
                aria-label={`${label} color wheel`}
                className="size-full cursor-pointer opacity-0"
                value={value ?? '#ffffff'}
                onChange={(event) => onChange(event.currentTarget.value)}
              />
            </Tooltip>
            <i
              className="zq-swatch pointer-events-none outline-offset-2 outline-accent peer-has-focus-visible:outline-2"
              style={{ '--swatch': value ?? 'transparent' } as CSSProperties}
            />
          </span>
        }
      />
    </Field>
  )
}

/**
 * Short forms such as "#fff" don't pass.
 */
const isHexColor = (text: string): boolean => /^#[\da-f]{6}$/i.test(text)
