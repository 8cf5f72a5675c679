/*
 * Draws a project or an idea for home: a small picture, the title, badges for work that runs or
 * waits, and the day it was saved. The card puts this content into a button that opens the entry;
 * the content is exported as well, for buttons made elsewhere. The picture starts as a path chosen
 * from the project's files, becomes a blob URL, and gives way to an icon where there is none or it
 * fails to load. Renaming and deletion share one button, which words its title by whether the
 * entry is a draft.
 */
import { PCB_SVG_PATH } from '@orvenix/model/project-files'
import type { ProjectDetail, ProjectSummary } from '@orvenix/model/projects'
import { useState } from 'react'
import { useProjectBlobUrl } from '../../../data/accessors/project-blobs.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import { dayText } from '../../kit/times.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { Waits } from '../../kit/feedback/waits.tsx'
import { overviewBoardImages } from '../../widgets/board-images.ts'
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

/**
 * The rename button stands beside the opening button, not within it: HTML allows no button inside
 * another, and a click on it mustn't open the entry.
 */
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
  // When space is short, a list cuts the path and leaves the date whole. A card does the reverse:
  // "Project" or "Idea draft" keeps its width and the date is cut.
  const { project, title } = entry
  const { path, isDraft } = project
  // May come back empty, and then the whole "Saved" part is left out, with its dot.
  const saved = dayText(project.updatedAt)
  return (
    <>
      <Preview project={project} size={inList ? 'h-8 w-12' : 'h-11 w-16'} />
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
            {saved && ` · Saved ${saved}`}
          </span>
        </small>
      </span>
      <span className="flex flex-none items-center gap-1 text-sm text-muted">
        <span className={inList ? 'max-[1100.01px]:sr-only' : 'sr-only'}>Open</span>
        <Icon name="chevronRight" width={14} height={14} className={cn(!inList && 'max-[1100px]:hidden')} aria-hidden />
      </span>
    </>
  )
}

/** Home comes up at once: the drawing of a very large board would keep it busy for seconds. */
const MOST_BYTES = 2_000_000

/** An idea shows its newest sketch, a project its board. */
function Preview({ project: { id, isDraft }, size }: { project: ProjectSummary; size: string }) {
  // The selector narrows the project's details to one path. It is a function of the module, so its
  // identity stays the same between renders.
  const { data: picture } = useProject(id, pictureOf)
  // Null asks for no file: the details haven't arrived yet, or no file will do as a picture.
  const { url } = useProjectBlobUrl(id, picture ?? null)
  // Holds the URL that failed, not a mere flag. When the picture gets another URL the two differ,
  // and the new image is tried without any reset.
  const [failedUrl, setFailedUrl] = useState<string>()
  return (
    <span className={cn('grid flex-none place-items-center overflow-hidden rounded-md bg-panel-2 text-muted', size)}>
      {url && url !== failedUrl ? (
        <img
          src={url}
          alt=""
          className={cn('size-full', isDraft ? 'bg-(--zq-paper) object-cover' : 'object-contain')}
          onError={() => setFailedUrl(url)}
        />
      ) : (
        <Icon name={isDraft ? 'compose' : 'folder'} width={20} height={20} aria-hidden />
      )}
    </span>
  )
}

/**
 * Chooses the path for the preview, or undefined when nothing fits, which leaves the icon. For a
 * project the first overview image that isn't a schematic wins; failing that, the first file whose
 * path ends with the usual board drawing.
 */
function pictureOf({ files, isDraft }: ProjectDetail): string | undefined {
  // The limit itself still passes: 2,000,000 bytes are shown, 2,000,001 are not. Filtering comes
  // before the choice, so a smaller picture can take the place of one that is too large.
  const small = files.filter(({ size }) => size <= MOST_BYTES)
  // A draft stops here even without a sketch, as the index then yields undefined; it never falls
  // back to a board.
  if (isDraft) return projectSketchImagePaths(small)[0]
  const ofBoard = overviewBoardImages(small).find(({ kind }) => kind !== 'schematic')
  return (ofBoard ?? small.find(({ path }) => path.endsWith(`/${PCB_SVG_PATH}`)))?.path // in a product each board has its own
}

interface ActionProps {
  entry: WorkspaceEntry
  onClick: () => void
}

export const RenameButton = (props: ActionProps) => <ActionButton verb="Rename" icon="compose" {...props} />
export const RemoveButton = (props: ActionProps) => <ActionButton verb="Delete" icon="trash" {...props} />

/**
 * The title names only the kind, such as "Delete idea". The label adds the entry, as in "Delete
 * idea: Lamp", so a screen reader can tell the buttons of several entries apart.
 */
function ActionButton({ verb, icon, entry, onClick }: ActionProps & { verb: string; icon: IconName }) {
  const title = `${verb} ${entry.project.isDraft ? 'idea' : 'project'}`
  return (
    <IconButton title={title} aria-label={`${title}: ${entry.title}`} size="sm" onClick={onClick}>
      <Icon name={icon} width={14} height={14} className="text-muted" aria-hidden />
    </IconButton>
  )
}
