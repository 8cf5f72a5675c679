import { type AriaAttributes, type FocusEvent, useState } from 'react'

interface FocusHandlers<Control extends Element> {
  onFocus?: ((event: FocusEvent<Control>) => void) | undefined
  onBlur?: ((event: FocusEvent<Control>) => void) | undefined
}

/**
 * A control that goes off while it has the focus keeps it: whoever works with the keyboard would lose their place. While
 * `isOff` it still gets its events and has to do nothing about them.
 */
export function useOff<Control extends Element>(disabled: boolean, { onFocus, onBlur }: FocusHandlers<Control>) {
  const [isFocused, setFocused] = useState(false)
  const isOff = disabled && isFocused
  return {
    isOff,
    control: {
      disabled: disabled && !isFocused,
      'aria-disabled': (isOff || undefined) as AriaAttributes['aria-disabled'],
      onFocus(event: FocusEvent<Control>) {
        setFocused(true)
        onFocus?.(event)
      },
      onBlur(event: FocusEvent<Control>) {
        setFocused(false)
        onBlur?.(event)
      },
    },
  }
}
