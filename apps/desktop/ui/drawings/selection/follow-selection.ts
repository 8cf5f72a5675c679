import { type RefObject, useEffect, useRef } from 'react'
import type { BoardPartSelection } from './board-part-selection.ts'
import { sheetsWith } from './selectable-parts.ts'

/** Shows the sheet of a part that was selected elsewhere, once for each selection, if there is only one. */
export function useSelectedSheet(
  { scope, ref, ready, index: { data: index } }: BoardPartSelection,
  sheetPath: string | undefined,
  show: ((path: string) => void) | undefined,
): void {
  const handled = useRef('')
  useEffect(() => {
    const selected = JSON.stringify([scope, ref])
    if (!show || !ready || !index || ref === null || selected === handled.current) return
    handled.current = selected
    const [sheet, another] = sheetsWith(index, ref)
    if (sheet && !another && sheet.path !== sheetPath) show(sheet.path)
  }, [scope, ref, ready, index, sheetPath, show])
}

/** Gives the function that looks for the parts once more, and then leads the keyboard back to the drawing. */
export function useRetry(
  { scope, index: { refetch } }: BoardPartSelection,
  svg: string,
  boxRef: RefObject<HTMLElement | null>,
): () => void {
  const shown = useRef({ scope, svg })
  useEffect(() => {
    shown.current = { scope, svg }
  }, [scope, svg])

  const retry = async () => {
    const asked = shown.current
    const focused = document.activeElement
    if ((await refetch()).isError) return
    requestAnimationFrame(() => {
      const { activeElement, body } = document
      const isLost = activeElement === body && !focused?.isConnected
      if (shown.current !== asked || (activeElement !== focused && !isLost)) return
      boxRef.current?.querySelector<HTMLElement>('.zq-svg-viewport')?.focus({ preventScroll: true })
    })
  }
  return () => void retry()
}
