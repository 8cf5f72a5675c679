import { createElement } from 'react'
import { Streamdown } from 'streamdown'

/** @param {(answer: import('react').ComponentType<{ text: string }>) => () => unknown} drawnWith */
export const answers = (drawnWith) => ({
  streamdown: drawnWith(({ text }) => createElement(Streamdown, null, text)),
})
