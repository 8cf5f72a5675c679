/** Has the browser ask before the page closes, as long as something would be lost with it. */
export function askBeforeClosing(isUnfinished: () => boolean): void {
  addEventListener('beforeunload', (event) => {
    if (isUnfinished()) event.preventDefault()
  })
}
