/**
 * Describes a DOM element by role, name, text, testid and disabled state, the fields that the
 * search scores. An explicit role attribute wins, otherwise the role comes from the tag or, for
 * inputs, from the type. Names are taken from the first labelling source that isn't empty, and
 * texts from the value or the content. Both are then put on one line and shortened.
 */
const IMPLICIT_ROLES: Partial<Record<string, string>> = {
  a: 'link',
  button: 'button',
  summary: 'button',
  select: 'combobox',
  textarea: 'textbox',
  option: 'option',
  label: 'label',
  h1: 'heading',
  h2: 'heading',
  h3: 'heading',
  img: 'img',
  nav: 'navigation',
  main: 'main',
  dialog: 'dialog',
}

const INPUT_ROLES: Partial<Record<string, string>> = {
  checkbox: 'checkbox',
  radio: 'radio',
  range: 'slider',
  button: 'button',
  submit: 'button',
  reset: 'button',
  file: 'button',
  search: 'searchbox',
  number: 'spinbutton',
}

/** An element as people speak of it. */
export interface ElementInfo {
  role: string
  /**
   * Empty when only the element's content names it: a plain button "Send" has its word in text.
   */
  name: string
  text: string
  testid: string | null
  disabled: boolean
}

export function describe(element: Element): ElementInfo {
  return {
    role: element.getAttribute('role') ?? implicitRole(element),
    name: normalizeText(labelFor(element)),
    text: normalizeText(textOf(element)),
    testid: element.getAttribute('data-testid'),
    disabled: ('disabled' in element && element.disabled === true) || element.ariaDisabled === 'true',
  }
}

function implicitRole(element: Element): string {
  // Types missing from the table, such as text, email and password, count as textbox.
  if (element instanceof HTMLInputElement) return INPUT_ROLES[element.type] ?? 'textbox'
  return IMPLICIT_ROLES[element.tagName.toLowerCase()] ?? 'generic'
}

function textOf(element: Element): string {
  // A password's value is withheld, so it appears in neither results nor matches.
  if (element instanceof HTMLInputElement) return element.type === 'password' ? '' : element.value
  if (element instanceof HTMLTextAreaElement) return element.value
  if (element instanceof HTMLSelectElement) return element.selectedOptions[0]?.text ?? ''
  // An empty innerText falls through to textContent.
  return (element instanceof HTMLElement && element.innerText) || element.textContent
}

/** What assistive technology calls the element, unless that is its text. */
function labelFor(element: Element): string {
  // The order decides, and || rather than ?? lets an empty attribute pass on to the next source.
  return (
    element.getAttribute('aria-label') ||
    labelledBy(element) ||
    element.getAttribute('title') ||
    element.getAttribute('placeholder') ||
    ownLabel(element)
  )
}

function labelledBy(element: Element): string {
  const ids = element.getAttribute('aria-labelledby')?.split(/\s+/) ?? []
  // Ids without an element or with empty text add nothing, not even a space.
  return ids.flatMap((id) => document.getElementById(id)?.textContent || []).join(' ')
}

function ownLabel(element: Element): string {
  if (
    element instanceof HTMLInputElement ||
    element instanceof HTMLSelectElement ||
    element instanceof HTMLTextAreaElement
  ) {
    // Covers labels that refer to the control as well as those wrapped around it.
    if (element.labels?.length) return [...element.labels].map((label) => label.textContent).join(' ')
    return element.type === 'button' || element.type === 'submit' ? element.value : ''
  }
  if (element instanceof HTMLImageElement) return element.alt
  return element instanceof HTMLOptionElement ? element.label : ''
}

const MAX_TEXT = 200

function normalizeText(text: string): string {
  const normal = text.replace(/\s+/g, ' ').trim()
  // The ellipsis counts towards the limit: 300 characters become 199 plus one, 200 stay whole.
  return normal.length > MAX_TEXT ? `${normal.slice(0, MAX_TEXT - 1)}…` : normal
}
