import type { ReactElement } from 'react'
import { createRoot } from 'react-dom/client'
import '../../apps/desktop/ui/kit/styles/app.css'
import { List } from '../../apps/desktop/ui/kit/lists/list.tsx'
import type { Column } from '../../apps/desktop/ui/kit/lists/table-columns.ts'
import { Table } from '../../apps/desktop/ui/kit/lists/table.tsx'
import { Tree } from '../../apps/desktop/ui/kit/lists/tree.tsx'
import { compare, type Contenders, type Peers } from '../compare.ts'

const ROWS = 10_000
const STEP = 2000 // px, more than the view: nothing that was drawn can stay
const FRAME = { position: 'absolute', width: '800px', height: '800px', overflow: 'auto' } as const

interface Part {
  reference: string
  value: string
}

const part = (reference: string): Part => ({ reference, value: reference.endsWith('7') ? 'AO3401A' : '' })
const parts = Array.from({ length: ROWS }, (_, index) => part(`R${index}`))
const sheets = Array.from({ length: 100 }, (_, index) => part(`Sheet ${index}`))
const open = new Set(sheets.map(({ reference }) => reference))
const partsOf = new Map(sheets.map((sheet, index) => [sheet, parts.slice(index * 99, (index + 1) * 99)]))

const referenceOf = ({ reference }: Part) => reference
const row = ({ reference, value }: Part) => (
  <span className="zq-lines">
    <b>{reference}</b>
    {value && <small>{value}</small>}
  </span>
)
const columns: Column<Part>[] = [
  { id: 'row', heading: 'Part', cell: row },
  { id: 'reference', heading: 'Reference', width: 120, cell: referenceOf },
  { id: 'value', heading: 'Value', width: 120, cell: ({ value }) => value || '—' },
]
const common = { label: 'Parts', className: 'h-[800px]', keyOf: referenceOf, textOf: referenceOf }

/** Steps through 10,000 rows, each with none of the rows that were in view before, and the way to a row by its first letters. */
export default async function lists(peers: Peers) {
  const list = await shown(
    <List {...common} items={parts}>
      {row}
    </List>,
  )
  const tree = await shown(
    <Tree {...common} roots={sheets} childrenOf={(item) => partsOf.get(item)} open={open} onFold={() => {}}>
      {row}
    </Tree>,
  )
  const table = await shown(<Table {...common} items={parts} columns={columns} />)
  const library = peers['list']?.(parts, row, FRAME) as unknown as ReactElement | undefined
  const rival: Contenders = library ? { '@tanstack/react-virtual, a list': steps(await shown(library)) } : {}

  await compare(`A step of ${STEP} px through ${ROWS} rows`, {
    floor: { 'as many plain rows get new words': plainRows() },
    ours: { 'kit/lists, a list': steps(list), 'a tree': steps(tree), 'a table': steps(table) },
    peers: rival,
  })
  await compare(`Two letters lead to one of ${ROWS} rows`, {
    floor: { 'as many plain rows get new words': plainRows() },
    ours: { 'kit/lists, a list': letters(list), 'a tree': letters(tree), 'a table': letters(table) },
  })
}

/** What scrolls, once its rows are there. */
async function shown(content: ReactElement): Promise<HTMLElement> {
  const box = document.body.appendChild(document.createElement('main'))
  Object.assign(box.style, { ...FRAME, overflow: 'hidden' })
  createRoot(box).render(content)
  while (box.firstElementChild === null || box.firstElementChild.scrollHeight < ROWS) await nextFrame()
  await nextFrame()
  return box.firstElementChild as HTMLElement
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

const steps = (frame: HTMLElement) => async () => {
  const start = performance.now()
  let count = 0
  for (let top = 0; top < frame.scrollHeight; top += STEP) {
    frame.scrollTop = top
    frame.dispatchEvent(new Event('scroll')) // the browser's own would wait for the next frame
    await Promise.resolve() // React draws after the event
    layOut(frame)
    count++
  }
  return { ms: (performance.now() - start) / count }
}

const letters = (frame: HTMLElement) => {
  let next = 1
  let timeStamp = 0
  return async () => {
    next = (next % 9) + 1
    timeStamp += 1000 // after such a pause the next letter begins another word
    const start = performance.now()
    for (const key of `r${next}`) {
      const rowElement = frame.querySelector('[data-row][tabindex="0"]')!
      const event = new KeyboardEvent('keydown', { key, bubbles: true })
      rowElement.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
      await Promise.resolve()
      layOut(frame)
    }
    return { ms: performance.now() - start }
  }
}

function plainRows() {
  const frame = document.body.appendChild(document.createElement('main'))
  Object.assign(frame.style, FRAME)
  const rows = Array.from({ length: 50 }, () => frame.appendChild(document.createElement('p')))
  let first = 0
  return () => {
    first += rows.length
    rows.forEach((element, index) => (element.textContent = `R${first + index}`))
    return layOut(frame)
  }
}

const layOut = (frame: HTMLElement) => frame.scrollHeight
