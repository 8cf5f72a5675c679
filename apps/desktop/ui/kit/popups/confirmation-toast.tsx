import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { FeedbackNotice } from '../feedback/feedback-notice.tsx'

const SHOWN_MS = 6_000

interface Props {
  title: string
  children?: ReactNode
  onDismiss: () => void
}

/**
 * Tells for a few seconds that something worked. The time stands still while somebody points at the toast, works in it or
 * can't see it. Give each message a key of its own, so that a new one gets its full time.
 */
export function ConfirmationToast({ title, children, onDismiss }: Props) {
  const toastRef = useRef<HTMLDivElement>(null)
  const [opener] = useState(() => document.activeElement)
  const [hovered, setHovered] = useState(false)
  const [focused, setFocused] = useState(false)
  const pageHidden = usePageHidden()
  useCountdown(SHOWN_MS, !hovered && !focused && !pageHidden, onDismiss)

  const dismiss = () => {
    const hadFocus = toastRef.current?.contains(document.activeElement)
    onDismiss()
    if (!hadFocus) return
    requestAnimationFrame(() => {
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true })
    })
  }
  return (
    <div
      ref={toastRef}
      className="zq-toast"
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onFocus={() => setFocused(true)}
      onBlur={(event) => setFocused(event.currentTarget.contains(event.relatedTarget))}
    >
      <FeedbackNotice tone="success" title={title} onDismiss={dismiss}>
        {children}
      </FeedbackNotice>
    </div>
  )
}

/** Calls back once the time has run out; it runs only while `running`. */
function useCountdown(duration: number, running: boolean, onEnd: () => void): void {
  const remaining = useRef(duration)
  const end = useEffectEvent(onEnd)
  useEffect(() => {
    if (!running) return undefined
    const start = performance.now()
    const timer = setTimeout(() => end(), remaining.current)
    return () => {
      clearTimeout(timer)
      remaining.current = Math.max(0, remaining.current - (performance.now() - start))
    }
  }, [running])
}

function usePageHidden(): boolean {
  const [hidden, setHidden] = useState(document.hidden)
  useEffect(() => {
    const update = () => setHidden(document.hidden)
    document.addEventListener('visibilitychange', update)
    return () => document.removeEventListener('visibilitychange', update)
  }, [])
  return hidden
}
