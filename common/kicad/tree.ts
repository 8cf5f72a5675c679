/**
 * KiCad's texts as plain nested lists. Atoms stay exactly as they stand in the file, quotes and escapes included, so a
 * tree that is written back holds everything it was read with, also what this program knows nothing about.
 */
export type KicadList = KicadNode[]
export type KicadNode = string | KicadList

/** What the readers of KiCad texts do differently. */
export interface ReadingRules {
  /** Lists that may be open at once. */
  levels: number
  /** Atoms and parentheses that a text may hold. */
  tokens: number
  /** Atoms as they stand in the text, or without their quotes. The second is strict about where a quote may stand. */
  quotes: 'kept' | 'removed'
  errors: { tooDeep: string; tooMany: string; noList: string; incomplete: string; contentAfter: string }
}

const OPEN = 40
const CLOSE = 41
const QUOTE = 34
const BACKSLASH = 92

/** White space as regular expressions see it. */
function isSpace(code: number) {
  return code === 32 || (code >= 9 && code <= 13) || (code >= 160 && /\s/.test(String.fromCharCode(code)))
}

const isLineEnd = (code: number) => code === 10 || code === 13 || code === 0x2028 || code === 0x2029

/** The index after a quoted string's closing quote, or -1 when the string never ends. */
function quotedEnd(text: string, from: number) {
  for (let at = from + 1; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code === QUOTE) return at + 1
    if (code === BACKSLASH && isLineEnd(text.charCodeAt(++at))) return -1
  }
  return -1
}

/** Nearly all lists are short, such as `(at 10 20)`, and those a browser makes much faster when they are written out. */
function listOf(elements: KicadNode[], start: number, end: number): KicadList {
  if (end - start === 2) return [elements[start]!, elements[start + 1]!]
  if (end - start === 3) return [elements[start]!, elements[start + 1]!, elements[start + 2]!]
  return elements.slice(start, end)
}

/**
 * Reads the one list that a KiCad text holds. All elements gather on one stack, and each list is cut off it at its closing
 * parenthesis: lists that grow by `push` keep room for more, which nearly doubles the memory of a large board.
 */
export function readLists(text: string, rules: ReadingRules): KicadList {
  const { levels, tokens, errors } = rules
  const keepsQuotes = rules.quotes === 'kept'
  const elements: KicadNode[] = []
  const starts: number[] = []
  let count = 0
  let depth = 0
  let used = 0
  for (let at = 0; at < text.length;) {
    const code = text.charCodeAt(at)
    if (isSpace(code)) {
      at++
      continue
    }
    if (code === OPEN) {
      if (depth === levels) throw new Error(errors.tooDeep)
      if (depth === 0 && used > 0) throw new Error(errors.contentAfter)
      starts[depth++] = used
      at++
    } else if (depth === 0) {
      throw new Error(used > 0 ? errors.contentAfter : errors.noList)
    } else if (code === CLOSE) {
      const start = starts[--depth]!
      elements[start] = listOf(elements, start, used)
      used = start + 1
      at++
    } else {
      let end = code === QUOTE ? quotedEnd(text, at) : -1
      if (end < 0) {
        if (code === QUOTE && !keepsQuotes) throw new Error(errors.incomplete)
        for (end = at + 1; end < text.length; end++) {
          const next = text.charCodeAt(end)
          if (next > CLOSE && next < 160) continue
          if (next === OPEN || next === CLOSE || isSpace(next) || (next === QUOTE && !keepsQuotes)) break
        }
      }
      // A quarter of a board's atoms are the "xy" of its corners: one text for all of them leaves less to collect.
      if (code === QUOTE && !keepsQuotes) elements[used++] = unquoted(text.slice(at + 1, end - 1))
      else elements[used++] = end - at === 2 && text.startsWith('xy', at) ? 'xy' : text.slice(at, end)
      at = end
    }
    if (++count > tokens) throw new Error(errors.tooMany)
  }
  if (depth > 0) throw new Error(errors.incomplete)
  if (used === 0) throw new Error(errors.noList)
  return elements[0] as KicadList
}

