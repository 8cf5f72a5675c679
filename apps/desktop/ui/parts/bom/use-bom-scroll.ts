import { type UIEvent, useCallback, useEffect, useEffectEvent, useRef } from 'react'
import { prefersStillness } from '../../kit/stillness.ts'
import type { PartsView } from '../../state/tables.ts'

interface Options {
  /** Whether the list has been read. */
  isThere: boolean
  view: PartsView
  remember: (patch: Partial<PartsView>) => void
}

/**
 * How far the parts list is scrolled: the page downwards, its headings and lines sideways, together. It is remembered when the
 * page goes: the store is too slow to hear of each step.
 */
export function useBomScroll({ isThere, view, remember }: Options) {
  const pageRef = useRef<HTMLDivElement>(null)
  /** Stands where the results begin, just above the bar that stays in view. */
  const startRef = useRef<HTMLDivElement>(null)
  const barRef = useRef<HTMLDivElement>(null)
  const headRef = useRef<HTMLDivElement>(null)
  const linesRef = useRef<HTMLDivElement>(null)
  const place = useRef({ scrollTop: view.scrollTop, scrollLeft: view.scrollLeft })

  const restore = useEffectEvent(() => {
    const { scrollTop, scrollLeft } = place.current
    for (const table of [headRef.current, linesRef.current]) if (table) table.scrollLeft = scrollLeft
    if (pageRef.current) pageRef.current.scrollTop = scrollTop
  })
  useEffect(() => {
    if (!isThere) return undefined
    const frame = requestAnimationFrame(() => restore()) // by then the lines have measured how high they are
    return () => cancelAnimationFrame(frame)
  }, [isThere])
  useEffect(() => () => remember(place.current), [remember])

  return {
    refs: { pageRef, startRef, barRef, headRef, linesRef },
    onPageScroll: ({ currentTarget, target }: UIEvent<HTMLElement>) => {
      if (target === currentTarget && isThere) place.current.scrollTop = currentTarget.scrollTop
    },
    onTableScroll: ({ currentTarget: { scrollLeft } }: UIEvent<HTMLElement>) => {
      place.current.scrollLeft = scrollLeft
      for (const table of [headRef.current, linesRef.current]) {
        if (table && table.scrollLeft !== scrollLeft) table.scrollLeft = scrollLeft
      }
    },
    /** After a change of the filter: whoever has scrolled further down sees the first results. */
    showResults: useCallback(() => {
      const [page, start] = [pageRef.current, startRef.current]
      if (page && start) page.scrollTop = Math.min(page.scrollTop, topIn(page, start))
    }, []),
    /** Brings a line into the middle of what the bar leaves free. */
    center: useCallback((line: HTMLElement, signal: AbortSignal) => {
      const [page, bar] = [pageRef.current, barRef.current]
      if (!page || !bar) return
      const target = () => {
        const free = Math.max(0, page.clientHeight - bar.offsetHeight)
        const above = bar.offsetHeight + Math.max(0, (free - line.offsetHeight) / 2)
        return Math.max(0, topIn(page, line) - above)
      }
      const distance = target() - page.scrollTop
      const isFar = Math.abs(distance) > 2 * page.clientHeight
      if (isFar) page.scrollTop += distance - Math.sign(distance) * page.clientHeight // nobody waits for thousands of lines
      // The lines on the way are drawn and measured only now: that moves the one that is looked for.
      page.addEventListener('scrollend', () => page.scrollTo({ top: target(), behavior: 'instant' }), {
        once: true,
        signal,
      })
      page.scrollTo({ top: target(), behavior: prefersStillness() ? 'instant' : 'smooth' })
    }, []),
  }
}
export type BomScroll = ReturnType<typeof useBomScroll>

const topIn = (page: HTMLElement, element: HTMLElement): number =>
  element.getBoundingClientRect().top - page.getBoundingClientRect().top + page.scrollTop
