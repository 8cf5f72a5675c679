const LOOK = `
  :host { all: initial; font: 13px/19px var(--zq-sans, system-ui); color: var(--zq-fg, CanvasText) }
  * { box-sizing: border-box }
  button, input { font: inherit; color: inherit }
  :focus-visible { outline: 2px solid var(--zq-accent, Highlight); outline-offset: -2px }
  [popover], dialog {
    inset: auto; margin: 0; padding: 5px; overflow: auto; color: inherit;
    border: 1px solid var(--zq-border, GrayText); border-radius: 12px;
    background: var(--zq-panel, Canvas); box-shadow: var(--zq-shadow-lg, 0 8px 24px #0004);
  }
`

/**
 * A place above the page for what the window's program draws itself. Its shadow root is closed, so the page's styles
 * and scripts don't reach it; the page's colours do.
 */
export function openSurface(style: string): { root: ShadowRoot; close: () => void } {
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet() // the page's policy allows it, unlike a style element's text in stricter pages
  sheet.replaceSync(LOOK + style)
  root.adoptedStyleSheets = [sheet]
  const focused = document.activeElement
  document.documentElement.append(host)
  return {
    root,
    close() {
      host.remove()
      if (focused instanceof HTMLElement) focused.focus()
    },
  }
}

/** An element with its properties and content. */
export function element<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  properties: Partial<HTMLElementTagNameMap[K]>,
  ...content: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const made = Object.assign(document.createElement(tag), properties)
  made.append(...content)
  return made
}
