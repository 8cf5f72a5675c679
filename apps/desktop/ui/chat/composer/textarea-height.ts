export const COMPOSER_TEXTAREA_MIN_PX = 52
export const COMPOSER_TEXTAREA_MAX_PX = 240

export function composerTextareaHeight(scrollHeight: number, clientWidth: number, value: string): number {
  // A field without a width breaks its text after every letter.
  if (value === '' || clientWidth <= 0) return COMPOSER_TEXTAREA_MIN_PX
  return Math.min(COMPOSER_TEXTAREA_MAX_PX, Math.max(COMPOSER_TEXTAREA_MIN_PX, scrollHeight))
}

/** Makes the field as high as its text, within limits, and gives that height. */
export function applyComposerTextareaHeight(element: HTMLTextAreaElement, value: string): number {
  const isMeasured = value !== '' && element.clientWidth > 0
  if (isMeasured) element.style.height = '0px' // else a field that was higher would never shrink
  const height = composerTextareaHeight(isMeasured ? element.scrollHeight : 0, element.clientWidth, value)
  element.style.height = `${height}px`
  return height
}
