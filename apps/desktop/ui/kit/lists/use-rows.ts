import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { focusIfLost } from '../focus/focus.ts'
import { takesText } from '../focus/keys.ts'
import { keysBetween, LetterSearch, type Row, stepFor } from './rows.ts'
import { visiblePart } from './visible-part.ts'

export interface Point {
  x: number
  y: number
}

export interface RowActions {
  /** Enter, a click where nothing can be chosen, else two clicks. */
  onOpen?: ((index: number) => void) | undefined
  /** Space and a click. Gets the keys of all rows that are chosen then. */
  onChoose?: ((keys: string[]) => void) | undefined
  /** Whether several rows can be chosen: with Shift all up to here, with Ctrl or Space one more or less. */
  several?: boolean | undefined
  onFold?: ((index: number, isOpen: boolean) => void) | undefined
  /** A right click, or the menu key. */
  onMenu?: ((index: number, at: Point) => void) | undefined
}

interface Options extends RowActions {
  rows: readonly Row[]
  chosen?: readonly string[] | undefined
}

interface Used {
  key: string
  index: number
  /** What was chosen then: a row that is chosen elsewhere becomes the tab stop. */
  chosen: string | undefined
  /** Whether it still has to get the focus. */
  isAim: boolean
}

const NONE: readonly string[] = []

/**
 * The keys and clicks of a list, tree or table. Its rows are the elements with their key in `data-row`; the focus is on
 * them, or on the `zq-row` in them where they have tools. Tab stops at one: the one last used, else the chosen one.
 */
