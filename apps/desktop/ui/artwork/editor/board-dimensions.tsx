/*
 * Edits the board's size as text and passes on numbers only when all of them are in range. Typing
 * changes the draft alone; leaving a field commits it, and Escape or a new size from the parent
 * throws it away. A refused draft stays on the screen with a message until it is edited.
 */
import { useId, useState } from 'react'
import { Field, Input } from '../../kit/fields/field.tsx'
import { readNumber, stepByKey } from '../../kit/fields/number-draft.ts'

/**
 * The message about a refused size has 10 and 400 written out, so it has to change along with
 * these.
 */
const LIMITS = { min: 10, max: 400, step: 0.1 }

interface Props {
  widthMm: number
  heightMm: number
  /** The width is its diameter. */
  circular: boolean
  onChange: (widthMm: number, heightMm: number) => void
}

/** The size of the board. Both lengths are passed on together, once both are complete. */
export function BoardDimensions({ widthMm, heightMm, circular, onChange }: Props) {
  const errorId = useId()
  const shown = [String(widthMm), String(heightMm)] as const
  // Names the size and shape the draft was begun from, such as "80 50 false".
  const key = [...shown, circular].join(' ')
  const [edit, setEdit] = useState({ key, texts: shown, isRefused: false })
  const restart = () => setEdit({ key, texts: shown, isRefused: false })
  // Sets state during the render, which React allows for a component's own state. It ends after
  // one more pass, because restart stores the new key.
  if (edit.key !== key) restart()

  const commit = () => {
    // For a circle only the first text is read and the height defaults to the width, so 60 gives
    // 60 and 60.
    const [width, height = width] = edit.texts.slice(0, circular ? 1 : 2).map(readNumber) as [number, number?]
    // Written as a negation so that NaN is refused too: it fails both comparisons, while a test
    // for "too small or too large" would let it through.
    const isRefused = [width, height].some((length) => !(length >= LIMITS.min && length <= LIMITS.max))
    setEdit({ ...edit, isRefused })
    if (!isRefused && (width !== widthMm || height !== heightMm)) onChange(width, height)
  }
  const field = (index: 0 | 1, label: string) => {
    const write = (text: string) => {
      const texts = edit.texts.with(index, text) as unknown as typeof shown
      setEdit({ key, texts, isRefused: false })
    }
    return (
      <Field label={label}>
        <Input
          size="sm"
          role="spinbutton"
          inputMode="decimal"
          autoComplete="off"
          value={edit.texts[index]}
          aria-valuenow={readNumber(edit.texts[index]) || undefined}
          aria-valuemin={LIMITS.min}
          aria-valuemax={LIMITS.max}
          aria-invalid={edit.isRefused || undefined}
          aria-describedby={edit.isRefused ? errorId : undefined}
          onChange={(event) => write(event.currentTarget.value)}
          onBlur={commit}
          onKeyDown={(event) => {
            // Enter commits by way of the blur; calling commit here as well would run it twice.
            if (event.key === 'Enter') event.currentTarget.blur()
            if (event.key === 'Escape') {
              // Keeps Escape from also reaching a handler further up, which might close something
              // around the field.
              event.stopPropagation()
              restart()
            }
            // Steps from the draft, or from the current length when the draft gives no number. For
            // null the key keeps its usual effect.
            const next = stepByKey(event.key, readNumber(edit.texts[index]) || [widthMm, heightMm][index]!, LIMITS)
            if (next === null) return
            event.preventDefault()
            write(next)
          }}
        />
      </Field>
    )
  }
  return (
    <div className="grid gap-1.5">
      <div className="grid grid-cols-2 gap-2">
        {circular ? (
          field(0, 'Diameter (mm)')
        ) : (
          <>
            {field(0, 'Width (mm)')}
            {field(1, 'Height (mm)')}
          </>
        )}
      </div>
      {edit.isRefused && (
        <p id={errorId} role="alert" className="zq-hint">
          Enter a size from 10 to 400 mm.
        </p>
      )}
    </div>
  )
}
