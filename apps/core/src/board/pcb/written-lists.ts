import { parse, type KicadList } from '@orvenix/common/kicad/tree'

/** A list as it stands in a file. Finding it is much less work than reading it, and few questions need all of a board. */
export interface WrittenList {
  data: Buffer
  start: number
  /** Behind its closing bracket. */
  end: number
}

const [SPACE, QUOTE, OPEN, CLOSE, BACKSLASH] = [32, 34, 40, 41, 92] as const
/** Of a list, with the bracket before it. */
const LONGEST_NAME = 24

/** Calls `found` with the place of each list that stands directly in the one that begins at `start`, and gives its end. */
export function goThroughLists(data: Buffer, start: number, found: (start: number, end: number) => void): number {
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

export function listsIn({ data, start }: Pick<WrittenList, 'data' | 'start'>): WrittenList[] {
  const lists: WrittenList[] = []
  goThroughLists(data, start, (from, end) => void lists.push({ data, start: from, end }))
  return lists
}

/** Everything that a board's file holds. */
export function listsOfBoard(data: Buffer): WrittenList[] {
  if (!/^\s*\(kicad_pcb\s/.test(data.toString('utf8', 0, 64))) throw new Error('This file is not a KiCad board.')
  const lists: WrittenList[] = []
  const end = goThroughLists(data, data.indexOf('('), (from, to) => void lists.push({ data, start: from, end: to }))
  if (data.toString('utf8', end).trim() !== '') throw new Error('Unexpected content after KiCad document.')
  return lists
}

export const textIn = ({ data, start, end }: WrittenList): string => data.toString('utf8', start, end)

export const readList = (list: WrittenList): KicadList => parse(textIn(list))

/** Reads several at once. */
export const readAll = (lists: WrittenList[]): KicadList[] =>
  parse(`(lists ${lists.map(textIn).join('\n')})`).slice(1) as KicadList[]

/** The word that it begins with. */
export function nameOf({ data, start }: WrittenList): string {
  return /^\(\s*([^\s()]*)/.exec(data.toString('latin1', start, start + LONGEST_NAME))?.[1] ?? ''
}

/** Whether a text stands somewhere in it. */
export const mentions = ({ data, start, end }: WrittenList, text: string): boolean =>
  data.subarray(start, end).includes(text)
