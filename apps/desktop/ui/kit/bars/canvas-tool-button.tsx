import { Button, type ButtonProps } from '../button.tsx'
import { cn } from '../cn.ts'
import { Icon, type IconName } from '../icon.tsx'
import { Tooltip } from '../popups/tooltip.tsx'

type Props = Omit<ButtonProps, 'children'> & {
  label: string
  icon: IconName
  active?: boolean | undefined
  /** Takes the label's place beside the tool: what it will do now, or why it is off. */
  hint?: string | undefined
  keys?: string | undefined
}

/** A tool shown by its glyph alone. Its label floats beside it, also while the tool is off, to say why. */
export function CanvasToolButton({ label, icon, active, hint, keys, variant = 'ghost', className, ...rest }: Props) {
  return (
    <Tooltip text={hint ?? label} keys={keys} eager className="zq-canvas-tool">
      <Button
        {...rest}
        size="sm"
        variant={active ? 'secondary' : variant}
        aria-label={label}
        aria-pressed={active}
        className={cn('zq-canvas-tool-button', className)}
      >
        <Icon name={icon} aria-hidden />
      </Button>
    </Tooltip>
  )
}
