/**
 * Goes to the bar above the canvas as its `ref`: tells the rest how high it is, since in a narrow window its tools take a
 * second row.
 */
export function tellBarHeight(bar: HTMLElement | null) {
  const canvas = bar?.closest<HTMLElement>('.zq-canvas-main')
  if (!bar || !canvas) return undefined
  const sizes = new ResizeObserver(() => canvas.style.setProperty('--zq-canvas-bar', `${bar.offsetHeight}px`))
  sizes.observe(bar)
  return () => {
    sizes.disconnect()
    canvas.style.removeProperty('--zq-canvas-bar')
  }
}
