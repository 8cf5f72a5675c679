/*
 * Draws the kit's button and, on top of it, a square one for a glyph. A button that is off swaps
 * its click handler for one that prevents the default, so a submit button doesn't send its form
 * either.
 */
import type { ComponentProps, ComponentPropsWithoutRef } from 'react'
import { cn } from './cn.ts'
import { Tooltip } from './popups/tooltip.tsx'
import { useOff } from './focus/use-off.ts'

export type ButtonVariant = 'primary' | 'secondary' | 'ghost' | 'danger'

export type ButtonProps = ComponentProps<'button'> & {
  variant?: ButtonVariant
  size?: 'sm' | 'md'
}

/** Without a type it is a plain button, which doesn't submit the form around it. */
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
  const { isOff, control } = useOff(disabled, { onFocus, onBlur })
  return (
    <button
      {...rest}
      {...control}
      type={type}
      onClick={isOff ? (event) => event.preventDefault() : onClick}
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
  // The label stands before `rest`, so a caller can give a name other than the title. The caller's
  // class comes last in `cn` and wins over the size: `w-10` makes an `xs` button 40 wide.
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
