import { child, children, readLists, type KicadList } from './tree.ts'

export { child, children }

const LONGEST = 20_000_000
const MALFORMED = 'Malformed native design.'

/**
 * Reads a board or a sheet for looking things up in it: atoms come without their quotes, and a design that is too large to
 * be searched while somebody waits is refused. What is to be written back is read by `parse` of `tree.ts` instead.
 */
export function parseSelectionTree(text: string, kind: 'kicad_pcb' | 'kicad_sch'): KicadList {
  if (text.length > LONGEST) throw new Error('Design is too large for component selection.')
  const root = readLists(text, {
    levels: 128,
    tokens: 2_000_000,
    quotes: 'removed',
    errors: {
      tooDeep: 'Native design nesting exceeds the selection limit.',
      tooMany: 'Design exceeds the selection limit.',
      noList: MALFORMED,
      incomplete: MALFORMED,
      contentAfter: MALFORMED,
    },
  })
  if (root[0] !== kind) throw new Error(MALFORMED)
  return root
}

/** The text after the head of the child list with that head; empty when there is none. */
export function value(list: KicadList, head: string): string {
  return textAt(child(list, head), 1)
}

/** The value of a named property, such as "Reference". */
export function property(list: KicadList, name: string): string {
  return textAt(
    children(list, 'property').find((entry) => entry[1] === name),
    2,
  )
}

/** The place that a list such as `at` or `start` names. */
export function point(list: KicadList | undefined): { x: number; y: number } | undefined {
  const [x, y] = [Number(list?.[1]), Number(list?.[2])]
  return Number.isFinite(x) && Number.isFinite(y) ? { x, y } : undefined
}

function textAt(list: KicadList | undefined, index: number) {
  const atom = list?.[index]
  return typeof atom === 'string' ? atom : ''
}
