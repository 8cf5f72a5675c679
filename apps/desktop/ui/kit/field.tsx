import type { ComponentProps } from 'react'
import { cn } from './cn.ts'
import { selectPickerIsOpen } from './keys.ts'

export function Input({ className, ...rest }: ComponentProps<'input'>) {
  return <input {...rest} className={cn('zq-field', className)} />
}

export function Textarea({ className, ...rest }: ComponentProps<'textarea'>) {
  return <textarea {...rest} className={cn('zq-field', className)} />
}

/** Escape that closes the list of options goes no further: the menu or panel around the select stays open. */
export function Select({ className, onKeyDownCapture, ...rest }: ComponentProps<'select'>) {
  return (
    <select
      {...rest}
      className={cn('zq-field zq-select', className)}
      onKeyDownCapture={(event) => {
        onKeyDownCapture?.(event)
        if (event.key === 'Escape' && selectPickerIsOpen(event.currentTarget)) event.stopPropagation()
      }}
    />
  )
}
