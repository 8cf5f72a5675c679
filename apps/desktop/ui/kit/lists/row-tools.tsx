import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { cn } from '../cn.ts'

/** Lets Tab reach the controls in an element, or pass them by. */
export function useInnerStops<Box extends HTMLElement>(areStops: boolean) {
  const boxRef = useRef<Box>(null)
  useLayoutEffect(() => {
    const controls = boxRef.current?.querySelectorAll<HTMLElement>('button, a[href], input, select, textarea')
    for (const control of controls ?? []) control.tabIndex = areStops ? 0 : -1
  })
  return boxRef
}

/** The small buttons at the end of a row. Tab reaches them only from their row, or a long list had hundreds of stops. */
export function RowTools({ isStop, className, ...rest }: ComponentProps<'div'> & { isStop: boolean }) {
  const boxRef = useInnerStops<HTMLDivElement>(isStop)
  return <div {...rest} ref={boxRef} className={cn('zq-row-tools', className)} />
}
