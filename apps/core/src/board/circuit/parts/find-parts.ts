import { USUAL_FOOTPRINTS } from '@orvenix/common/kicad/usual-footprints'
import { NAMED_FOOTPRINTS } from './named-footprints.ts'
import { KINDS } from './own-symbols.ts'

/** A symbol or footprint of some library. */
export interface LibraryEntry {
  kind: 'symbol' | 'footprint'
  /** "Library:Name" */
  id: string
  about: string
  /** That a symbol's designer had in mind. */
  footprint?: string
}

const OWN: LibraryEntry[] = [
  ...Object.entries(KINDS).map(([about, id]) => ({ kind: 'symbol' as const, id, about })),
  ...USUAL_FOOTPRINTS.map(({ name, title }) => ({ kind: 'footprint' as const, id: name, about: title })),
  ...NAMED_FOOTPRINTS.map((id) => ({ kind: 'footprint' as const, id, about: '' })),
]

/**
 * Everything that can be used, each once: usual parts come first, as the libraries have them, then the others in the order of
 * their libraries.
 */
export function withOwn(entries: LibraryEntry[]): LibraryEntry[] {
  const nameOf = ({ kind, id }: LibraryEntry) => `${kind} ${id}`
  const known = new Map([...OWN, ...entries.toReversed()].map((entry) => [nameOf(entry), entry]))
  return [...new Set([...OWN, ...entries].map(nameOf))].flatMap((name) => known.get(name) ?? [])
}

/** Every KiCad has these. */
const IN_KICAD = ['Device:R', 'Resistor_SMD:R_0603_1608Metric']

/** What an agent has to know where KiCad's libraries aren't at hand: whole kinds of parts can't be found. */
export const libraryNote = (entries: LibraryEntry[]): string | undefined =>
  IN_KICAD.every((known) => entries.some(({ id }) => id === known))
    ? undefined
    : `KiCad's libraries aren't on this computer, only ${USUAL_FOOTPRINTS.length + NAMED_FOOTPRINTS.length} usual footprints are. Ask the user to install KiCad, or write the footprint into parts.pretty and name that in fp-lib-table.`

/** How much more a word says in a name than in a description. A letter may stand there for much, a digit for anything. */
const [IN_NAME, LETTER_IN_NAME] = [1.6, 1.1]
/** A word that hardly anything has may still be one that others leave out. */
const MOST_WEIGHT = 5

/** Finds what is meant by some plain words or by a name with mistakes: rare words say the most. The best comes first. */
export function findParts(entries: LibraryEntry[], query: string): LibraryEntry[] {
  const words = wordsOf(query)
  const counts = words.map(() => 0)
  const found = entries.flatMap((entry) => {
    const { id, about, footprint = '' } = entry
    const hits = words.map(({ test, inName }, index): number => {
      const isNamed = test.test((inName === undefined && footprint) || id)
      const hit = isNamed ? (inName ?? 1) : test.test(`${about} ${footprint}`) ? 1 : 0
      if (hit > 0) counts[index]!++
      return hit
    })
    return hits.some((hit) => hit > 0) ? [{ entry, hits }] : []
  })
  const weights = counts.map((count) => Math.min(MOST_WEIGHT, Math.log((entries.length + 1) / (count + 1))))
  const ranked = found.map(({ entry, hits }) => ({
    entry,
    rank: hits.reduce((sum, hit, index) => sum + hit * (weights[index] ?? 0), 0),
  }))
  const best = ranked.reduce((most, { rank }) => Math.max(most, rank), 0)
  const least = Math.max(best * 0.6, weights.reduce((sum, weight) => sum + weight, 0) * 0.45)
  return ranked
    .filter(({ rank }) => rank >= least)
    .toSorted((a, b) => b.rank - a.rank || lengthOf(a.entry) - lengthOf(b.entry))
    .map(({ entry }) => entry)
}

/** Of two that fit alike, the one of which less is said is meant: "phototransistor" is no coupler with one. */
const lengthOf = ({ id, about }: LibraryEntry) => id.length + about.length / 4

interface Word {
  test: RegExp
  /** What it counts in a name. Pins are counted by packages. */
  inName?: number
}

/** "4.7uH" and "10k" are no part of a name: libraries have one inductor for all. */
const VALUE = /(?<![\w.])\d+(?:[.,]\d+)?\s?(?:[pnuµμm][fh]|[km]?(?:ohms?|Ω)|[km])(?![\w.])/g

/** What people say, and what most libraries call it. */
const CALLED: [said: RegExp, name: string][] = [
  [/screw terminal/g, 'terminal'],
  [/(?<=\busb\b.*)\b(?:socket|port|jack)/g, 'receptacle'],
]

/** Letters and numbers by themselves. */
function wordsOf(query: string): Word[] {
  const counts = new Set<string>()
  const called = CALLED.reduce((text, [said, name]) => text.replaceAll(said, name), query.toLowerCase())
  const named = called.replaceAll(VALUE, ' ')
  const rest = (named.trim() ? named : called).replaceAll(
    /(\d+)[ -]*(?:pins?|ways?|poles?|positions?)\b/g,
    (_, count: string) => {
      counts.add(count)
      return ' '
    },
  )
  const words = new Set(rest.match(/[a-z]+|\d+(?:\.\d+)?/g))
  return [
    ...[...words].map((word) => ({
      test: testFor(word),
      inName: word.length > 1 ? IN_NAME : /\d/.test(word) ? 1 : LETTER_IN_NAME,
    })),
    ...[...counts].map((count) => ({ test: testForCount(count) })),
  ]
}

/** "8 pins" are "SOIC-8", "1x08" or "8P" in names, but not "8 MHz". */
const testForCount = (count: string) =>
  new RegExp(`(?:[a-z\\d]-|x)0*${count}(?![a-vx-z\\d.])|(?<![\\d.])${count}[ -]?p(?:in|(?![a-z]))`, 'i')

/** Short words and numbers count only as a whole. "2xAA" are two of a kind. */
function testFor(word: string): RegExp {
  if (/^\d/.test(word)) return new RegExp(`(?<![\\d.])0*${word.replace(/^0+(?=\d)/, '').replace('.', '\\.')}(?![\\d])`)
  return word.length > 2 ? new RegExp(word, 'i') : new RegExp(`(?<![a-wyz]|[a-z]x)${word}(?![a-z])`, 'i')
}
