import { Button, type ButtonProps } from './button.tsx'
import { cn } from './cn.ts'
import { Icon, type IconName } from './icon.tsx'
import { Tooltip } from './tooltip.tsx'

type Props = Omit<ButtonProps, 'children'> & { label: string; icon: IconName; active?: boolean }

/** A tool shown by its glyph alone. Its label floats beside it, also while the tool is off, to say why. */
export function CanvasToolButton({ label, icon, active, variant = 'ghost', className, ...rest }: Props) {
  return (
    <Tooltip text={label} eager className="zq-canvas-tool">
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
