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
  return (
    <div className="grid grid-cols-3 items-end gap-2">
      {(Object.entries(fields) as [Key, NumberOptions][]).map(([key, { name = key, ...limits }]) => (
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
