/*
 * Shows how far a video job has come and lets it be stopped. The job row gives the start,
 * progress, note and id, and a failed request to cancel is shown below.
 */
import { useState } from 'react'
import { type ProjectJobRow, useCancelJob } from '../../../data/accessors/jobs.ts'
import { Progress } from '../../kit/feedback/progress.tsx'
import { ErrorNotice } from '../../widgets/error-notice.tsx'

/** Stands in the place of the form while a video is made. Its job is known a moment later. */
export function MakingVideo({ job }: { job: ProjectJobRow | undefined }) {
  // React calls Date.now once, when this appears, so the clock has a steady start until the job
  // brings its own.
  const [shownAt] = useState(Date.now)
  // Without a job there is no id to cancel, so no way to stop is offered. An accepted request
  // still counts as stopping.
  const cancel = useCancelJob()
  return (
    <div className="grid gap-3 p-3 pt-0">
      <Progress
        label="Making video…"
        startedAt={job?.startedAt ? Date.parse(job.startedAt) : shownAt}
        progress={job?.progress ?? undefined}
        onStop={job && (() => cancel.mutate(job.id))}
        isStopping={cancel.isPending || cancel.data?.ok}
      >
        {job?.note}
      </Progress>
      <p className="text-muted">
        The video is being encoded. Playback and downloads return when the export finishes. You can follow or cancel it
        in Project activity.
      </p>
      {cancel.error && <ErrorNotice error={cancel.error} />}
    </div>
  )
}
