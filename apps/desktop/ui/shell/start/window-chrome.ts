/**
 * The page's zoom, and its inverse, as variables of the style sheet: beside the window buttons of Windows, which no zoom
 * changes, the title bar keeps its size.
 */
export function syncWindowChrome(zoomFactor: number, root = document.documentElement): void {
  const zoom = Number.isFinite(zoomFactor) && zoomFactor > 0 ? zoomFactor : 1
  root.style.setProperty('--zq-page-zoom', String(zoom))
  root.style.setProperty('--zq-titlebar-zoom-compensation', String(1 / zoom))
}

/** Follows the zoom, whose every change resizes the page. The result ends it. */
export function watchWindowChrome(getZoomFactor: () => number): () => void {
  let frame = 0
  const sync = () => syncWindowChrome(getZoomFactor())
  const onResize = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(sync)
  }
  sync()
  addEventListener('resize', onResize)
  return () => {
    removeEventListener('resize', onResize)
    cancelAnimationFrame(frame)
  }
}
