import { cn } from '../../kit/cn.ts'
import { NumberField } from '../../kit/number-field.tsx'

interface NumberOptions {
  /** What it is called, where that isn't its key. */
  name?: string
  min?: number
  max?: number
}

interface Props<Key extends string> {
  /** What they are the numbers of. */
  of: string
  fields: Record<Key, NumberOptions>
  values: NoInfer<{ readonly [One in Key]?: number | undefined }>
  onChange: (change: NoInfer<{ [One in Key]?: number }>, key: NoInfer<Key>) => void
}

/** Several numbers of one thing, side by side. */
export function Numbers<Key extends string>({ of, fields, values, onChange }: Props<Key>) {
  const options = Object.entries(fields) as [Key, NumberOptions][]
  return (
    <div className={cn('grid items-end gap-2', options.length === 4 ? 'grid-cols-2' : 'grid-cols-3')}>
      {options.map(([key, { name = key, ...limits }]) => (
        <NumberField
          {...limits}
          key={key}
          label={name.charAt(0).toUpperCase() + name.slice(1)}
          inputLabel={`${of} ${name}`}
          size="sm"
          value={values[key] ?? 0}
          onChange={(value) => onChange({ [key]: value } as { [One in Key]?: number }, key)}
        />
      ))}
    </div>
  )
}
