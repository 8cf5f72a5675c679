import { type ComponentProps, type ReactNode, use, useId } from 'react'
import { FieldContext } from './field.tsx'
import { useOff } from '../focus/use-off.ts'

type Props = Omit<ComponentProps<'input'>, 'type' | 'onChange'> & { onChange: (isChecked: boolean) => void }

/** A check box that may go off while what it has changed is saved. */
export function CheckBox({ disabled = false, onChange, onFocus, onBlur, ...rest }: Props) {
  const { isOff, control } = useOff(disabled, { onFocus, onBlur })
  return (
    <input
      {...use(FieldContext)}
      {...rest}
      {...control}
      type="checkbox"
      onChange={({ target }) => isOff || onChange(target.checked)}
    />
  )
}

/** The same with its words behind it. What it does in detail isn't a part of its name. */
export function CheckLine({ label, hint, ...box }: Props & { label: string; hint?: ReactNode }) {
  const id = useId()
  const [labelId, hintId] = [`${id}label`, `${id}hint`]
  return (
    <label className="flex items-start gap-2">
      <CheckBox {...box} aria-labelledby={labelId} aria-describedby={hint ? hintId : undefined} />
      <span>
        <span id={labelId}>{label}</span>
        {hint && (
          <span id={hintId} className="zq-hint block">
            {hint}
          </span>
        )}
      </span>
    </label>
  )
}
