/*
 * Draws the start screen of the artwork tab in two sections, one for uploading an image and one
 * for the project's sketches. It keeps no state and reads no store itself: its own texts, rows and
 * buttons follow from the props. A click does nothing more than call the parent, which has to
 * bring in the image and then replace this screen.
 */
import { Button } from '../../kit/button.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { Icon } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { ArtworkInspiration } from './artwork-inspiration.tsx'

/**
 * An empty list of sketches can mean two things, and isRead tells them apart. Until the project
 * has been read only the icon is shown; after that the text says that there are none.
 */
interface Props {
  /**
   * Null when the artwork belongs to no project. The list is then left out even if sketches were
   * given, because the thumbnails need an id, and the text says at once that there are none,
   * without waiting for isRead.
   */
  projectId: string | null
  /** The paths of those to offer, in this order. */
  sketches: readonly string[]
  /** The project has told which there are. */
  isRead: boolean
  /**
   * Goes to the image button and to each sketch row. The retry button does not heed it, so a saved
   * artwork can be tried again while choosing is held back.
   */
  disabled: boolean
  /**
   * A restore is under way. It brings up the loading line and keeps the retry button from starting
   * a second one meanwhile.
   */
  restoring: boolean
  /**
   * Only asks for an image: no file passes through this screen.
   */
  onUpload: () => void
  /**
   * Gets the path just as it was listed, although the row shows only its basename. Two sketches
   * with the same name in different folders look alike in the list, and the tooltip with the full
   * path tells them apart.
   */
  onSketch: (path: string) => void
  /** After a restore that has failed. */
  onRetry?: (() => void) | undefined
}

/** What the artwork tab shows while there is no picture to work on. */
export const ArtworkStart = ({
  projectId,
  sketches,
  isRead,
  disabled,
  restoring,
  onUpload,
  onSketch,
  onRetry,
}: Props) => (
  <div className="zq-artwork-start">
    <header>
      <h1 className="text-xl">Artwork</h1>
      <p className="text-muted">
        Add a logo, drawing or photo to your board. Start with an image or a saved project sketch.
      </p>
    </header>
    <div className="zq-artwork-ways">
      <section aria-label="Upload artwork" className="zq-float flex flex-col gap-5 p-5">
        <ArtworkInspiration />
        <div className="grid justify-items-center gap-2 text-center">
          <h2 className="text-lg">Bring your artwork</h2>
          <p className="text-muted">Choose an image or drop it here.</p>
          <Button variant="primary" className="mt-1" data-choose-image="" disabled={disabled} onClick={onUpload}>
            <Icon name="plus" width={16} height={16} aria-hidden />
            Choose image
          </Button>
          <p className="zq-hint">PNG, JPG, WebP or GIF · up to 12 MB</p>
          {restoring && (
            <p role="status" className="zq-hint">
              Loading saved artwork…
            </p>
          )}
          {onRetry && (
            <Button size="sm" disabled={restoring} onClick={onRetry}>
              Retry saved artwork
            </Button>
          )}
        </div>
      </section>
      <section aria-label="Project sketches for artwork" className="zq-float flex min-h-0 flex-col p-5">
        <div className="flex items-center gap-2">
          <Icon name="compose" className="text-muted" aria-hidden />
          <h2 className="text-lg">Project sketches</h2>
          {sketches.length > 0 && <Badge tone="neutral">{sketches.length}</Badge>}
        </div>
        <p className="text-muted">Use a sketch already saved in this project.</p>
        {projectId !== null && sketches.length > 0 ? (
          <ul className="-mx-2 mt-3 min-h-0 flex-1 overflow-auto">
            {sketches.map((path) => (
              <li key={path}>
                <Tooltip text={path} className="flex">
                  <button
                    type="button"
                    className="zq-row py-1.5 disabled:opacity-40"
                    disabled={disabled}
                    onClick={() => onSketch(path)}
                  >
                    <Thumbnail projectId={projectId} path={path} />
                    <span className="zq-lines">
                      <b>{basename(path)}</b>
                      <small>Use as artwork</small>
                    </span>
                    <Icon name="plus" width={16} height={16} className="flex-none text-muted" aria-hidden />
                  </button>
                </Tooltip>
              </li>
            ))}
          </ul>
        ) : (
          <div className="grid flex-1 place-content-center justify-items-center gap-2 py-8 text-muted">
            <Icon name="compose" width={28} height={28} aria-hidden />
            {(projectId === null || isRead) && <p>No saved sketches yet.</p>}
          </div>
        )}
      </section>
    </div>
    <footer className="zq-hint flex items-center justify-center gap-2">
      <Icon name="shield" width={16} height={16} className="flex-none" aria-hidden />
      Adjust colors and placement after choosing an image. Saving artwork keeps your circuit files unchanged.
    </footer>
  </div>
)

/**
 * Takes projectId as a plain string, so the null check around the list has to stay. The alt text
 * is empty because the row names the sketch beside it. The box has a fixed size, which keeps the
 * rows from shifting when the icon stands in for the picture.
 */
const Thumbnail = ({ projectId, path }: { projectId: string; path: string }) => (
  <span className="grid h-12 w-16 flex-none place-items-center overflow-hidden rounded-md bg-bg text-muted">
    <ProjectImage
      projectId={projectId}
      path={path}
      alt=""
      className="h-12 w-16 rounded-none border-0 object-contain"
      fallback={<Icon name="image" aria-hidden />}
    />
  </span>
)
