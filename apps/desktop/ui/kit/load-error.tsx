/*
 * Shows a failed load as an empty state with an alert text and a button that calls `onRetry`.
 */
import { Button } from './button.tsx'
import { EmptyState } from './empty-state.tsx'

export function LoadError({ title, onRetry }: { title: string; onRetry: () => void }) {
  return (
    <EmptyState title={title} action={<Button onClick={onRetry}>Try again</Button>}>
      <span role="alert">We couldn’t load this content. Check the connection and try again.</span>
    </EmptyState>
  )
}
