import type { PDFDocumentProxy, PDFPageProxy, RenderTask } from 'pdfjs-dist'
import { basename } from '../../../kit/file-kinds.ts'
import { fitScale, pixelRatio, type Size } from './page-size.ts'

interface Wanted {
  pdf: PDFDocumentProxy
  page: number
  zoom: number | null
  fit: 'page' | 'width'
  /** Of the view around the page. */
  size: Size
  /** Gets the page in place of the one before. */
  sheet: HTMLElement
  path: string
}

/** Draws one page, and puts it into the sheet once it is complete. Until then what is there takes its size. */
export function drawPage({ pdf, page: number, zoom, fit, size, sheet, path }: Wanted) {
  let isCancelled = false
  let task: RenderTask | undefined
  let page: PDFPageProxy | undefined

  async function draw(): Promise<{ scale: number }> {
    page = await pdf.getPage(number)
    const scale = zoom ?? fitScale(page.getViewport({ scale: 1 }), size, fit)
    if (isCancelled) return { scale }
    const viewport = page.getViewport({ scale })
    const ratio = pixelRatio(viewport, devicePixelRatio)
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.floor(viewport.width * ratio))
    canvas.height = Math.max(1, Math.floor(viewport.height * ratio))
    canvas.role = 'img'
    canvas.ariaLabel = `${basename(path)} · Page ${number} of ${pdf.numPages}`
    for (const { style } of [canvas, ...sheet.querySelectorAll('canvas')]) {
      style.width = `${viewport.width}px`
      style.height = `${viewport.height}px`
    }
    task = page.render({ canvas, viewport, transform: [ratio, 0, 0, ratio, 0, 0] })
    await task.promise
    sheet.replaceChildren(canvas)
    return { scale }
  }

  return {
    done: draw(),
    isCancelled: () => isCancelled,
    /** For those who can't see the page; empty when it has none. */
    async text(): Promise<string> {
      const content = await page?.getTextContent().catch(() => undefined)
      return content?.items.map((item) => ('str' in item ? item.str : '')).join(' ') ?? ''
    },
    cancel() {
      isCancelled = true
      task?.cancel()
    },
  }
}