export function useRows<Body extends HTMLElement>({ rows, chosen = NONE, ...actions }: Options) {
  const bodyRef = useRef<Body>(null)
  const [used, setUsed] = useState<Used>()
  const [letters] = useState(() => new LetterSearch())
  const anchorRef = useRef<string>(undefined)
  const hasFocusRef = useRef(false)

  const [firstChosen] = chosen
  const stop = useMemo(() => {
    const indexOf = (key: string | undefined) => rows.findIndex((row) => row.key === key)
    if (used && used.chosen === firstChosen) {
      const index = indexOf(used.key)
      return index < 0 ? Math.min(used.index, rows.length - 1) : index // where a row is gone, the next one follows it
    }
    return Math.min(Math.max(0, indexOf(firstChosen)), rows.length - 1)
  }, [rows, used, firstChosen])
  const stopKey = rows[stop]?.key

  const goTo = (index: number, isAim: boolean, nowChosen = firstChosen) => {
    const key = rows[index]?.key
    if (key !== undefined) setUsed({ key, index, chosen: nowChosen, isAim })
  }

  useLayoutEffect(() => {
    if (!used?.isAim) return
    const row = rowOf(bodyRef, used.key)
    focusTarget(row)?.focus({ preventScroll: true })
    row?.scrollIntoView({ block: 'nearest' })
  }, [used])

  // A row that goes while it has the focus leaves it to the one that takes its place.
  useLayoutEffect(() => {
    if (!hasFocusRef.current || stopKey === undefined) return undefined
    return focusIfLost(() => focusTarget(rowOf(bodyRef, stopKey)))
  }, [rows, stopKey])

  const choose = (index: number, keys: string[], isAim = false) => {
    actions.onChoose?.(keys)
    goTo(index, isAim, keys[0])
  }
  const chooseUpTo = (index: number, isAim = false) => {
    const anchor = rows.findIndex(({ key }) => key === (anchorRef.current ?? firstChosen))
    choose(index, keysBetween(rows, anchor < 0 ? index : anchor, index), isAim)
  }
  const chooseOne = (index: number, isOneMore: boolean) => {
    const { key } = rows[index]!
    anchorRef.current = key
    if (!isOneMore || !actions.several) choose(index, [key])
    else choose(index, chosen.includes(key) ? chosen.filter((other) => other !== key) : [...chosen, key])
  }

  const indexAt = (target: EventTarget): number => {
    const row = (target as Element).closest<HTMLElement>('[data-row]')
    if (!row || !bodyRef.current?.contains(row)) return -1 // menus and dialogs of a row lie elsewhere
    return rows.findIndex(({ key }) => key === row.dataset['row'])
  }

  const move = (index: number, { key, shiftKey }: KeyboardEvent): boolean => {
    const step = stepFor(rows, index, key, rowsInView(bodyRef, rows[index]!.key))
    if (!step) return false
    if ('fold' in step) {
      actions.onFold?.(index, !step.fold)
    } else if (shiftKey && actions.several) {
      anchorRef.current ??= rows[index]!.key
      chooseUpTo(step.to, true)
    } else {
      anchorRef.current = undefined
      goTo(step.to, true)
    }
    return true
  }

  const search = (index: number, { key, timeStamp, nativeEvent }: KeyboardEvent): boolean => {
    if (key.length !== 1 || nativeEvent.isComposing || (key === ' ' && !letters.isTyping(timeStamp))) return false
    const found = letters.find(rows, index, key, timeStamp)
    if (found !== undefined) goTo(found, true)
    return true
  }

  const act = (index: number, { key }: KeyboardEvent): boolean => {
    const { onOpen, onChoose, several } = actions
    if (key === 'Escape' && several && chosen.length > 0) choose(index, [])
    else if (key === 'Enter' && onOpen) onOpen(index)
    else if ((key === 'Enter' || key === ' ') && onChoose) chooseOne(index, key === ' ')
    else if (key === ' ' && onOpen) onOpen(index)
    else return false
    return true
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const index = indexAt(event.target)
    if (index < 0 || event.defaultPrevented || event.altKey || takesText(event.target)) return
    const { key } = event
    const isOnRow = event.target === focusTarget(rowOf(bodyRef, rows[index]!.key))
    if (event.ctrlKey || event.metaKey) {
      if (key !== 'a' || !actions.several || !isOnRow) return
      choose(index, keysBetween(rows, 0, rows.length))
    } else if (isOnRow) {
      if (!move(index, event) && !search(index, event) && !act(index, event)) return
    } else if ((key !== 'ArrowUp' && key !== 'ArrowDown') || !move(index, event)) {
      return // the key belongs to a tool of the row
    }
    event.preventDefault()
  }

  const onClick = (event: MouseEvent) => {
    const index = indexAt(event.target)
    if (index >= 0 && actions.onFold && (event.target as Element).closest('[data-fold]')) {
      actions.onFold(index, !rows[index]!.isOpen)
      return
    }
    const control = (event.target as Element).closest('button, a, input, select, textarea, label')
    if (index < 0 || (control && control !== focusTarget(rowOf(bodyRef, rows[index]!.key)))) return
    if (!actions.onChoose || event.detail === 2) {
      actions.onOpen?.(index)
    } else if (event.shiftKey && actions.several) {
      chooseUpTo(index)
      getSelection()?.removeAllRanges() // of the text between
    } else {
      chooseOne(index, event.ctrlKey || event.metaKey)
    }
  }

  const onContextMenu = (event: MouseEvent) => {
    const index = indexAt(event.target)
    if (index < 0 || !actions.onMenu) return
    event.preventDefault()
    actions.onMenu(index, { x: event.clientX, y: event.clientY })
  }

  const onFocus = (event: FocusEvent) => {
    const index = indexAt(event.target)
    hasFocusRef.current = index >= 0
    if (index >= 0 && rows[index]!.key !== stopKey) goTo(index, false)
  }
  const onBlur = () => {
    hasFocusRef.current = false // not called for a row that goes away
  }

  return {
    bodyRef,
    /** The row at which Tab stops; -1 where there are none. */
    stop,
    /** Brings a row into view and focuses it. */
    focusRow: (key: string) =>
      goTo(
        rows.findIndex((row) => row.key === key),
        true,
      ),
    handlers: { onKeyDown, onClick, onContextMenu, onFocus, onBlur },
  }
}

type BodyRef = RefObject<HTMLElement | null>

const rowOf = (bodyRef: BodyRef, key: string): HTMLElement | null | undefined =>
  bodyRef.current?.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`)

const focusTarget = (row: HTMLElement | null | undefined): HTMLElement | null | undefined =>
  row?.matches('[tabindex]') ? row : row?.querySelector<HTMLElement>('.zq-row')

function rowsInView(bodyRef: BodyRef, key: string): number {
  const height = rowOf(bodyRef, key)?.offsetHeight
  if (!bodyRef.current || !height) return 1
  const { top, bottom } = visiblePart(bodyRef.current)
  return Math.max(1, Math.floor((bottom - top) / height) - 1)
}
