/** A selector that leads to this element alone, from the nearest one around it that can be named. */
export function cssPath(element: Element): string {
  const path: string[] = []
  for (let node: Element | null = element; node && node.tagName !== 'HTML'; node = node.parentElement) {
    // The climb ends at the first element with a unique testid or id, or at body; those below it
    // become steps.
    const anchor = node.tagName === 'BODY' ? 'body' : anchorFor(node)
    path.unshift(anchor ?? step(node))
    if (anchor) break
  }
  return path.join(' > ')
}

function anchorFor(node: Element): string | null {
  const testid = node.getAttribute('data-testid')
  const byTestid = testid !== null && `[data-testid="${testid.replace(/["\\]/g, '\\$&')}"]`
  if (byTestid && isUnique(byTestid)) return byTestid
  // Only ids that need no escaping are used; one such as "1a" is passed over.
  return /^[A-Za-z_][\w-]*$/.test(node.id) && isUnique(`#${node.id}`) ? `#${node.id}` : null
}

function isUnique(selector: string): boolean {
  try {
    // A shared testid or id would lead to several elements, so exactly one match is required.
    return document.querySelectorAll(selector).length === 1
  } catch {
    return false
  }
}

function step(node: Element): string {
  const tag = node.localName
  const siblings = [...(node.parentElement?.children ?? [])].filter(({ localName }) => localName === tag)
  // nth-of-type counts from 1 among siblings with the same tag, and an only one needs no number.
  return siblings.length > 1 ? `${tag}:nth-of-type(${siblings.indexOf(node) + 1})` : tag
}
