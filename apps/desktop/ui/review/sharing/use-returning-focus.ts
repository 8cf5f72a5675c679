import { useEffect, useRef } from 'react'

/**
 * When a question about one of several things closes, the focus goes back to that thing's button, as soon as the button is
 * there again and can be pressed. Gives each button its `ref`.
 */
export function useReturningFocus(askedId: string | null): (id: string) => (button: HTMLButtonElement | null) => void {
  const buttons = useRef(new Map<string, HTMLButtonElement>())
  const lastAsked = useRef<string | null>(null)
  // Without dependencies: what keeps the button away or off may be anything.
  useEffect(() => {
    if (askedId !== null) {
      lastAsked.current = askedId
      return
    }
    const button = lastAsked.current === null ? undefined : buttons.current.get(lastAsked.current)
    if (!button || button.disabled) return
    lastAsked.current = null
    button.focus()
  })
  return (id) => (button) => {
    if (button) buttons.current.set(id, button)
    else buttons.current.delete(id)
  }
}
