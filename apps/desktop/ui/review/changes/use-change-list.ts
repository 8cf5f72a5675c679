/*
 * Keeps the change list open or closed and moves the focus with it: into the panel on opening,
 * back to the opener on Escape. The caller must attach both returned refs.
 */
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { isActiveProject } from '../../state/navigation.ts'

interface Subject {
  projectId: string
  /** The view around it. */
  rootRef: RefObject<HTMLElement | null>
  hasSelection: boolean
  clear: () => void
}

/** Opens and closes the list of changes. Escape takes back the selection first, then the list. */
export function useChangeList({ projectId, rootRef, hasSelection, clear }: Subject) {
  const [isOpen, setOpen] = useState(false)
  const openerRef = useRef<HTMLButtonElement>(null)
  const panelRef = useRef<HTMLElement>(null)

  // An effect event sees the latest selection and `clear` without the listener being added again.
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    const { target } = event
    // Leaves Escape to whatever has the focus outside this view; with nothing focused, the target
    // is the body, which counts.
    if (target instanceof Element && target !== document.body && !rootRef.current?.contains(target)) return
    event.preventDefault()
    if (hasSelection) return clear()
    setOpen(false)
    openerRef.current?.focus()
  })
  const listens = isOpen || hasSelection
  useEffect(() => {
    if (!listens) return undefined
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [listens])

  useEffect(() => {
    if (!isOpen) return undefined
    const frame = requestAnimationFrame(() => {
      // By the next frame the user may have moved on; the focus is taken only from the opener.
      if (document.activeElement !== openerRef.current || !isActiveProject(projectId)) return
      panelRef.current?.focus({ preventScroll: true })
    })
    return () => cancelAnimationFrame(frame)
  }, [isOpen, projectId])

  return { isOpen, openerRef, panelRef, toggle: () => setOpen(!isOpen) }
}
