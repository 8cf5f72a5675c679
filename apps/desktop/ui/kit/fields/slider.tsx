import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

type Props = Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange'> & {
  label: string
  value: number
  /** The value as people read it: "25 mm". */
  valueText?: string
  onChange: (value: number) => void
}

/** For a value whose effect one watches while it changes. */
export function Slider({ label, value, valueText = String(value), onChange, className, ...rest }: Props) {
  return (
    <label className={cn('zq-slider', className)}>
      {label}
      <input
        aria-label={label}
        {...rest}
        type="range"
        value={value}
        aria-valuetext={valueText}
        onChange={(event) => onChange(event.currentTarget.valueAsNumber)}
      />
      <output aria-hidden>{valueText}</output>
    </label>
  )
}
