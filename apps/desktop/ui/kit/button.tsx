import { type ComponentProps, type ComponentPropsWithoutRef, useState } from 'react'
import { cn } from './cn.ts'
import { Tooltip } from './tooltip.tsx'

export type ButtonVariant = 'primary' | 'secondary' | 'ghost' | 'danger'

export type ButtonProps = ComponentProps<'button'> & {
  variant?: ButtonVariant
  size?: 'sm' | 'md'
}

/**
 * Without a type it is a plain button, which doesn't submit the form around it. One that goes off while it has the focus keeps
 * it: whoever works with the keyboard would lose their place.
 */
export function Button({
  variant = 'secondary',
  size = 'md',
  type = 'button',
  disabled = false,
  onClick,
  onFocus,
  onBlur,
  className,
  ...rest
}: ButtonProps) {
  const [isFocused, setFocused] = useState(false)
  const isOff = disabled && isFocused
  return (
    <button
      {...rest}
      type={type}
      disabled={disabled && !isFocused}
      aria-disabled={isOff || undefined}
      onClick={isOff ? (event) => event.preventDefault() : onClick}
      onFocus={(event) => {
        setFocused(true)
        onFocus?.(event)
      }}
      onBlur={(event) => {
        setFocused(false)
        onBlur?.(event)
      }}
      data-variant={variant}
      data-size={size}
      className={cn('zq-button', className)}
    />
  )
}

const ICON_BUTTON_SIZES = { xs: 'size-6', sm: 'size-7', md: 'size-9' }

type IconButtonProps = ComponentPropsWithoutRef<'button'> & { title: string; size?: keyof typeof ICON_BUTTON_SIZES }

/** A square button for a single glyph, named by its title. */
export function IconButton({ title, size = 'md', className, ...rest }: IconButtonProps) {
  return (
    <Tooltip text={title}>
      <Button
        aria-label={title}
        {...rest}
        variant="ghost"
        size="sm"
        className={cn('zq-icon-button', ICON_BUTTON_SIZES[size], className)}
      />
    </Tooltip>
  )
}
