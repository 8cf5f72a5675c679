import { type ComponentProps, createContext, type ReactNode, use, useId, type WheelEvent } from 'react'
import { cn } from '../cn.ts'
import { selectPickerIsOpen } from '../focus/keys.ts'
import { useOff } from '../focus/use-off.ts'

/** What ties the one control in a `Field`, or in a row of the settings, to its texts. */
export const FieldContext = createContext<{
  id?: string
  'aria-labelledby'?: string
  'aria-describedby'?: string | undefined
  'aria-invalid'?: true | undefined
}>({})

interface FieldProps {
  label: ReactNode
  /** For a control that shows its name in another way, such as a letter inside its frame. */
  labelHidden?: boolean
  hint?: ReactNode
  /** What is wrong; it takes the place of the hint. */
  error?: ReactNode
  className?: string | undefined
  /** One control of the kit. */
  children: ReactNode
}

/** A control with its label above it, and a hint or what is wrong below. */
export function Field({ label, labelHidden = false, hint, error, className, children }: FieldProps) {
  const id = useId()
  const [labelId, noteId] = [`${id}label`, `${id}note`]
  const note = error || hint
  const control = {
    id,
    'aria-labelledby': labelId,
    'aria-describedby': note ? noteId : undefined,
    'aria-invalid': error ? (true as const) : undefined,
  }
  return (
    <div className={cn('zq-labelled', className)}>
      <label id={labelId} htmlFor={id} className={cn('zq-label', labelHidden && 'sr-only')}>
        {label}
      </label>
      <FieldContext value={control}>{children}</FieldContext>
      {note && (
        <p key={error ? 'error' : 'hint'} id={noteId} className="zq-hint" role={error ? 'alert' : undefined}>
          {note}
        </p>
      )}
    </div>
  )
}

/** Several controls under one label: a position, a set of check boxes. Each has a name of its own. */
export function FieldGroup({ label, className, children }: Pick<FieldProps, 'label' | 'className' | 'children'>) {
  const labelId = useId()
  return (
    <div role="group" aria-labelledby={labelId} className={cn('zq-labelled', className)}>
      <span id={labelId} className="zq-label">
        {label}
      </span>
      {children}
    </div>
  )
}

type InputProps = Omit<ComponentProps<'input'>, 'size'> & {
  size?: 'sm' | 'md' | undefined
  /** For what machines read: a path, a colour's value. */
  mono?: boolean
  /** Stands in the frame with the text: an icon, a letter in a `b`. */
  before?: ReactNode
  /** A unit in a `small`, a button. */
  after?: ReactNode
}

/** The wheel would change the number in which one has just typed, where the panel around it is to be scrolled. */
function keepNumber({ currentTarget: input }: WheelEvent<HTMLInputElement>): void {
  if (input.type !== 'number' || input !== document.activeElement) return
  input.blur()
  requestAnimationFrame(() => input.focus({ preventScroll: true }))
}

export function Input(props: InputProps) {
  const { size, mono = false, before, after, className, disabled = false, onFocus, onBlur, ...given } = props
  const { isOff, control } = useOff(disabled, { onFocus, onBlur })
  const field = { onWheel: keepNumber, ...use(FieldContext) }
  const rest = { ...given, ...control, readOnly: isOff || given.readOnly }
  const frame = { 'data-size': size, className: cn('zq-field', className) }
  const face = mono && 'zq-ref'
  if (!before && !after) return <input {...field} {...rest} {...frame} className={cn(face, frame.className)} />
  return (
    <label {...frame}>
      {before}
      <input {...field} {...rest} className={cn(face)} />
      {after}
    </label>
  )
}

export function Textarea({ className, ...rest }: ComponentProps<'textarea'>) {
  return <textarea {...use(FieldContext)} {...rest} className={cn('zq-field', className)} />
}

type SelectProps = Omit<ComponentProps<'select'>, 'size'> & { size?: 'sm' | 'md' | undefined }

/** Escape that closes the list of options goes no further: the menu or panel around the select stays open. */
export function Select(props: SelectProps) {
  const { size, className, disabled = false, onChange, onFocus, onBlur, onKeyDownCapture, ...rest } = props
  const { isOff, control } = useOff(disabled, { onFocus, onBlur })
  return (
    <select
      {...use(FieldContext)}
      {...rest}
      {...control}
      data-size={size}
      className={cn('zq-field zq-select', className)}
      onChange={(event) => isOff || onChange?.(event)}
      onKeyDownCapture={(event) => {
        onKeyDownCapture?.(event)
        if (event.key === 'Escape' && selectPickerIsOpen(event.currentTarget)) event.stopPropagation()
      }}
    />
  )
}
