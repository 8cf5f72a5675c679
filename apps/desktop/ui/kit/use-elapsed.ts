import { useEffect, useState } from 'react'
import { elapsedText } from './times.ts'

/** The time since a moment (in milliseconds since 1970), second by second. */
export function useElapsed(startedAt: number): string {
  const [now, setNow] = useState(() => Date.now())
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [startedAt])
  return elapsedText(now - startedAt)
}
