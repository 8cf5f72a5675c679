/** What the window and everything that scrolls around an element let through of it, counted from its top. */
export function visiblePart(element: Element): { top: number; bottom: number } {
  const { top: start } = element.getBoundingClientRect()
  let [top, bottom] = [0, innerHeight]
  for (let box = element.parentElement; box; box = box.parentElement) {
    if (getComputedStyle(box).overflowY === 'visible') continue
    const frame = box.getBoundingClientRect()
    top = Math.max(top, frame.top)
    bottom = Math.min(bottom, frame.bottom)
  }
  return { top: top - start, bottom: Math.max(top, bottom) - start }
}
