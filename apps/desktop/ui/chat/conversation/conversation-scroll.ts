import type { MessageRecord } from '@orvenix/model/threads'
import { useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import { userIsTyping } from '../../kit/focus/keys.ts'
import { prefersStillness } from '../../kit/stillness.ts'
import { useUiStore } from '../../state/ui-store.ts'

const NEAR_END = 80
/** So long after the user has scrolled up, new words don't take the list back: a slow way up would never get anywhere. */
const SCROLLING_MS = 200
const ABOVE_QUESTION = 16
const HIGHLIGHT_MS = 2500
/** On either side of a message that is to be shown, and at the end. They fill more than a window. */
export const NEIGHBOURS = 20

interface Places {
  /** A list that has changed has grown at its end. */
  messages: readonly MessageRecord[]
  /** The message that is asked for, once it is there. */
  revealedId: string | null
  /** Whether the user is just sending a message. */
  isSending: boolean
  /** The question that the live run waits for. */
  question: { runId: string; requestId: string } | null
}

/**
 * Keeps the list where it belongs: at its end while the user is there or sends something, else at a message that was
 * asked for or at a question that waits. Gives what the list and the element with all its content need for that.
 */
export function useConversationScroll({ messages, revealedId, isSending, question }: Places) {
  const list = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const followsEnd = useRef(true)
  const scrolledUpAt = useRef(-Infinity)
  /** How the list lay when it was last looked at. */
  const place = useRef({ scrollTop: 0, scrollHeight: 0, clientHeight: 0 })
  const shownQuestion = useRef('')

  const look = useCallback(() => {
    const { scrollTop, scrollHeight, clientHeight } = list.current ?? place.current
    return (place.current = { scrollTop, scrollHeight, clientHeight })
  }, [])
  const noticeEnd = useCallback(() => {
    const { scrollHeight, scrollTop, clientHeight } = look()
    followsEnd.current = scrollHeight - scrollTop - clientHeight < NEAR_END
  }, [look])
  const followEnd = useCallback(() => {
    if (!followsEnd.current || !list.current) return
    const isScrolling = performance.now() < scrolledUpAt.current + SCROLLING_MS
    if (!isScrolling) list.current.scrollTop = list.current.scrollHeight
    look()
  }, [look])
  useLayoutEffect(() => {
    if (isSending) followsEnd.current = true // wherever the user has read, the message and its answer stand at the end
    followEnd()
  }, [followEnd, messages, isSending])

  useEffect(() => {
    // Content that the user unfolds at the end grows downwards from where it was opened: only look where the list is then.
    const contentSizes = new ResizeObserver(look)
    const listSizes = new ResizeObserver(followEnd) // the message field grows at its cost
    if (content.current) contentSizes.observe(content.current)
    if (list.current) listSizes.observe(list.current)
    return () => {
      contentSizes.disconnect()
      listSizes.disconnect()
    }
  }, [look, followEnd])

  // Once for each request: a run that writes meanwhile neither scrolls back to the message nor prolongs its highlight.
  useEffect(() => {
    const message = revealedId && list.current?.querySelector(`[data-message-id="${CSS.escape(revealedId)}"]`)
    if (!message || !list.current) return undefined
    followsEnd.current = false
    message.classList.add('zq-search-highlight')
    comeNear(list.current, message)
    const behavior = prefersStillness() ? 'instant' : 'smooth'
    // It also tells the first size. What comes below the list a moment later would cover the message.
    const listSizes = new ResizeObserver(() => message.scrollIntoView({ block: 'center', behavior }))
    listSizes.observe(list.current)
    const timer = setTimeout(() => useUiStore.getState().setFocusMessageId(null), HIGHLIGHT_MS)
    return () => {
      clearTimeout(timer)
      listSizes.disconnect()
      message.classList.remove('zq-search-highlight')
      noticeEnd()
    }
  }, [revealedId, noticeEnd])

  useEffect(() => {
    const key = question ? `${question.runId}/${question.requestId}` : ''
    const card = question && list.current?.querySelector(`[data-pending-question="${CSS.escape(question.requestId)}"]`)
    if (key === shownQuestion.current || (question && !card)) return
    shownQuestion.current = key
    if (!card || !list.current) return
    list.current.scrollTop +=
      card.getBoundingClientRect().top - list.current.getBoundingClientRect().top - ABOVE_QUESTION
    noticeEnd()
    if (userIsTyping()) return // the next letters would be lost
    const legend = card.querySelector('legend')
    if (legend) legend.tabIndex = -1
    legend?.focus({ preventScroll: true })
  })

  const onScroll = useCallback(() => {
    const before = place.current
    const now = look()
    if (now.scrollTop === before.scrollTop) return
    // What has just changed its size moves the list without anybody scrolling.
    const isMoved = now.scrollHeight !== before.scrollHeight || now.clientHeight !== before.clientHeight
    if (isMoved && followsEnd.current) return followEnd()
    scrolledUpAt.current = now.scrollTop < before.scrollTop ? performance.now() : -Infinity
    noticeEnd()
  }, [look, followEnd, noticeEnd])
  // An image takes its room only when it has arrived.
  return { list: { ref: list, onScroll, onLoadCapture: followEnd }, content }
}

/**
 * Jumps to within a window's height of a message that is far away. What lies out of sight has no true size: a smooth way
 * through all of it would end somewhere else.
 */
function comeNear(list: HTMLElement, message: Element): void {
  const entry = message.closest('.zq-entry')
  const entries = [...(entry?.parentElement?.children ?? [])]
  const index = entries.findIndex((other) => other === entry)
  for (const neighbour of entries.slice(Math.max(0, index - NEIGHBOURS), index + NEIGHBOURS)) {
    if (neighbour instanceof HTMLElement) neighbour.style.contentVisibility = 'visible'
  }
  const distance = message.getBoundingClientRect().top - list.getBoundingClientRect().top
  const window = list.clientHeight
  if (Math.abs(distance) > 2 * window) list.scrollTop += distance - Math.sign(distance) * window
}
