import type { ListedPartLink } from '@orvenix/model/board-workspace'
import type { ReactNode } from 'react'
import { cn } from '../../kit/cn.ts'

const COLOURS: Record<ListedPartLink['state'], string> = {
  current: 'text-muted',
  'needs-review': 'text-warning',
  missing: 'text-danger',
}

/** What is said of how a saved connection stands, in its colour. */
export function LinkState({ state, children }: { state: ListedPartLink['state']; children: ReactNode }) {
  return <small className={cn('text-sm whitespace-normal', COLOURS[state])}>{children}</small>
}
