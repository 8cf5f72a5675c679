const LIST_ITEM = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?:\s|$)/
/** It may stand inside a list, or right behind its mark. */
const FENCE = /^(\s*(?:(?:[-*+]|\d{1,9}[.)])\s+)*)(`{3,}(?!.*`)|~{3,})/
const DEFINITION = /^ {0,3}\[[^\]]+\]:/
const FOOTNOTE = /^ {0,3}\[\^[^\]]+\]:/

/**
 * Cuts Markdown at the blank lines where one construct has surely ended, so that of a growing answer only the last block
 * has to be read and drawn again. Each block means the same on its own, but for `definitions`: the addresses of links,
 * which any block may refer to.
 */
export function splitMarkdown(text: string): { blocks: string[]; definitions: string } {
  const blocks: string[] = []
  let definitions = ''
  let blockStart = 0
  let hasList = false
  let fence: { mark: string; column: number } | null = null
  let previous: 'blank' | 'definition' | 'text' = 'blank'

  for (let start = 0, end; start < text.length; start = end) {
    end = text.indexOf('\n', start) + 1 || text.length
    const line = text.slice(start, end)
    if (fence) {
      if (closesFence(line, fence)) fence = null
      continue
    }
    if (line.trim() === '') {
      previous = 'blank'
      continue
    }
    // Footnotes are numbered and listed for the whole text.
    if (FOOTNOTE.test(line)) return { blocks: [text], definitions: '' }

    const isItem = LIST_ITEM.test(line)
    const continues = /^\s/.test(line) || (hasList && isItem)
    if (previous === 'blank' && start > blockStart && !continues) {
      blocks.push(text.slice(blockStart, start))
      blockStart = start
      hasList = false
    }
    hasList ||= isItem
    const defines: boolean = previous !== 'text' && DEFINITION.test(line)
    if (defines) definitions += line
    previous = defines ? 'definition' : 'text'
    const [, before = '', mark] = FENCE.exec(line) ?? []
    if (mark) fence = { mark, column: before.length }
  }
  if (blockStart < text.length) blocks.push(text.slice(blockStart))
  return { blocks, definitions }
}

function closesFence(line: string, { mark, column }: { mark: string; column: number }): boolean {
  const rest = line.trim()
  const indent = line.search(/\S/)
  return rest.startsWith(mark) && rest === mark.charAt(0).repeat(rest.length) && indent <= column + 3
}
