import type { ReactNode, Ref } from 'react'
import { cn } from '../../kit/cn.ts'
import { PageHead } from '../../kit/page-head.tsx'

/** Where the checks show. */
export interface ChecksPlace {
  /** Over the board that they are about, in a dialog. */
  contextual?: boolean
  /** Called before they send the user elsewhere. */
  onNavigate?: (() => void) | undefined
}

interface Props {
  contextual: boolean
  title: string
  text: string
  /** What can be done with all of it, at the right. */
  actions?: ReactNode
  children: ReactNode
  ref?: Ref<HTMLDivElement>
}

/** As high as its place: the findings take what the rest leaves, and scroll by themselves. */
export const ChecksPage = ({ contextual, title, text, actions, children, ref }: Props) => (
  <div ref={ref} className={cn('flex h-full flex-col gap-3', contextual ? '@container' : 'zq-page')}>
    <PageHead title={title} text={text}>
      {actions}
    </PageHead>
    {children}
  </div>
)
