import { type ChangeEvent, type FocusEvent, type KeyboardEvent, useState } from 'react'

export interface NumberDraftOptions {
  value: number
  onCommit: (value: number) => void
  min?: number | undefined
  max?: number | undefined
  /** How far an arrow key goes. */
  step?: number | undefined
  /** As many decimals are shown at most. What is typed may have more. */
  decimals?: number | undefined
}

/**
 * Lets a number be typed freely and passes it on when it is complete: on Enter or when the field is left. The props are those
 * of the input; the message tells why the last number was refused.
 */
export function useNumberDraft(options: NumberDraftOptions) {
  const { value, onCommit, min = -10_000, max = 10_000, step = 0.1, decimals = 3 } = options
  const shown = String(Number(value.toFixed(decimals)))
  const [edit, setEdit] = useState({ of: shown, draft: shown, isRefused: false })
  const restart = (isRefused = false) => setEdit({ of: shown, draft: shown, isRefused })
  if (edit.of !== shown) restart() // a new value from outside wins over a draft

  const typed = readNumber(edit.draft)
  const write = (draft: string) => setEdit({ of: shown, draft, isRefused: false })
  const commit = () => {
    if (edit.draft === shown) return
    const isAccepted = typed >= min && typed <= max
    restart(!isAccepted)
    if (isAccepted && typed !== Number(shown)) onCommit(typed)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Enter') event.currentTarget.blur()
    if (event.key === 'Escape') {
      event.stopPropagation() // it takes back the draft, not the selection or panel around the field
      restart()
    }
    const next = stepByKey(event.key, Number.isFinite(typed) ? typed : value, { step, min, max })
    if (next === null || event.currentTarget.readOnly) return
    event.preventDefault()
    write(next)
  }
  return {
    message: edit.isRefused ? `Use a value from ${min} to ${max}. Previous value kept.` : undefined,
    props: {
      role: 'spinbutton',
      inputMode: 'decimal',
      autoComplete: 'off',
      value: edit.draft,
      'aria-valuenow': Number.isFinite(typed) ? typed : value,
      'aria-valuemin': min,
      'aria-valuemax': max,
      onChange: (event: ChangeEvent<HTMLInputElement>) => write(event.currentTarget.value),
      onBlur: (_event: FocusEvent) => commit(),
      onKeyDown,
    },
  } as const
}

/** The text for the number to which an arrow key leads; null for any other key. */
export function stepByKey(key: string, from: number, limits: { step: number; min?: number; max?: number }) {
  const { step, min = -Infinity, max = Infinity } = limits
  const direction = { ArrowUp: 1, ArrowDown: -1 }[key]
  if (!direction) return null
  const next = Math.min(max, Math.max(min, from + direction * step))
  return String(Number(next.toPrecision(12))) // without the dust of binary fractions
}

/**
 * The number that somebody has typed, with a point or a comma; NaN for anything else, and for "1,000", which to some is one and to
 * others a thousand.
 */
export function readNumber(text: string): number {
  const isUnclear = /^\s*[+-]?[1-9]\d{0,2},\d{3}\s*$/.test(text)
  const number = text.trim() && !isUnclear ? Number(text.replace(',', '.')) : NaN
  return Number.isFinite(number) ? number : NaN
}
