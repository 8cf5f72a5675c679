/** Courtesies around a request, and words without which it says the same. */
const OPENING =
  /^(?:hi|hello|hey|ok|okay|yes|please|now|then|and|so|just|can you|could you|would you|will you|can i|i want(?: you)? to|i(?: would|'d) like(?: you)? to|i need(?: you)? to|let's|let us)\b[\s,]+/
const ENDING = /(?<![\s,])[\s,]+(?:please|for me|now|then|again|thanks|thank you)$/
const FILLING = /\b(?:the|my|our|this|that|an?|all|of)\s+/g

/** What people call the same thing; on the left the word that the phrases have. */
const SYNONYMS: Record<string, RegExp> = {
  board: /\b(?:pcb|circuit board|board layout|layout|design)\b/g,
  parts: /\b(?:components|footprints)\b/g,
  schematic: /\b(?:schematics|circuit diagram|circuit|diagram)\b/g,
  '3d view': /\b3d(?: ?(?:view|model))?\b/g,
  show: /\b(?:display|render|plot|see|view)(?: me)?(?= )|\bshow me\b/g,
  turn: /\brotate\b/g,
  move: /\b(?:place|put)\b/g,
  checks: /\b(?:drc|erc|design rule checks?|electrical rule checks?)\b/g,
  bom: /\b(?:bill of materials|bill materials|parts list)\b/g,
  'what is': /\bwhat's\b/g,
}

/** A request without its courtesies and in the words that the phrases know, so that each of them needs only one wording. */
export function plainWords(text: string): string {
  let words = text
    .toLowerCase()
    .replaceAll('’', "'")
    .replace(/\s+/g, ' ')
    .replace(/(?<![\s.!?])[\s.!?]+$/, '')
    .trim()
  for (let before = ''; before !== words;) {
    before = words
    words = words.replace(OPENING, '').replace(ENDING, '')
  }
  words = words.replace(FILLING, '')
  for (const [word, others] of Object.entries(SYNONYMS)) words = words.replace(others, word)
  return words
}

const YES = /\b(?:y|yes|yeah|yep|ok|okay|sure|apply|save|use it|take it|do it|go ahead|go on|fine|good)\b/
const NO = /\b(?:n|no|nope|not|don't|never|keep|leave|cancel|discard|stop|wait)\b/

/** Whether somebody agrees, in words of his own; undefined when that can't be told. */
export function agrees(answer: string): boolean | undefined {
  const words = answer.toLowerCase().replaceAll('’', "'")
  const [yes, no] = [YES.test(words), NO.test(words)]
  return yes === no ? undefined : yes
}

/** A list of so many lines at most, which says how many more there are. */
export function bulleted(lines: string[], most: number, total = lines.length): string {
  const shown = lines.slice(0, most)
  if (total > most) shown.push(`and ${total - most} more`)
  return shown.map((line) => `- ${line}`).join('\n')
}

/** Those of the examples that share the most words with a request; none when it has nothing to do with them. */
export function closest(request: string, examples: string[]): string[] {
  const wanted = tellingWords(request)
  const shared = examples.map((example) => [...tellingWords(example)].filter((word) => wanted.has(word)).length)
  const most = Math.max(...shared)
  return most > 0 ? examples.filter((_example, index) => shared[index] === most) : []
}

/** All parts count as the same word; M3 is a screw. */
const REFERENCE = /\b(?!m\d)[a-z]{1,3}\d+\b/g
const SMALL_WORDS = /^(?:|make|is|are|it|to|on|in|by|for|how|what|where|do|mm|\d+)$/

function tellingWords(text: string): Set<string> {
  const words = plainWords(text)
    .replace(REFERENCE, 'part')
    .split(/[^a-z0-9]+/)
  return new Set(words.filter((word) => !SMALL_WORDS.test(word)))
}
