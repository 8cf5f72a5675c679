import type { ReactNode } from 'react'
import { cn } from './cn.ts'

interface Props {
  title: ReactNode
  /** What the page is for, or how much it shows. */
  text?: ReactNode
  /** What can be done with all of it, at the right: small buttons, the main one last. */
  children?: ReactNode
  className?: string
}

/** The head of a page, in the same place on each. */
export const PageHead = ({ title, text, children, className }: Props) => (
  <header className={cn('flex flex-none flex-wrap items-end gap-x-4 gap-y-2', className)}>
    <div className="min-w-0 flex-[1_1_16rem]">
      <h1 className="text-xl">{title}</h1>
      {text && <div className="text-muted">{text}</div>}
    </div>
    <div className="flex min-w-0 flex-wrap items-center gap-2 empty:hidden">{children}</div>
  </header>
)
