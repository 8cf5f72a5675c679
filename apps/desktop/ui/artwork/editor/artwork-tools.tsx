/*
 * Lays out the side panel of the artwork editor: a head with the save status, then the notices,
 * the source image and the settings, and at the foot what saves and exports. The parts are tied
 * together by the workspace alone. They read its view store for themselves and call its methods,
 * so a change made in one part reaches the others through the store. Replacing, removing, saving
 * and exporting are each held back by conditions of their own, which should not be merged into one
 * flag.
 */
import { BOARD_ARTWORK_PATH } from '@orvenix/model/board-artwork'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import {
  type ArtworkProject,
  hasCertainBoard,
  isDraftSaved,
  isOccupied,
  isUnavailable,
} from '../workspace/artwork-state.ts'
import type { ArtworkWorkspace } from '../workspace/artwork-workspace.ts'
import { ArtworkNotice, DraftNotice } from './artwork-notices.tsx'
import { ArtworkSettings } from './artwork-settings.tsx'

interface Props {
  workspace: ArtworkWorkspace
  /** A file is held above the screen. */
  isOver: boolean
  onChooseImage: () => void
}

/** The image, how it becomes artwork, and what is done with that. */
export const ArtworkTools = ({ workspace, ...rest }: Props) => (
  <aside aria-label="Artwork tools" className="zq-artwork-tools zq-panel zq-float">
    <Head workspace={workspace} />
    <div className="zq-body grid content-start gap-4 pt-1">
      <DraftNotice workspace={workspace} />
      <ArtworkNotice workspace={workspace} />
      <SourceImage workspace={workspace} {...rest} />
      <ArtworkSettings workspace={workspace} />
    </div>
    <Actions workspace={workspace} />
  </aside>
)

function Head({ workspace: { projectId, view } }: Pick<Props, 'workspace'>) {
  // Can still be undefined while the project has not been read; the line below the title then says
  // "this project".
  const name = useStore(view, ({ project }) => project.name)
  // A saved draft wins over whatever saveStatus still says. The selector gives back a string, so
  // the many store changes of a drag redraw the head only when the text itself differs.
  const status = useStore(view, (state) => (isDraftSaved(state) ? 'Artwork saved to project' : state.saveStatus))
  return (
    <header className="zq-head">
      <div className="zq-lines py-1.5">
        <h2 className="text-base">Artwork tools</h2>
        <Tooltip text="Artwork belongs to this project’s root board. Chat selection does not change its owner.">
          <small className="truncate text-sm text-muted">
            {projectId === null ? 'Unassigned artwork draft' : `Project artwork · ${name ?? 'this project'}`}
          </small>
        </Tooltip>
      </div>
      {/* Changes with each step of a drag. What has to be heard has a notice of its own. */}
      <p role="status" aria-live="off" className="zq-hint max-w-36 pe-2 text-end">
        {status}
      </p>
    </header>
  )
}

function SourceImage({ workspace, isOver, onChooseImage }: Props) {
  const state = useStore(workspace.view)
  // sourceName can be null. basename then gets an empty string, and the tooltip gets undefined
  // instead of a text. Removing is held back by busy and by a state that is not yet hydrated,
  // while replacing goes by isOccupied.
  const { sourceName, sourceUrl, busy, hydrated } = state
  // `isOver || undefined` leaves the attribute out when nothing is held above. React would write a
  // plain false as data-over="false", and a style rule that asks only whether the attribute is
  // present would still apply.
  return (
    <div className="zq-artwork-source" data-over={isOver || undefined}>
      <div className="flex items-center gap-3">
        {/* Not decoded at once: for a large photo the page would stand still for seconds. */}
        <span className="zq-artwork-thumb">
          {sourceUrl ? (
            <img src={sourceUrl} alt="" draggable={false} decoding="async" />
          ) : (
            <Icon name="image" aria-hidden />
          )}
        </span>
        <div className="zq-lines">
          <Tooltip text={sourceName ?? undefined}>
            <b className="truncate font-medium">{basename(sourceName ?? '')}</b>
          </Tooltip>
          <small>or drag a picture here</small>
          <small className="whitespace-normal">PNG, JPG, WebP, GIF · up to 12 MB</small>
        </div>
      </div>
      <div className="grid grid-cols-2 gap-2">
        <Button size="sm" data-choose-image="" disabled={isOccupied(state)} onClick={onChooseImage}>
          <Icon name="image" width={16} height={16} aria-hidden />
          Replace image
        </Button>
        <Button size="sm" variant="ghost" disabled={busy || !hydrated} onClick={workspace.removeImage}>
          <Icon name="trash" width={16} height={16} aria-hidden />
          Remove image
        </Button>
      </div>
      <p className="zq-hint text-xs">Clears the saved artwork image. Board and color settings are kept.</p>
    </div>
  )
}

