/*
 * Joins two lookups, the project and its share settings, into one standing, and lets shareFace
 * decide what the button says. The button only displays that face and reports the click. Without
 * an icon, which is the case while loading, it shows a spinner.
 */
import { useProject } from '../../../data/accessors/projects.ts'
import { useProjectShareSettings } from '../../../data/accessors/project-share.ts'
import { errorPayload } from '../../../data/connection/error-help.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { shareFace } from './share-face.ts'

/** Says whom the project is shared with, and leads to where that is decided. */
export function ShareButton({ projectId, onClick }: { projectId: string; onClick: () => void }) {
  // Until the project has loaded its data is undefined, so it counts as no contribution and the
  // face may still change to "Publish".
  const project = useProject(projectId)
  const share = useProjectShareSettings(projectId)
  const { state, name, tooltip, text, icon } = shareFace({
    isContribution: project.data?.manifest.contributionSource !== undefined,
    visibility: share.data?.visibility,
    failure: share.error && errorPayload(share.error),
  })
  // Only these two states get the accent. A contribution doesn't, though its label speaks of a
  // shared copy.
  const isShared = state === 'unlisted' || state === 'restricted'
  return (
    <Tooltip text={tooltip}>
      <Button
        size="sm"
        className={cn(isShared && 'text-accent')}
        aria-label={name}
        aria-haspopup="dialog"
        data-visibility={state}
        data-testid="share-project"
        onClick={onClick}
      >
        {icon ? <Icon name={icon} width={16} height={16} aria-hidden /> : <Spinner aria-hidden />}
        <span className="max-[600px]:hidden">{text}</span>
      </Button>
    </Tooltip>
  )
}
