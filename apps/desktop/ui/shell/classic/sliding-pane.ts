import { useLayoutEffect, useRef, useState } from 'react'
import { usePanelRef } from 'react-resizable-panels'
import { prefersStillness } from '../../kit/stillness.ts'

/** As long as `--zq-slide`, in which the style sheet moves the panes. */
const SLIDE_MS = 240

/** Slides one collapsible pane open and shut as `open` says, and tells the owner when the user has done so by dragging. */
export function useSlidingPane(open: boolean, setOpen: (open: boolean) => void) {
  const panel = usePanelRef()
  const content = useRef<HTMLDivElement>(null)
  /** The pane's last width at rest, so that its content needn't be laid out anew at every step. */
  const expandedWidth = useRef(0)
  const [slide, setSlide] = useState({ open, moving: false })
  // Decided while drawing: a content that went away and came back would have lost its state.
  if (slide.open !== open) setSlide({ open, moving: !prefersStillness() })
  const { moving } = slide

  useLayoutEffect(() => {
    const inner = content.current
    const pane = inner?.closest<HTMLElement>('[data-panel]')
    const group = pane?.closest<HTMLElement>('[data-group]')
    if (!inner || !pane || !group || !panel.current) return undefined
    const width = pane.offsetWidth
    if (width > 1 && !('sliding' in group.dataset)) expandedWidth.current = width

    if (moving) {
      group.dataset['sliding'] = ''
      inner.style.width = expandedWidth.current > 0 ? `${expandedWidth.current}px` : ''
      pane.getBoundingClientRect() // laid out at this width before the pane begins to change
    }
    if (open) panel.current.expand()
    else panel.current.collapse()
    if (!moving) return undefined

    const timer = setTimeout(() => {
      delete group.dataset['sliding']
      inner.style.width = ''
      setSlide({ open, moving: false })
    }, SLIDE_MS)
    return () => clearTimeout(timer)
  }, [open, moving, panel])

  return {
    panel,
    content,
    moving,
    /** Whether the pane's content is to be there. */
    present: open || moving,
    /** To be called when the user has moved the pane's edge. */
    syncOpen: () => {
      if (!moving && panel.current) setOpen(!panel.current.isCollapsed())
    },
  }
}
