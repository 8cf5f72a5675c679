import { cn } from '../../kit/cn.ts'
import { NumberField } from '../../kit/fields/number-field.tsx'

interface NumberOptions {
  /** What it is called, where that isn't its key. */
  name?: string
  /** The whole of its label, where that names the thing as well. */
  label?: string
  inputLabel?: string
  min?: number
  max?: number
}

interface Props<Key extends string> {
  /** What they are the numbers of, where their labels don't tell. */
  of?: string
  fields: Record<Key, NumberOptions>
  values: NoInfer<{ readonly [One in Key]?: number | undefined }>
  onChange: (change: NoInfer<{ [One in Key]?: number }>, key: NoInfer<Key>) => void
}

/** Several numbers of one thing, side by side. */
export function Numbers<Key extends string>({ of, fields, values, onChange }: Props<Key>) {
  const options = Object.entries(fields) as [Key, NumberOptions][]
  return (
    <div className={cn('grid items-end gap-2', options.length % 3 === 0 ? 'grid-cols-3' : 'grid-cols-2')}>
      {options.map(([key, { name = key, label = capitalized(name), inputLabel = of && `${of} ${name}`, min, max }]) => (
        <NumberField
          key={key}
          label={label}
          {...(inputLabel && { inputLabel })}
          min={min}
          max={max}
          size="sm"
          value={values[key] ?? 0}
          onChange={(value) => onChange({ [key]: value } as { [One in Key]?: number }, key)}
        />
      ))}
    </div>
  )
}

const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)
