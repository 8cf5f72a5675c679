/*
 * Shows a header button with the number of tasks at work and a warning mark, and opens the
 * activity panel below it. The activity is read here, also while the panel is closed, and passed
 * down, so button and panel tell the same numbers.
 */
import { counted } from '@orvenix/common/counted'
import { useRef, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { ActivityPanel } from './activity-panel.tsx'
import { useActivity } from './use-activity.ts'

/** Tells what is at work in the project while the user is elsewhere in it. */
export function ProjectActivity({ projectId }: { projectId: string }) {
  const activity = useActivity(projectId)
  const { busy, jobs, saved } = activity
  // The panel is mounted only while this is true, so its chosen tab, limit and error message start
  // afresh at each opening.
  const [isOpen, setIsOpen] = useState(false)
  // Also given to the panel as its opener, which is where the focus returns when it closes.
  const buttonRef = useRef<HTMLButtonElement>(null)
  // Undefined until the history has been read, which leaves the name as plain "Project activity".
  // After that it reads, say, "Project activity: 1 active, 1 need attention".
  const counts = saved.data && `: ${busy} active, ${jobs.attention.length} need attention`
  const name = `Project activity${counts ?? ''}`
  // The status text for screen readers has its span in place even when nothing is at work: changes
  // inside a live region that already exists are announced more dependably than a region that
  // appears together with its text.
  return (
    <div className="relative flex-none">
      <Tooltip text={name}>
        <Button
          ref={buttonRef}
          variant="ghost"
          size="sm"
          aria-label={name}
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          data-testid="project-activity"
          onClick={() => setIsOpen(!isOpen)}
        >
          <Icon name="activity" width={16} height={16} aria-hidden />
          <span className="max-[1100.01px]:sr-only">Activity</span>
          {/* Over the corners, so that the header stays as it is while tasks come and go. */}
          {jobs.attention.length > 0 && (
            <Icon name="warning" width={14} height={14} className="absolute -top-0.5 left-0 text-warning" aria-hidden />
          )}
          {busy > 0 && (
            <span className="absolute -top-1 left-[calc(100%-0.75rem)] flex rounded-full bg-panel">
              <Badge tone="accent">{busy}</Badge>
            </span>
          )}
        </Button>
      </Tooltip>
      <span role="status" className="sr-only">
        {busy > 0 && `${counted(busy, 'task')} at work`}
      </span>
      {isOpen && (
        <ActivityPanel
          projectId={projectId}
          activity={activity}
          openerRef={buttonRef}
          onClose={() => setIsOpen(false)}
        />
      )}
    </div>
  )
}
