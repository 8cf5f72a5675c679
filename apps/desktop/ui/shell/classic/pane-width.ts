import { useEffect, useRef, useState } from 'react'

const COMMIT_MS = 100

/** An element's width. While it changes, it is told ten times a second at most. */
export function usePaneWidth(initialWidth: number) {
  const ref = useRef<HTMLDivElement>(null)
  const [width, setWidth] = useState(initialWidth)
  useEffect(() => {
    if (!ref.current) return undefined
    let latest = initialWidth
    let timer: ReturnType<typeof setTimeout> | undefined
    const observer = new ResizeObserver(([entry]) => {
      latest = Math.max(1, entry?.contentRect.width ?? 0)
      timer ??= setTimeout(() => {
        timer = undefined
        setWidth(latest)
      }, COMMIT_MS)
    })
    observer.observe(ref.current)
    return () => {
      observer.disconnect()
      clearTimeout(timer)
    }
    // oxlint-disable-next-line react/exhaustive-deps -- the first width only bridges the time until the first measurement
  }, [])
  return { ref, width }
}
