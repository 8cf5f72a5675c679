/** For whoever works with the keys: settings that were off for a moment have left the focus to something around them. */
export function takeFocusBack(element: HTMLElement | null): void {
  if (element && document.activeElement?.contains(element)) element.focus({ preventScroll: true })
}