/** Only a quote and a backslash are escaped for this reader; any other backslash stays with its character. */
function unquoted(content: string) {
  return content.includes('\\') ? content.replace(/\\(["\\])/g, '$1') : content
}

const AS_WRITTEN: ReadingRules = {
  levels: 151,
  tokens: 2 ** 30 - 1, // more than the longest possible text holds
  quotes: 'kept',
  errors: {
    tooDeep: 'File nesting is too deep.',
    tooMany: '',
    noList: 'Expected a KiCad S-expression.',
    incomplete: 'Incomplete KiCad file.',
    contentAfter: 'Unexpected content after KiCad document.',
  },
}

/** The root list of a KiCad text, atoms as written. */
export function parse(text: string): KicadList {
  return readLists(text, AS_WRITTEN)
}

/** The text of a tree: every list on a line of its own, two spaces for each level, atoms as they are. */
export function serialize(list: KicadList): string {
  const pieces: string[] = []
  write(list, '\n  ', pieces)
  return pieces.join('')
}

function write(list: KicadList, lineStart: string, pieces: string[]) {
  pieces.push('(')
  for (let index = 0; index < list.length; index++) {
    const element = list[index] as KicadNode
    if (typeof element !== 'string') {
      pieces.push(lineStart)
      write(element, lineStart + '  ', pieces)
    } else if (index > 0) pieces.push(' ', element)
    else pieces.push(element)
  }
  pieces.push(')')
}

/**
 * The text with only those characters changed in which two trees differ, so that moving a part changes one line of a board
 * that KiCad has formatted in its own way. `before` is the tree read from this very text; `after` may share its lists.
 */
export function patch(text: string, before: KicadList, after: KicadList): string {
  const pieces: string[] = []
  let copied = 0
  let at = 0
  const skipSpace = () => {
    while (isSpace(text.charCodeAt(at))) at++
  }
  // A tree holds every atom as written, so their lengths alone lead through the text.
  const skip = (node: KicadNode) => {
    skipSpace()
    if (typeof node === 'string') {
      at += node.length
      return
    }
    at++
    for (const element of node) skip(element)
    skipSpace()
    at++
  }
  // Behind the last change in a board nobody has to find his way.
  const last = before.length === after.length ? before.findLastIndex((element, index) => element !== after[index]) : NaN
  const walk = (old: KicadList, now: KicadList) => {
    skipSpace()
    at++
    let known: Set<KicadNode> | undefined
    let kept: Set<KicadNode> | undefined
    let index = 0
    for (const element of old) {
      if (old === before && index > last) return
      let next = now[index]
      const from = at
      // What is new before something that stays.
      while (next !== undefined && next !== element && typeof next !== 'string' && typeof element !== 'string') {
        known ??= new Set(old)
        kept ??= new Set(now)
        if (known.has(next) || !kept.has(element)) break
        pieces.push(text.slice(copied, at), `\n${serialize(next)}`)
        copied = at
        next = now[++index]
      }
      if (next !== undefined && next !== element && typeof next !== 'string') {
        known ??= new Set(old)
        if (known.has(next)) {
          // What stood before it has gone, with the space before that.
          skip(element)
          pieces.push(text.slice(copied, from))
          copied = at
          continue
        }
        if (typeof element !== 'string') {
          walk(element, next)
          index++
          continue
        }
      }
      index++
      skipSpace()
      const start = at
      skip(element)
      if (next === element) continue
      pieces.push(text.slice(copied, start), next === undefined ? '' : written(next))
      copied = at
    }
    skipSpace()
    if (now.length > index) {
      // On lines of their own: KiCad refuses lines of more than a million characters, and a filled zone has more.
      const added = now.slice(index).map((element, place) => (place > 0 ? '\n' : ' ') + written(element))
      pieces.push(text.slice(copied, at), ...added)
      copied = at
    }
    at++
  }
  walk(before, after)
  return pieces.join('') + text.slice(copied)
}

function written(node: KicadNode) {
  return typeof node === 'string' ? node : serialize(node)
}

/** A copy that may be changed, many times faster than by the platform's own way of copying. */
export function clone(list: KicadList): KicadList {
  return list.map((element) => (typeof element === 'string' ? element : clone(element)))
}

/** The first list inside `list` that begins with `head`. */
export function child(list: KicadList, head: string): KicadList | undefined {
  for (const element of list) if (typeof element !== 'string' && element[0] === head) return element
  return undefined
}

export function children(list: KicadList, head: string): KicadList[] {
  return list.filter((element): element is KicadList => typeof element !== 'string' && element[0] === head)
}

const ESCAPES = /\\(?:["\\bfnrt]|u[\da-fA-F]{4})|[\\\p{Cc}]/gu

/** An atom's text, without its quotes. */
export function val(atom: KicadNode | undefined): string {
  if (typeof atom !== 'string') return atom === undefined ? '' : String(atom)
  if (!atom.startsWith('"')) return atom
  if (/^"[^"\\]*"$/.test(atom)) return atom.slice(1, -1)
  // KiCad escapes as JSON does, but writes tabs and the like as they are. A backslash that escapes nothing is one: "C:\lib".
  const escaped = atom.replace(ESCAPES, (sign) => (sign.length > 1 ? sign : q(sign).slice(1, -1)))
  return JSON.parse(escaped) as string
}

/** A number of the child list with that head. What is there but no number gives NaN, so that callers can refuse it. */
export function num(list: KicadList, head: string, index = 1, fallback = 0): number {
  const atom = child(list, head)?.[index]
  return atom === undefined ? fallback : Number(atom)
}

/** Gives the child list with that head new values, in its place; without one it is added at the end. */
export function set(list: KicadList, head: string, values: KicadNode[]): void {
  const present = child(list, head)
  if (present) present.splice(1, present.length, ...values)
  else list.push([head, ...values])
}

/** A text as a quoted atom. */
export function q(value: unknown): string {
  return JSON.stringify(String(value))
}

/** To a tenth of a micrometre, as boards are written, or as many decimals as asked. */
export function round(value: number, decimals = 4): number {
  const scale = 10 ** decimals
  return Math.round(value * scale) / scale
}
