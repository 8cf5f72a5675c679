import { useCallback, useEffect, useRef, useState } from 'react'
import { isActiveProject } from '../../state/navigation.ts'

const HIGHLIGHT_MS = 2000

/** Leads the user to a line as soon as it is in the list, and marks it for a moment. */
export function useReveal(projectId: string, center: (line: HTMLElement, signal: AbortSignal) => void) {
  const [waiting, setWaiting] = useState<string | null>(null)
  const [highlighted, setHighlighted] = useState<string | null>(null)
  const ending = useRef<AbortController>(undefined)
  useEffect(() => () => ending.current?.abort(), [])

  const onFound = useCallback(
    (line: HTMLElement) => {
      ending.current?.abort()
      const { signal } = (ending.current = new AbortController())
      // Before that frame a dialog that has just closed gives the focus back to its button, and scrolls there.
      requestAnimationFrame(() => {
        if (signal.aborted || !line.isConnected || !isActiveProject(projectId)) return
        center(line, signal)
        setHighlighted(line.dataset['row']!)
        setWaiting(null)
        line.querySelector('input')?.focus({ preventScroll: true })
      })
      const timer = setTimeout(() => {
        ending.current?.abort()
        setHighlighted(null)
      }, HIGHLIGHT_MS)
      signal.addEventListener('abort', () => clearTimeout(timer))
    },
    [projectId, center],
  )
  return { waiting, highlighted, show: setWaiting, onFound }
}
