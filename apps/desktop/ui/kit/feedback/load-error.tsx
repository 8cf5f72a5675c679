import { Button } from '../button.tsx'
import { EmptyState } from './empty-state.tsx'

interface Props {
  title: string
  /** What is wrong, where it is known and another try alone won't help. */
  reason?: string | undefined
  onRetry: () => void
}

export function LoadError({ title, reason, onRetry }: Props) {
  return (
    <EmptyState title={title} action={<Button onClick={onRetry}>Try again</Button>}>
      <span role="alert" className="whitespace-pre-line">
        {reason ?? 'We couldn’t load this content. Check the connection and try again.'}
      </span>
    </EmptyState>
  )
}
