import { parse, type KicadList } from '@orvenix/common/kicad/tree'

/** A list as it stands in a file. Finding it is much less work than reading it, and few questions need all of a board. */
export interface WrittenList {
  /** The word that it begins with. */
  name: string
  data: Buffer
  start: number
  /** Behind its closing bracket. */
  end: number
}

const [SPACE, QUOTE, OPEN, CLOSE, BACKSLASH] = [32, 34, 40, 41, 92] as const

/** What lists of footprints are called; older boards call them modules. */
export const FOOTPRINTS = new Set(['footprint', 'module'])

/** Calls `found` with the place of each list that stands directly in the one that begins at `start`, and gives its end. */
function goThroughLists(data: Buffer, start: number, found: (start: number, end: number) => void): number {
  let [depth, from] = [0, 0]
  for (let at = start; at < data.length; at++) {
    const code = data[at]!
    if (code > CLOSE) continue // most of a file are letters and digits
    if (code === QUOTE) {
      // Elsewhere it is a part of a word, as of a size in inches.
      const before = data[at - 1]!
      if (before <= SPACE || before === OPEN || before === CLOSE || before === QUOTE) at = endOfQuote(data, at)
    } else if (code === OPEN) {
      if (++depth === 2) from = at
    } else if (code === CLOSE) {
      if (depth === 2) found(from, at + 1)
      if (--depth === 0) return at + 1
    }
  }
  throw new Error('Incomplete KiCad file.')
}

function endOfQuote(data: Buffer, start: number): number {
  let at = start + 1
  while (at < data.length && data[at] !== QUOTE) at += data[at] === BACKSLASH ? 2 : 1
  return at
}

function nameAt(data: Buffer, start: number): string {
  let from = start + 1
  while (data[from]! <= SPACE) from++
  let end = from
  while (data[end]! > CLOSE) end++ // no name holds what comes before letters and digits
  return data.toString('latin1', from, end)
}

/** Everything that a board's file holds. */
export function listsOfBoard(data: Buffer): WrittenList[] {
  if (!/^\s*\(kicad_pcb\s/.test(data.toString('utf8', 0, 64))) throw new Error('This file is not a KiCad board.')
  const lists: WrittenList[] = []
  const end = goThroughLists(data, data.indexOf('('), (from, to) => {
    lists.push({ name: nameAt(data, from), data, start: from, end: to })
  })
  if (data.toString('utf8', end).trim() !== '') throw new Error('Unexpected content after KiCad document.')
  return lists
}

/** The same board without the copper with which KiCad has filled its areas: that is often half of the file. */
export function withoutFills(data: Buffer): Buffer {
  const pieces: Buffer[] = []
  let copied = 0
  for (const { name, start } of listsOfBoard(data)) {
    if (name !== 'zone') continue
    goThroughLists(data, start, (from, to) => {
      if (nameAt(data, from) !== 'filled_polygon') return
      pieces.push(data.subarray(copied, from))
      copied = to
    })
  }
  return Buffer.concat([...pieces, data.subarray(copied)])
}

export const textIn = ({ data, start, end }: WrittenList): string => data.toString('utf8', start, end)

export const readList = (list: WrittenList): KicadList => parse(textIn(list))

/** Whether a text stands somewhere in it. */
export const mentions = ({ data, start, end }: WrittenList, text: string): boolean =>
  data.subarray(start, end).includes(text)
