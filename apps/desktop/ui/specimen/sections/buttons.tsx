import { Button, type ButtonVariant, IconButton } from '../../kit/button.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { Section } from '../section.tsx'

const BUTTONS: [variant: ButtonVariant, label: string, icon?: IconName][] = [
  ['primary', 'Save layout'],
  ['secondary', 'Try again', 'refresh'],
  ['ghost', 'Details'],
  ['danger', 'Delete', 'trash'],
]

export default function Buttons() {
  return (
    <Section title="Buttons" note="One primary in a view. Quiet actions are ghosts. At rest, off, small.">
      <div className="grid w-fit grid-cols-3 gap-3">
        {BUTTONS.flatMap(([variant, label, icon]) =>
          [{}, { disabled: true }, { size: 'sm' as const }].map((state, index) => (
            <Button key={`${variant} ${index}`} variant={variant} {...state}>
              {icon && <Icon name={icon} width={16} height={16} aria-hidden />}
              {label}
            </Button>
          )),
        )}
      </div>
      <div className="flex items-center gap-8">
        <span className="flex items-center gap-1">
          {(['xs', 'sm', 'md'] as const).map((size) => (
            <IconButton key={size} title="Close" size={size}>
              <Icon name="close" width={size === 'xs' ? 14 : 16} height={size === 'xs' ? 14 : 16} />
            </IconButton>
          ))}
        </span>
        <Button size="sm" aria-pressed>
          <Icon name="filter" width={16} height={16} aria-hidden />
          Needs review · 3
        </Button>
      </div>
    </Section>
  )
}
