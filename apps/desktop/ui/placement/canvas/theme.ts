/** What a theme decides on the canvas. The side of a part and its first pin look the same in all of them. */
export interface CanvasTheme {
  background: string
  dots: string
  panel: string
  board: string
  accent: string
  muted: string
  warning: string
  text: string
  /** The page's typeface. */
  face: string
}

export const PAD_COLORS = { F: '#d5b271', B: '#94a9d9' } as const
export const PIN_1_COLOR = '#ed925d'
export const GAP_COLOR = '#d5b271'

export function readTheme(element: Element): CanvasTheme {
  const style = getComputedStyle(element)
  const color = (name: string) => style.getPropertyValue(`--zq-${name}`).trim()
  return {
    background: color('bg'),
    dots: color('border'),
    panel: color('panel'),
    board: color('panel-2'),
    accent: color('accent'),
    muted: color('muted'),
    warning: color('warning'),
    text: color('fg'),
    face: style.fontFamily,
  }
}
