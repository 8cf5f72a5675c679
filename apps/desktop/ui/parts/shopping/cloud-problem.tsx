import { useCloudStatus } from '../../../data/accessors/cloud.ts'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'

/** Stands over what the cloud held last while there is no way to it, and goes by itself. */
export function CloudProblem({ className = '' }: { className?: string }) {
  const { available, error } = useCloudStatus().data ?? {}
  if (!available || !error) return null
  return (
    <FeedbackNotice tone="warning" title="You see what was there last" className={className}>
      Changes can be saved as soon as there is a way to the cloud again. What you have typed stays.
      <p className="wrap-anywhere">{error}</p>
    </FeedbackNotice>
  )
}
