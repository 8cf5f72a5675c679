/*
 * Turns a caller's request to click, type or press a key into input events for a window, and
 * answers with what was sent. The body can hold anything, so its values go through the readers of
 * the protocol, and unusable ones are mostly refused with a `BridgeError`. A selector is resolved
 * first, by a script in the page that finds the place to click or sets the focus. Then the page is
 * focused and the events go out one by one, in order.
 */
import { setImmediate as letOthersRun } from 'node:timers/promises'
import type { BridgeInputEvent } from '../shell/shell.ts'
import { keyEventsFor, modifierNamed, parseAccelerator, typeEventsFor } from './keys.ts'
import { evalInWindow } from './page-scripts.ts'
import { BridgeError, type BridgeWindow, num, obj, str, within } from './protocol.ts'

type Body = Record<string, unknown>

const BUTTONS = ['left', 'right', 'middle'] as const

export async function click(window: BridgeWindow, body: Body) {
  // A button that is missing, empty or not a string counts as left; an unknown name finds nothing
  // and is refused.
  const button = BUTTONS.find((name) => name === (str(body['button']) ?? 'left'))
  if (!button) throw new BridgeError(400, 'button must be left, right or middle')
  // Rounded, then limited: 2.6 becomes 3, 0 becomes 1 and 10 becomes 3.
  const clickCount = within(Math.round(num(body['clickCount']) ?? 1), 1, 3)

  const selector = str(body['selector'])
  const target = selector ? await onElement(window, selector, CLICK_TARGET) : body
  const { tag, value, width, height } = target
  // The script in the page has already chosen the option, so no mouse events follow and there is
  // no point to report. `selector` is checked too, because without one `tag` comes straight from
  // the caller's body.
  if (selector && tag === 'option') return { selector, synthetic: true, tag, value, x: null, y: null }
  const [x, y] = [num(target['x']), num(target['y'])]
  if (x === undefined || y === undefined) throw new BridgeError(400, 'pass selector or x and y')

  const point = { x: Math.round(x), y: Math.round(y) }
  window.focusPage()
  await window.sendInput({ type: 'mouseMove', ...point })
  // A double click is two full presses, the first with count 1 and the second with count 2, as a
  // real mouse would give them.
  for (let count = 1; count <= clickCount; count++) {
    await window.sendInput({ type: 'mouseDown', ...point, button, clickCount: count })
    await window.sendInput({ type: 'mouseUp', ...point, button, clickCount: count })
  }
  return { selector, ...point, button, clickCount, synthetic: false, ...(selector && { tag, width, height }) }
}

export async function type(window: BridgeWindow, body: Body) {
  const text = str(body['text'])
  if (!text) throw new BridgeError(400, 'text is required')
  const selector = str(body['selector'])
  // Holds the element's tag and whether it took the focus. If it didn't, the typing still goes on,
  // and the caller learns of it from the answer.
  const focused = selector && (await onElement(window, selector, FOCUS))
  window.focusPage()
  const events = typeEventsFor(text)
  await sendAll(window, events)
  // Counts code points, not UTF-16 units: "😀" is 1 typed character and 3 events.
  return { typed: Array.from(text).length, events: events.length, ...(selector && { selector, focused }) }
}

export async function key(window: BridgeWindow, body: Body) {
  const keys = str(body['key'])
  if (!keys) throw new BridgeError(400, 'key is required')
  const { keyCode, modifiers } = parseAccelerator(keys, process.platform)
  // Adds to the modifiers written in the key itself: "Ctrl+K" with ["shift", "ctrl"] gives control
  // and shift, each once. Unknown names are skipped here, whereas `parseAccelerator` refuses them.
  for (const name of Array.isArray(body['modifiers']) ? (body['modifiers'] as unknown[]) : []) {
    const modifier = typeof name === 'string' && modifierNamed(name, process.platform)
    if (modifier && !modifiers.includes(modifier)) modifiers.push(modifier)
  }
  window.focusPage()
  await sendAll(window, keyEventsFor(keyCode, modifiers))
  return { key: keys, keyCode, modifiers }
}

async function sendAll(window: BridgeWindow, events: BridgeInputEvent[]): Promise<void> {
  for (const [index, event] of events.entries()) {
    await window.sendInput(event)
    // Gives other work in this process a turn after every 60 events, which awaiting settled
    // promises alone would not. A text of 100 letters makes 300 events and so 5 pauses.
    if (index % 60 === 59) await letOthersRun()
  }
}

/** Runs a script with the first element that matches, and gives what it says of it. */
async function onElement(window: BridgeWindow, selector: string, script: string): Promise<Body> {
  // `JSON.stringify` makes the selector a string literal, so quotes in it, as in `a[href="x"]`,
  // don't end the string.
  const find = `const element = document.querySelector(${JSON.stringify(selector)}); if (!element) return null`
  // Both parts run in one function body, which is why the script can use `element` and its
  // `return` gives the result.
  const result = await evalInWindow(window, `${find}\n${script}`)
  // `querySelector` throws on a selector it can't read, which arrives here as a failed result; one
  // that merely matches nothing gives null and a 404.
  if (!result.ok) throw new BridgeError(400, `bad selector: ${result.error}`)
  if (result.value === null) throw new BridgeError(404, `no element matches ${selector}`)
  const found = obj(result.value)
  if (typeof found['error'] === 'string') throw new BridgeError(400, found['error'])
  return found
}

/**
 * The middle of an element that is on screen. The list of a select belongs to the system and can't be clicked: an option
 * is chosen at once. The setter of the element's type is used, since frameworks put their own on the element and would
 * then not notice the change.
 */
const CLICK_TARGET = `
  const tag = element.tagName.toLowerCase()
  if (tag === 'option') {
    const select = element.closest('select')
    if (!select) return { error: 'option outside a select' }
    Object.getOwnPropertyDescriptor(HTMLSelectElement.prototype, 'value').set.call(select, element.value)
    select.dispatchEvent(new Event('input', { bubbles: true }))
    select.dispatchEvent(new Event('change', { bubbles: true }))
    return { tag, value: element.value }
  }
  element.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' })
  const { left, top, width, height } = element.getBoundingClientRect()
  return { tag, x: left + width / 2, y: top + height / 2, width, height }`

/** Puts the caret behind what the element holds already. Some inputs, such as those for numbers, have no caret to set. */
const FOCUS = `
  element.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' })
  element.focus?.()
  try {
    if (typeof element.value === 'string') element.setSelectionRange?.(element.value.length, element.value.length)
  } catch {}
  return { tag: element.tagName.toLowerCase(), focused: document.activeElement === element }`
