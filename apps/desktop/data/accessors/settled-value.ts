import { useEffect, useState } from 'react'

/**
 * In milliseconds. Whenever a board is saved, screens pass through several states: what stands no longer than this nobody can
 * read, and it stops nobody from working.
 */
export const BRIEF = 400

/**
 * The value once it has stood unchanged for this long, else the one before it, at first none: spares a request for every
 * letter typed.
 */
export function useSettledValue<T>(value: T, milliseconds: number): T | undefined {
  const [settled, setSettled] = useState<T>()
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), milliseconds)
    return () => clearTimeout(timer)
  }, [value, milliseconds])
  return settled
}
