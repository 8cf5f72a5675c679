import { useEffect } from 'react'
import { titleWithCount } from '../../bridge/contract/window-title.ts'
import { useWaitingThreads } from '../../data/accessors/waiting.ts'

/** Tells whoever is in another program how much waits here. */
export function useWindowTitle(): void {
  const waiting = useWaitingThreads().reduce((sum, { count }) => sum + count, 0)
  useEffect(() => {
    document.title = titleWithCount(document.title, waiting)
    return () => {
      document.title = titleWithCount(document.title, 0)
    }
  }, [waiting])
}
