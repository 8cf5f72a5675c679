import { createElement, memo } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { Streamdown } from 'streamdown'

const Plain = memo(({ text }) => createElement('div', { style: { whiteSpace: 'pre-wrap' } }, text))

/**
 * The last text is Markdown and grows by a piece with each call.
 * @param {string[]} texts @param {string} piece @param {number} growth @param {() => HTMLElement} box
 */
export function conversation(texts, piece, growth, box) {
  const list = box()
  list.style.display = 'block'
  list.style.overflow = 'auto'
  const root = createRoot(list)
  const written = texts.at(-1) ?? ''
  let answer = written
  const draw = () =>
    flushSync(() =>
      root.render([
        ...texts.slice(0, -1).map((text, index) => createElement(Plain, { key: index, text })),
        createElement(Streamdown, { key: 'answer' }, answer),
      ]),
    )
  draw()
  return {
    streamdown: async () => {
      answer = answer.length > written.length + growth ? written : answer + piece
      draw()
      // It shows the piece only in tasks that follow.
      for (let task = 0; task < 3; task++) await nextTask()
      return list.scrollHeight
    },
  }
}

const nextTask = () =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = resolve
    port2.postMessage(null)
  })
