/*
 * Renders a list of like things, gives each the tools to change or remove itself, and puts an add
 * button below. The list belongs to the caller: each action passes a new array to onChange and
 * leaves the old one untouched.
 */
import { type ReactNode, useRef } from 'react'
import { Button } from '../../kit/button.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'

/** Of each kind in one design. */
export const MOST_ENTRIES = 100

interface Entry<T> {
  /** From 1. */
  number: number
  /**
   * Merges the part into the entry as it was at the last render, so fields left out keep their
   * values.
   */
  change: (part: Partial<T>, label?: string) => void
  removeButton: ReactNode
}

interface Props<T> {
  entries: readonly T[]
  /** What the buttons say. */
  add: string
  remove: string
  fresh: () => T
  onChange: (entries: T[], label?: string) => void
  /**
   * The results are rendered as an array, so the returned element needs a key of its own.
   */
  children: (entry: T, tools: Entry<T>) => ReactNode
}

/** Things of which a case has several, with their fields. */
export function Entries<T>({ entries, add, remove, fresh, onChange, children }: Props<T>) {
  const addRef = useRef<HTMLButtonElement>(null)
  const drop = (index: number) => {
    onChange(entries.toSpliced(index, 1))
    // The remove button disappears together with its entry and would take the keyboard focus with
    // it; the add button remains and can receive it.
    focusIfLost(() => addRef.current)
  }
  return (
    <>
      {entries.map((entry, index) =>
        children(entry, {
          number: index + 1,
          change: (part, label) => onChange(entries.with(index, { ...entry, ...part }), label),
          removeButton: (
            <Button
              variant="ghost"
              size="sm"
              className="-ms-2.5 justify-self-start text-danger"
              onClick={() => drop(index)}
            >
              {remove}
            </Button>
          ),
        }),
      )}
      <Button
        ref={addRef}
        size="sm"
        className="justify-self-start"
        disabled={entries.length >= MOST_ENTRIES}
        onClick={() => onChange([...entries, fresh()])}
      >
        {add}
      </Button>
    </>
  )
}
