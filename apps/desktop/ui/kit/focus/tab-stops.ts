/** What decides whether the Tab key stops at an element. */
export interface TabStopItem {
  disabled: boolean
  tabIndex: number
  visible: boolean
  /** The name that a radio button shares with its group; empty for everything else. */
  radioGroup: string
  checked: boolean
}

/** The positions of the items at which Tab stops. A group of radio buttons is one stop, as in the browser. */
export function tabStopIndices(items: readonly TabStopItem[]): number[] {
  const eligible = items.flatMap((item, index) =>
    !item.disabled && item.tabIndex >= 0 && item.visible ? [{ ...item, index }] : [],
  )
  const representatives = new Map<string, (typeof eligible)[number]>()
  for (const item of eligible) {
    const current = representatives.get(item.radioGroup)
    if (!current || (item.checked && !current.checked)) representatives.set(item.radioGroup, item)
  }
  return eligible
    .filter((item) => !item.radioGroup || representatives.get(item.radioGroup) === item)
    .map((item) => item.index)
}

/** Where a key leads in a list of tabs, around its ends; undefined for keys that don't move. */
export function tabDestination(key: string, index: number, count: number): number | undefined {
  if (count <= 0) return undefined
  switch (key) {
    case 'Home':
      return 0
    case 'End':
      return count - 1
    case 'ArrowRight':
      return (index + 1) % count
    case 'ArrowLeft':
      return (index - 1 + count) % count
    default:
      return undefined
  }
}
