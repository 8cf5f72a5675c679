import { useMemo } from 'react'

/** In characters: some screens full. */
const BLOCK = 10_000
/** A line that is longer goes on in the next block: browsers take seconds to break a line of a megabyte. */
const LONGEST_LINE = 2 * BLOCK
/** About how many characters fit beside each other. */
const COLUMNS = 120

/** A text of which only the part in view is laid out: all of a large file at once would hold up the page for seconds. */
export function LongText({ text }: { text: string }) {
  const blocks = useMemo(() => blocksOf(text), [text])
  return blocks.map((block, index) => (
    <div
      key={index}
      className="[content-visibility:auto]"
      style={{ containIntrinsicBlockSize: `auto ${rowsOf(block)}lh` }}
    >
      {block}
    </div>
  ))
}

const rowsOf = (block: string) => Math.max(block.split('\n').length - 1, Math.ceil(block.length / COLUMNS / 2))

/** They end with their lines where these aren't endless, so that whoever copies them gets the same text. */
function blocksOf(text: string): string[] {
  const blocks: string[] = []
  for (let start = 0; start < text.length;) {
    const lineEnd = text.indexOf('\n', start + BLOCK) + 1 || text.length
    const end = lineEnd - start > BLOCK + LONGEST_LINE ? placeToBreak(text, start + BLOCK) : lineEnd
    blocks.push(text.slice(start, end))
    start = end
  }
  return blocks
}

/** Between two words if there are any, and never within a character. */
function placeToBreak(text: string, from: number): number {
  const gap = text.slice(from, from + 200).search(/(?<=[\s,;])/)
  if (gap > 0) return from + gap
  return /[\uDC00-\uDFFF]/.test(text.charAt(from)) ? from + 1 : from
}
