import type { Ref } from 'react'
import { Button } from '../button.tsx'
import { Icon, type IconName } from '../icon.tsx'

interface SegmentOption<Id extends string> {
  id: Id
  label: string
  icon?: IconName
  disabled?: boolean
  'data-testid'?: string
}

interface Props<Id extends string> {
  /** What is chosen here. */
  label: string
  options: readonly SegmentOption<Id>[]
  value: Id
  onChange: (id: Id) => void
  ref?: Ref<HTMLDivElement>
}

/** Two to four short choices that change the view. To assistive technology they are plain buttons, so Tab reaches each. */
export const Segment = <Id extends string>({ label, options, value, onChange, ref }: Props<Id>) => (
  <div ref={ref} role="group" aria-label={label} className="zq-segment">
    {options.map(({ id, label: word, icon, ...rest }) => (
      <Button {...rest} key={id} variant="ghost" size="sm" aria-pressed={id === value} onClick={() => onChange(id)}>
        {icon && <Icon name={icon} width={16} height={16} aria-hidden />}
        {word}
      </Button>
    ))}
  </div>
)
