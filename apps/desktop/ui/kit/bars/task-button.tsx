import { Button, type ButtonProps } from '../button.tsx'
import { Icon, type IconName } from '../icon.tsx'
import { Tooltip } from '../popups/tooltip.tsx'

type Props = Omit<ButtonProps, 'children' | 'size'> & {
  label: string
  icon: IconName
  /** The whole name, where the label is only its beginning. */
  name?: string
  /** Floats beside it in place of the label: what it will do now. */
  hint?: string
}

/** A tool with its name. In a narrow window only the glyph stays, and the name floats beside it. */
export const TaskButton = ({ label, icon, name = label, hint, variant = 'ghost', ...rest }: Props) => (
  <Tooltip cut={!hint} text={hint ?? label} className="flex-none">
    <Button {...rest} variant={variant} size="sm" aria-label={name}>
      <Icon name={icon} width={16} height={16} aria-hidden />
      <span className="max-[1100.01px]:hidden">{label}</span>
    </Button>
  </Tooltip>
)
