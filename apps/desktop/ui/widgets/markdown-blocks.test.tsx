/*
 * Checks that cutting Markdown into blocks changes nothing for the reader: joined, the blocks give
 * back the exact text, and drawn one by one they give the same HTML as the whole.
 */
import Markdown from 'react-markdown'
import gfm from 'remark-gfm'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { splitMarkdown } from './markdown-blocks.ts'

/**
 * White space between tags can differ with the cuts and doesn't matter here, so it is removed
 * before comparing.
 */
const html = (text: string) =>
  renderToStaticMarkup(<Markdown remarkPlugins={[gfm]}>{text}</Markdown>).replaceAll(/>\s+</g, '><')

test.each<[blocks: number, name: string, text: string]>([
  [
    4,
    'paragraphs, a heading and a table',
    '# Power\n\nKeep it *short*.\nVery.\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\nDone',
  ],
  [
    3,
    'a loose list with code and a paragraph in it',
    'Steps:\n\n1. One\n\n   ```sh\n   a\n\n   b\n   ```\n\n   More.\n\n2. Two\n\nAfter',
  ],
  [2, 'code with blank lines and marks of Markdown', '```md\n# A\n\n- b\n\n    ```\n\nc ``` d\n```\n\nAfter'],
  [1, 'code that is still being written', '````\n```\n\ntext\n\n```\n\nmore'],
  [2, 'a fence behind the mark of a list', '- ```js\n  a\n\n  b\n  ```\n- c\n\nAfter'],
  [2, 'three backticks in a line of text', '```a``` is code\n\nAfter'],
  [2, 'indented code and a quote', '    a\n\n    b\n\n> c\n> d'],
  [
    3,
    'links whose addresses follow later',
    'See [1] and [the sheet][ds].\n\nText\n\n[1]: https://example.com/1\n[ds]: https://example.com/ds "Sheet"',
  ],
  [1, 'footnotes', 'One[^1], two[^2].\n\nText\n\n[^1]: First\n[^2]: Second'],
])('%i blocks: %s', (count, _name, text) => {
  const { blocks, definitions } = splitMarkdown(text)
  expect(blocks.join('')).toBe(text)
  // Without the count, a splitter that never cuts would pass as well.
  expect(blocks).toHaveLength(count)
  // The definitions go before each block, since a block may refer to an address that stands in
  // another; they draw nothing themselves.
  expect(blocks.map((block) => html(`${definitions}\n\n${block}`)).join('')).toBe(html(text))
})
