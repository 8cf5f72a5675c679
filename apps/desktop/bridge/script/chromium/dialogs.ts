/*
 * Asks the user something on the page's side and gives the result as a promise. Both functions
 * open a surface, put their elements in it, and on the first outcome close it and resolve. Leaving
 * is an ordinary result and not a rejection: a question gives its cancel button's number, and a
 * file choice gives an empty list.
 */
import type { PageAnswer, PageFunctions } from '../../contract/start-script.ts'
import { element, openSurface } from './surface.ts'

const STYLE = `
  dialog { position: fixed; inset: 0; margin: auto; width: 440px; max-width: calc(100vw - 32px); padding: 20px }
  dialog::backdrop { background: rgb(0 0 0 / .6) }
  h2, p { margin: 0 0 12px; font-size: 13px; white-space: pre-line; overflow-wrap: anywhere }
  h2 { font-size: 15px; font-weight: 600 }
  .detail { color: var(--zq-muted, GrayText) }
  input { width: 100%; height: 32px; padding: 0 10px; border: 1px solid var(--zq-edge, GrayText); border-radius: 8px; background: var(--zq-bg, Field) }
  footer { display: flex; justify-content: end; gap: 8px; margin-top: 20px }
  button { height: 32px; padding: 0 12px; border: 1px solid var(--zq-edge, GrayText); border-radius: 8px; background: none }
  button:hover { background: var(--zq-panel-2, #8883) }
`

/** A question box over the page. Escape gives the answer for leaving it. */
export const ask: PageFunctions['ask'] = (question) =>
  new Promise<PageAnswer>((resolve) => {
    const { root, close } = openSurface(STYLE)
    // Made for every question but shown only when a text is asked for, so that the answer can read
    // its `text` from it in either case.
    const input = element('input', { value: question.text ?? '', spellcheck: false })
    const end = (button: number) => {
      close()
      resolve({ button, text: input.value })
    }
    const buttons = question.buttons.map((label, index) => element('button', { onclick: () => end(index) }, label))
    // Title, message and detail are left out when empty, while the input depends on undefined
    // alone: an empty starting text still shows the field.
    const dialog = element(
      'dialog',
      { oncancel: () => end(question.cancelId) },
      ...(question.title ? [element('h2', {}, question.title)] : []),
      ...(question.message ? [element('p', {}, question.message)] : []),
      ...(question.detail ? [element('p', { className: 'detail' }, question.detail)] : []),
      ...(question.text === undefined ? [] : [input]),
      element('footer', {}, ...buttons),
    )
    dialog.addEventListener('keydown', (event) => {
      event.stopPropagation() // the page's own shortcuts must not answer meanwhile
      // Enter in the field chooses the default button. On a focused button the browser itself
      // turns Enter into a click, so handling it here too would answer twice.
      if (event.key === 'Enter' && event.target === input) end(question.defaultId)
    })
    root.append(dialog)
    dialog.showModal()
    // Without a text field the default button gets the focus, so Enter chooses it. A number with
    // no button focuses none.
    if (question.text === undefined) buttons[question.defaultId]?.focus()
    else input.select()
  })

export const pickFiles: PageFunctions['pickFiles'] = (multiple, extensions) =>
  new Promise((resolve) => {
    const { root, close } = openSurface('input { display: none }') // outside the document it could be collected
    // `['png', 'step']` becomes `.png,.step`, the form that the input's `accept` expects.
    const accept = extensions.map((extension) => `.${extension}`).join()
    const input = element('input', { type: 'file', multiple, accept })
    const end = () => {
      close()
      resolve([...(input.files ?? [])])
    }
    // Both outcomes end the same way: after a cancel the new input holds no files, so the list is
    // empty. The handlers are set before the click that opens the chooser.
    input.onchange = end
    input.oncancel = end
    root.append(input)
    input.click()
  })
