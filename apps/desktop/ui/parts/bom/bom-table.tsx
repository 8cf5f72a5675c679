/*
 * Draws the lines as a keyboard grid in which only some rows exist in the page, with gaps of the
 * right height in place of the rest. The lines become rows for the hooks, which decide on the tab
 * stop and on what to draw. A line to be revealed is found by its key, drawn, and then handed to
 * onReveal as an element.
 */
import { Fragment, type KeyboardEvent, useEffectEvent, useLayoutEffect, useMemo } from 'react'
import { Gap } from '../../kit/lists/table.tsx'
import { useDrawnRows } from '../../kit/lists/use-drawn-rows.ts'
import { useRows } from '../../kit/lists/use-rows.ts'
import { BomHead, BomWidths } from './bom-head.tsx'
import type { ListedLine } from './bom-lines.ts'
import type { LineEdits } from './bom-columns.tsx'
import { BomRow } from './bom-row.tsx'

interface Props {
  lines: readonly ListedLine[]
  batch: number | null
  edits: LineEdits | null
  /** The line that the user is to be led to. */
  toReveal: string | null
  onReveal: (row: HTMLElement) => void
  highlighted: string | null
}

/** The lines alone: their headings stay in view above them, in a table of their own. */
export function BomTable({ lines, batch, edits, toReveal, onReveal, highlighted }: Props) {
  const rows = useMemo(() => lines.map(({ key, line }) => ({ key, text: line.refs[0] ?? line.name })), [lines])
  const { bodyRef, stop, handlers } = useRows<HTMLTableSectionElement>({ rows })
  // Is -1 when nothing is to be revealed or the filters hide the line.
  const revealed = toReveal === null ? -1 : rows.findIndex(({ key }) => key === toReveal)
  // The line to reveal goes before the tab stop here, since the effect below can only find a row
  // that is drawn.
  const { drawn, rest } = useDrawnRows(bodyRef, rows, revealed < 0 ? stop : revealed)

  const reveal = useEffectEvent((key: string) => {
    // Hardware ids may be written by hand, and a quote in one would break the selector.
    const row = bodyRef.current?.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`)
    if (row) onReveal(row)
  })
  // The effect hangs on the key, not the index: a line that moves from place 40 to 3 is not
  // revealed again.
  const revealedKey = rows[revealed]?.key
  useLayoutEffect(() => {
    if (revealedKey !== undefined) reveal(revealedKey)
  }, [revealedKey])

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const row = event.target as HTMLElement
    // Enter on a row goes to its quantity field. Rows without one, and keys pressed inside a cell,
    // are left to the list's handlers.
    const field = event.key === 'Enter' && row.matches('[data-row]') && row.querySelector<HTMLElement>('input')
    if (!field) {
      handlers.onKeyDown(event)
      return
    }
    field.focus()
    event.preventDefault()
  }

  return (
    <table role="grid" aria-rowcount={rows.length + 1} className="zq-table min-w-230 table-fixed [--zq-row:26px]">
      <caption className="sr-only">Parts per build and required quantities for this project</caption>
      <BomWidths />
      <BomHead batch={batch} srOnly />
      <tbody ref={bodyRef} {...handlers} onKeyDown={onKeyDown}>
        {drawn.map(({ index, gap }) => {
          const { key, line, number } = lines[index]!
          return (
            <Fragment key={key}>
              {gap > 0 && <Gap height={gap} />}
              <BomRow
                line={line}
                rowKey={key}
                number={number}
                place={index}
                batch={batch}
                isStop={index === stop}
                isHighlighted={key === highlighted}
                edits={edits}
              />
            </Fragment>
          )
        })}
        {rest > 0 && <Gap height={rest} />}
      </tbody>
    </table>
  )
}
