export interface Size {
  width: number
  height: number
}

export interface PdfView {
  page: number
  /** A scale that the user chose, else the page is fitted. */
  zoom: number | null
  fit: 'page' | 'width'
}

export const LEAST_ZOOM = 0.25
export const MOST_ZOOM = 3
const ZOOM_STEP = 0.25
const LEAST_FIT = 0.05
/** The white sheet keeps 16 pixels free on each side. */
const MARGINS = 32
const MOST_PIXELS = 12_000_000
const LONGEST_SIDE = 8192

/** The scale at which a page fits into the view: by its width, or as a whole. */
export function fitScale(page: Size, view: Size, mode: 'page' | 'width'): number {
  const byWidth = (view.width - MARGINS) / page.width
  const byHeight = mode === 'page' ? (view.height - MARGINS) / page.height : Infinity
  return Math.max(LEAST_FIT, Math.min(MOST_ZOOM, byWidth, byHeight))
}

export function zoomStep(scale: number, direction: 1 | -1): number {
  const next = Math.round((scale + direction * ZOOM_STEP) * 100) / 100
  return Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, next))
}

/** Dots of the canvas for each pixel of the screen: canvases have their limits. */
export const pixelRatio = ({ width, height }: Size, screenRatio: number): number =>
  Math.min(screenRatio || 1, 2, LONGEST_SIDE / Math.max(width, height), Math.sqrt(MOST_PIXELS / (width * height)))

/** The page that was typed, if there is one. */
export function typedPage(text: string, count: number): number | null {
  const page = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isInteger(page) && page >= 1 && page <= count ? page : null
}