function Actions({ workspace }: Pick<Props, 'workspace'>) {
  const { projectId, view } = workspace
  const state = useStore(view)
  // A success note is drawn only if it is persistent and there is no error, so the two do not
  // stand side by side. colorMode changes the label of the download entry, but both labels call
  // the same downloadLocal.
  const { busy, colorMode, error, hydrated, note, project, restoreFailed } = state
  // Holds back saving and the three export entries alike. Showing the saved settings does not heed
  // it, as that only opens a file.
  const isOff = isUnavailable(state)
  // Saving asks for more than exporting: a hydrated state, no failed restore and, within a
  // project, a certain board. With projectId null the board test is skipped, so a draft without a
  // project can still be saved, and no reason is shown in the tooltip. "Save export in project" is
  // the reverse and needs a project. The UI store is read with getState at the click, so this part
  // does not redraw when that store changes.
  return (
    <footer className="grid gap-2">
      {!error && note?.persistent && (
        <FeedbackNotice tone="success" title={note.title} onDismiss={workspace.dismissNote}>
          {note.message}
        </FeedbackNotice>
      )}
      <div className="flex gap-2">
        <Tooltip text={projectId === null ? undefined : whyUnsavable(project)} className="flex-1">
          <Button
            variant="primary"
            size="sm"
            className="w-full"
            disabled={!hydrated || isOff || restoreFailed || (projectId !== null && !hasCertainBoard(project))}
            onClick={() => void workspace.saveDraft()}
          >
            {busy ? 'Saving…' : 'Save artwork'}
          </Button>
        </Tooltip>
        <WorkspaceMenu
          className="zq-artwork-export"
          align="end"
          label={
            <>
              Export and save
              <Icon name="chevronDown" width={14} height={14} aria-hidden />
            </>
          }
        >
          <button type="button" disabled={isOff} onClick={() => void workspace.downloadLocal()}>
            {colorMode === 'multicolor' ? 'Download color reference ZIP' : 'Download standalone art Gerbers'}
          </button>
          <button type="button" disabled={isOff} onClick={() => void workspace.newProject()}>
            Generate standalone art project
          </button>
          <button type="button" disabled={isOff || projectId === null} onClick={() => void workspace.saveExport()}>
            Save export in project
          </button>
          {projectId !== null && (
            <button type="button" onClick={() => useUiStore.getState().openProjectFile(BOARD_ARTWORK_PATH)}>
              Show saved artwork settings
            </button>
          )}
          <p className="zq-menu-caption">
            Applying artwork to an existing circuit is not available yet. Standalone generation creates PCB and
            fabrication files.
          </p>
        </WorkspaceMenu>
      </div>
      <p className="zq-hint text-xs">Save image and settings to this project.</p>
    </footer>
  )
}

/** What keeps artwork from being saved for longer than a moment. */
function whyUnsavable({ boardsFailed, isCheckingBoards, isSingleBoard }: ArtworkProject): string | undefined {
  // Comes first so that a failed reading is named as such and not taken for a project with several
  // boards. The text only explains: hasCertainBoard is what turns the button off, so a change to
  // one has to be matched in the other.
  if (boardsFailed) return 'The boards of this project could not be read.'
  // Nothing is said while the boards are still being checked, so the message about a single board
  // does not flash up before the answer is known.
  return isSingleBoard || isCheckingBoards ? undefined : 'Artwork can be saved in projects with a single board.'
}
