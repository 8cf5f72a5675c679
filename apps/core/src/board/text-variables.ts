import { child, children, type KicadList } from '@orvenix/common/kicad/tree'
import { netName } from '@orvenix/model/net-names'
import { plainText, textOf } from './read.ts'

/** What a name between `${` and `}` stands for; nothing when nobody knows it. */
export type Variables = (name: string) => string | undefined

/** Values that name each other in a circle end here. */
const DEEPEST = 8

/** Characters with a meaning of their own in names of nets, as files write them in any text. */
const ESCAPES = new Map(
  Object.entries({
    slash: '/',
    backslash: '\\',
    colon: ':',
    comma: ',',
    dblquote: '"',
    quote: "'",
    lt: '<',
    gt: '>',
    bar: '|',
    space: ' ',
    percent: '%',
    dollar: '$',
    tab: '\t',
    return: '\n',
    brace: '{',
  }),
)

/** What one text may show. Values that hold each other several times would fill all memory. */
const MOST_LETTERS = 10_000
const MOST_VALUES = 1000

/**
 * A text as it shows: with the characters that files write as words, and the values of its variables, which may hold others.
 * Unknown ones stay as they are.
 */
export function expanded(text: string, variables: Variables): string {
  let [letters, values] = [0, 0]
  const expand = (part: string, depth: number): string => {
    if (depth === DEEPEST || !part.includes('{')) return part
    return part
      .replaceAll(/(?<![$~^_])\{([a-z]+)\}/g, (whole, name: string) => ESCAPES.get(name) ?? whole)
      .replaceAll(/\$\{([^{}]+)\}/g, (whole, name: string) => {
        if (letters > MOST_LETTERS || ++values > MOST_VALUES) return whole
        const value = variables(name)
        if (value === undefined) return whole
        letters += value.length
        return expand(value, depth + 1)
      })
  }
  const shown = expand(text.slice(0, MOST_LETTERS + 1), 0)
  return shown.length > MOST_LETTERS ? `${shown.slice(0, MOST_LETTERS)}…` : shown
}

/** In letters, for all texts of a design. */
const MOST_OF_ALL = 200_000

/** The same values, but no more of them once they have filled the design: thousands of texts may name the longest one. */
export function rationed(variables: Variables): Variables {
  let left = MOST_OF_ALL
  return (name) => {
    const value = left > 0 ? variables(name) : undefined
    left -= value?.length ?? 0
    return value
  }
}

/** Values that are found out only when a text names them. */
export const valuesOf =
  (values: Readonly<Record<string, () => string | undefined>>): Variables =>
  (name) =>
    Object.hasOwn(values, name) ? values[name]?.() : undefined

/** The first of several answers. */
export const firstOf =
  (...all: Variables[]): Variables =>
  (name) => {
    for (const variables of all) {
      const value = variables(name)
      if (value !== undefined) return value
    }
    return undefined
  }

/** What the title block of a board or sheet says. Its texts may name variables of the project, even those called alike. */
export function titleVariables(root: KicadList, project: Variables): Variables {
  const block = child(root, 'title_block') ?? []
  const values = new Map([
    ['TITLE', textOf(block, 'title')],
    ['ISSUE_DATE', textOf(block, 'date')],
    ['REVISION', textOf(block, 'rev')],
    ['COMPANY', textOf(block, 'company')],
  ])
  for (let number = 1; number <= 9; number++) values.set(`COMMENT${number}`, '')
  for (const comment of children(block, 'comment')) values.set(`COMMENT${plainText(comment[1])}`, plainText(comment[2]))
  return (name) => {
    const value = values.get(name)
    return value === undefined ? undefined : expanded(value, project)
  }
}

/** `${ID:VALUE}` quotes a field of a part. Its id may have those of the sheets on the way before it. */
export const quotedFields =
  (fieldOf: (part: string, field: string) => string | undefined): Variables =>
  (name) => {
    const colon = name.lastIndexOf(':')
    if (colon < 0) return undefined
    return fieldOf(name.slice(0, colon).split('/').at(-1) ?? '', name.slice(colon + 1))
  }

/** `${NET_NAME(3)}` is the net at pin 3 of a part, and `${PIN_NAME(3)}` what the part calls it. */
export const quotedPins =
  (netAt: (pin: string) => string, nameOf: (pin: string) => string | undefined): Variables =>
  (name) => {
    const [, asked, pin = ''] = /^(NET_NAME|SHORT_NET_NAME|PIN_NAME)\((.+)\)$/.exec(name) ?? []
    if (asked === undefined) return undefined
    if (asked === 'PIN_NAME') return nameOf(pin)
    return asked === 'NET_NAME' ? netAt(pin) : netName(netAt(pin))
  }

/** As KiCad writes it. */
export function today(): string {
  const now = new Date()
  const two = (number: number) => String(number).padStart(2, '0')
  return `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`
}
