import {
  type AriaAttributes,
  cloneElement,
  type FocusEvent,
  isValidElement,
  type KeyboardEvent as ReactKeyboardEvent,
  type MouseEvent as ReactMouseEvent,
  type PointerEvent as ReactPointerEvent,
  type ReactElement,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { cn } from '../cn.ts'
import { Kbd } from '../marks.tsx'
import { keepPlaced, labelPlace } from './popup.ts'

interface TooltipOptions {
  /** What the control's own word doesn't say. Without it there is no tooltip. */
  text: string | undefined
  /** The chord that does the same, as in "Ctrl + K". */
  keys?: string | undefined
  /** The text stands in the control already: it is repeated only where it is cut off. */
  cut?: boolean
  /** Shows the label at once and whenever the focus is there, as tools without a word need it. */
  eager?: boolean
}

interface TooltipProps extends TooltipOptions {
  /** For the wrapper, which takes the control's place in the layout around it. */
  className?: string
  /** One control, or a text. */
  children: ReactNode
}

/** A label beside a control, for the pointer and for the keyboard. Its wrapper takes the pointer where the control is off. */
export function Tooltip({ className, children, ...options }: TooltipProps) {
  const [tip, label] = useTooltip(options)
  return (
    <span {...tip} className={cn('zq-tip', className)}>
      {options.cut ? children : described(children, options.text)}
      {label}
    </span>
  )
}

/** Assistive technology hears the text as well, unless it is the control's name. */
function described(control: ReactNode, text: string | undefined): ReactNode {
  if (!isValidElement(control) || !text) return control
  const element = control as ReactElement<AriaAttributes>
  const name = element.props['aria-label']
  if (name === text) return element
  const isRepeated = name && text.startsWith(`${name} · `)
  return cloneElement(element, { 'aria-description': isRepeated ? text.slice(name.length + 3) : text })
}

const DELAY_MS = 400
const NEXT_MS = 300 // as long after one label has gone, the next tool shows its own without delay

/** The one label that shows, and when the last one went. */
const current = { hide: () => {}, goneAt: -Infinity }

const OPENS = ':is([aria-haspopup], summary)'
const IS_OPEN = ':is([aria-haspopup][aria-expanded="true"], [open] > summary)'
const MOVES = new Set(['Tab', 'ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End'])

const has = (element: Element, selector: string) =>
  element.matches(selector) || element.querySelector(selector) !== null

/** Whether some of its words don't show: they are too long, or hidden for want of room. */
const isCutOff = (element: Element): boolean =>
  element instanceof HTMLElement &&
  (element.scrollWidth > element.clientWidth ||
    (element.scrollHeight > element.clientHeight && getComputedStyle(element).webkitLineClamp !== 'none') ||
    element.getClientRects().length === 0 ||
    [...element.children].some(isCutOff))

/** Menus and dialogs of a control are drawn in the body, yet their events pass through it, too. */
const isWithin = ({ currentTarget, target }: SyntheticEvent) => target instanceof Node && currentTarget.contains(target)

/**
 * The tooltip of an element that has no room for a wrapper and is never off, such as a summary. The first of the two goes
 * onto the element, the second beside it.
 */
export function useTooltip({ text, keys, cut = false, eager = false }: TooltipOptions) {
  const [anchor, setAnchor] = useState<Element | null>(null)
  const timer = useRef<number>(undefined)
  /** Whether the label was asked for by pointing or moving there. Then Escape is meant for it alone. */
  const isAskedFor = useRef(false)

  const show = (element: Element) => {
    if (!has(element, IS_OPEN) && (!cut || isCutOff(element))) setAnchor(element)
  }
  const hide = () => {
    clearTimeout(timer.current)
    if (anchor) current.goneAt = performance.now()
    setAnchor(null)
  }
  useEffect(() => () => clearTimeout(timer.current), [])

  useEffect(() => {
    if (!anchor) return undefined
    const close = () => setAnchor(null)
    current.hide()
    current.hide = close
    const closeByKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      if (isAskedFor.current) event.stopPropagation()
      close()
    }
    addEventListener('keydown', closeByKey, true)
    return () => {
      removeEventListener('keydown', closeByKey, true)
      if (current.hide === close) current.hide = () => {}
    }
  }, [anchor])

  const tip = {
    onPointerEnter: (event: ReactPointerEvent) => {
      if (!isWithin(event)) return
      const element = event.currentTarget
      isAskedFor.current = true
      clearTimeout(timer.current)
      if (eager || performance.now() - current.goneAt < NEXT_MS) show(element)
      else timer.current = window.setTimeout(() => show(element), DELAY_MS)
    },
    onPointerLeave: hide,
    onFocus: (event: FocusEvent) => {
      if (eager && isWithin(event)) show(event.currentTarget)
    },
    onKeyUp: (event: ReactKeyboardEvent) => {
      // The key that moved the focus is released here. Focus that code has given shows nothing: nobody asked.
      if (!MOVES.has(event.key) || !isWithin(event) || !has(event.currentTarget, ':focus-visible')) return
      isAskedFor.current = true
      show(event.currentTarget)
    },
    onBlur: (event: FocusEvent) => {
      if (!event.currentTarget.contains(event.relatedTarget)) hide()
    },
    onClickCapture: (event: ReactMouseEvent) => {
      isAskedFor.current = false // whoever has pressed the control means what it does
      // It has been read, and would lie over what the press brings. A tool without a word goes on telling its name.
      if (!eager || has(event.currentTarget, OPENS)) hide()
    },
  }
  const label = text && anchor && createPortal(<FloatingLabel {...{ anchor, text, keys }} />, document.body)
  return [tip, label] as const
}

function FloatingLabel({ anchor, text, keys }: { anchor: Element; text: string; keys: string | undefined }) {
  const labelRef = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const label = labelRef.current
    if (!label) return
    const place = () => {
      const viewport = { width: innerWidth, height: innerHeight }
      const { left, top } = labelPlace(anchor.getBoundingClientRect(), label.getBoundingClientRect(), viewport)
      label.style.left = `${left}px`
      label.style.top = `${top}px`
    }
    const around: Element[] = [label]
    for (let element: Element | null = anchor; element; element = element.parentElement) around.push(element)
    return keepPlaced(place, around)
  }, [anchor, text, keys])
  return (
    <span ref={labelRef} className="zq-floating-tool-label" aria-hidden>
      {text}
      {keys && <Kbd>{keys}</Kbd>}
    </span>
  )
}
