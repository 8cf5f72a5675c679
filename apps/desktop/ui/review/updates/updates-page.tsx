import { type ReactNode, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spoken } from '../../kit/feedback/spoken.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { ReviewScope } from './widgets.tsx'

interface Props {
  /** The board or boards that it is about. */
  scope: ReactNode
  /** What can be done with all of it, at the right. */
  actions?: ReactNode
  onRecheck: () => void
  isRechecking?: boolean
  children: ReactNode
}

/** What both reviews of updates have in common: of one board, and of an assembly. */
export function UpdatesPage({ scope, actions, onRecheck, isRechecking = false, children }: Props) {
  const [hasRechecked, setRechecked] = useState(false)
  return (
    <div data-testid="review-updates" className="zq-page grid min-h-full content-start gap-4">
      <ReviewScope>{scope}</ReviewScope>
      <PageHead title="Review updates" text="Review your design sources and choose which saved outputs to update.">
        {actions}
        <Button
          variant="ghost"
          size="sm"
          disabled={isRechecking}
          onClick={() => {
            setRechecked(true)
            onRecheck()
          }}
        >
          <Icon name="refresh" width={16} height={16} aria-hidden />
          Recheck sources
        </Button>
        <Spoken>{hasRechecked && !isRechecking ? 'Sources rechecked' : ''}</Spoken>
      </PageHead>
      {children}
    </div>
  )
}
