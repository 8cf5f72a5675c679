/*
 * Scores described elements against a query and returns the best matches in order. An element's
 * strongest field gives the base score, and small corrections for short text, interactive role and
 * disabled state separate similar matches. Elements without a matching field are dropped before
 * sorting.
 */
import type { ElementInfo } from './element-info.ts'

export interface ElementMatch extends ElementInfo {
  /** In page pixels, from the corner of what is visible of the page. */
  bounds: { x: number; y: number; width: number; height: number }
  score: number
}

interface FieldWeights {
  exact: number
  prefix: number
  word: number
  contains: number
}

/**
 * Role counts only when matched exactly, so "but" doesn't bring up every button.
 */
const WEIGHTS: Record<'testid' | 'name' | 'text' | 'role', FieldWeights> = {
  testid: { exact: 100, prefix: 80, word: 75, contains: 70 },
  name: { exact: 95, prefix: 72, word: 68, contains: 55 },
  text: { exact: 90, prefix: 65, word: 60, contains: 40 },
  role: { exact: 30, prefix: 0, word: 0, contains: 0 },
}

const NOT_INTERACTIVE = ['generic', 'heading', 'label']

/** The elements that fit, the best first; among equals those further up and left. */
export function rankMatches<Found extends Omit<ElementMatch, 'score'>>(
  elements: Found[],
  query: string,
  limit: number,
): (Found & { score: number })[] {
  return elements
    .map((element) => ({ ...element, score: scoreMatch(query, element) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.bounds.y - b.bounds.y || a.bounds.x - b.bounds.x)
    .slice(0, Math.max(1, limit))
}

export function scoreMatch(query: string, element: ElementInfo): number {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return 0
  const fields = ['testid', 'name', 'text', 'role'] as const
  // The best field counts alone; matches in several fields don't add up.
  const best = Math.max(...fields.map((field) => fieldScore(element[field] ?? '', wanted, WEIGHTS[field])))
  // Without this return, the corrections below would give up to 13 points to an element that
  // doesn't match.
  if (best === 0) return 0
  // A button called "Send" is rather meant than the whole form around it.
  const length = Math.max(element.name.length, element.text.length)
  // One point is lost per full 20 characters: 45 leave 8, and 200 leave 0.
  const specificity = Math.max(0, 10 - Math.floor(length / 20))
  const interactive = NOT_INTERACTIVE.includes(element.role) ? 0 : 3
  return best + specificity + interactive - (element.disabled ? 5 : 0)
}

function fieldScore(value: string, wanted: string, weights: FieldWeights): number {
  const text = value.toLowerCase()
  if (text === wanted) return weights.exact
  if (text.startsWith(wanted)) return weights.prefix
  if (!text.includes(wanted)) return 0
  return hasWord(text, wanted) ? weights.word : weights.contains
}

function hasWord(text: string, word: string): boolean {
  // Escaped so that a query like "a.b" matches its dot literally.
  const literally = word.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  // Neighbouring letters and digits rule a word out, but an underscore doesn't: "send" is a word
  // in "btn_send", not in "resend".
  return new RegExp(`(?<![a-z0-9])${literally}(?![a-z0-9])`).test(text)
}
