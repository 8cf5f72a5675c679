const FIELDS = 'summary, input:enabled, select:enabled, button:enabled'

/** Opens what lies around the control of that name, and goes there. Of several, that of the board is meant. */
export function revealEnclosureControl(root: HTMLElement, name: string, boardPath: string | null): void {
  const controls = [...root.querySelectorAll<HTMLElement>('[data-enclosure-control]')].filter(
    ({ dataset }) => dataset['enclosureControl'] === name,
  )
  const target = controls.find(({ dataset }) => boardPath !== null && dataset['boardPath'] === boardPath) ?? controls[0]
  if (!target) return
  const show = () => target.scrollIntoView({ block: 'start' })
  for (let element: Element | null = target; element && element !== root; element = element.parentElement) {
    if (!(element instanceof HTMLDetailsElement) || element.open) continue
    element.open = true
    // Some draw what they hold only then, and it would stay below the edge.
    element.addEventListener('toggle', () => requestAnimationFrame(() => requestAnimationFrame(show)), { once: true })
  }
  show()
  target.querySelector<HTMLElement>(FIELDS)?.focus({ preventScroll: true })
}
