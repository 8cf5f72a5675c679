import type { ProjectSummary } from '@orvenix/model/projects'
import { useProject } from '../../../data/accessors/projects.ts'
import { IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import { dayText } from '../../kit/times.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { Waits } from '../../kit/feedback/waits.tsx'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { projectSketchImagePaths } from '../sketches/sketch-files.ts'
import { openEntry } from './open-entry.ts'
import type { WorkspaceEntry } from './workspace-entries.ts'

interface Props {
  entry: WorkspaceEntry
  /** How many jobs and agents are at work in it. */
  running: number
  /** How many of their requests wait for the user. */
  waiting: number
}

interface CardProps extends Props {
  /** Absent while there is no way to rename it. */
  onRename: (() => void) | undefined
}

export function SavedWorkspaceCard({ entry, running, waiting, onRename }: CardProps) {
  return (
    <div className="zq-card flex items-center gap-1 pr-2" data-testid={`saved-workspace-${entry.project.id}`}>
      <button
        type="button"
        className="flex min-w-0 flex-1 items-center gap-3 rounded-lg p-3 pr-1 text-start focus-visible:-outline-offset-2"
        onClick={() => openEntry(entry)}
      >
        <SavedWorkspace entry={entry} running={running} waiting={waiting} />
      </button>
      {onRename && <RenameButton entry={entry} onClick={onRename} />}
    </div>
  )
}

/** What is told of a project or an idea on the button that opens it. In a list of all the path tells them apart. */
export function SavedWorkspace({ entry, running, waiting, inList = false }: Props & { inList?: boolean }) {
  const { project, title } = entry
  const { path, isDraft } = project
  return (
    <>
      <Preview project={project} size={inList ? 'size-8' : 'size-11 max-[1100px]:size-8'} />
      <span className="zq-lines">
        <span className="flex items-center gap-2">
          <Tooltip cut text={title} className="block min-w-0 truncate font-medium">
            {title}
          </Tooltip>
          {isDraft && <Badge>Draft</Badge>}
          {running > 0 && <Badge tone="accent">{running} running</Badge>}
          {waiting > 0 && <Waits count={waiting} />}
        </span>
        <small className="flex">
          <Tooltip text={path} cut={inList} className={cn('block truncate', inList ? 'zq-ref min-w-0' : 'flex-none')}>
            {inList ? path : isDraft ? 'Idea draft' : 'Project'}
          </Tooltip>
          <span className={cn('whitespace-pre', inList ? 'flex-none' : 'overflow-hidden text-ellipsis')}>
            {` · Saved ${dayText(project.updatedAt)}`}
          </span>
        </small>
      </span>
      <span className="flex flex-none items-center gap-1 text-sm text-muted">
        <span className="max-[1100.01px]:sr-only">Open</span>
        <Icon name="chevronRight" width={14} height={14} className={cn(!inList && 'max-[1100px]:hidden')} aria-hidden />
      </span>
    </>
  )
}

/** An idea shows its newest sketch. */
function Preview({ project: { id, isDraft }, size }: { project: ProjectSummary; size: string }) {
  const { data: idea } = useProject(isDraft ? id : null)
  const sketch = idea && projectSketchImagePaths(idea.files)[0]
  const icon = (
    <span className={cn('grid flex-none place-items-center rounded-md bg-panel-2 text-muted', size)}>
      <Icon name={isDraft ? 'compose' : 'folder'} width={20} height={20} aria-hidden />
    </span>
  )
  if (!sketch) return icon
  return (
    <ProjectImage
      projectId={id}
      path={sketch}
      alt=""
      className={cn('flex-none rounded-md object-cover', size)}
      fallback={icon}
    />
  )
}

interface ActionProps {
  entry: WorkspaceEntry
  onClick: () => void
}

export const RenameButton = (props: ActionProps) => <ActionButton verb="Rename" icon="compose" {...props} />
export const RemoveButton = (props: ActionProps) => <ActionButton verb="Delete" icon="trash" {...props} />

function ActionButton({ verb, icon, entry, onClick }: ActionProps & { verb: string; icon: IconName }) {
  const title = `${verb} ${entry.project.isDraft ? 'idea' : 'project'}`
  return (
    <IconButton title={title} aria-label={`${title}: ${entry.title}`} size="sm" onClick={onClick}>
      <Icon name={icon} width={14} height={14} className="text-muted" aria-hidden />
    </IconButton>
  )
}
