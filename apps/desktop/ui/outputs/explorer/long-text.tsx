import { useMemo } from 'react'

/** In characters: some screens full. */
const BLOCK = 10_000

/** A text of which only the part in view is laid out: all of a large file at once would hold up the page for seconds. */
export function LongText({ text }: { text: string }) {
  const blocks = useMemo(() => blocksOf(text), [text])
  return blocks.map((block, index) => (
    <div
      key={index}
      className="[content-visibility:auto]"
      style={{ containIntrinsicBlockSize: `auto ${block.split('\n').length - 1}lh` }}
    >
      {block}
    </div>
  ))
}

/** They end with their lines, so that whoever copies them gets the same text. */
function blocksOf(text: string): string[] {
  const blocks: string[] = []
  for (let start = 0; start < text.length;) {
    const end = text.indexOf('\n', start + BLOCK) + 1 || text.length
    blocks.push(text.slice(start, end))
    start = end
  }
  return blocks
}
