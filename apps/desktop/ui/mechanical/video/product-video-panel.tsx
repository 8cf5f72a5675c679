/*
 * Lays out the model's download, the form or the progress of a video, and the best result there is
 * to show. Nearly all state comes from the parent and goes back through callbacks; what is kept
 * here is whether the section with the form is open. The flags for making, exporting and
 * downloading together decide what can be pressed. While a video is made, its progress takes the
 * form's place and a poster or the model takes that of the saved video.
 */
import type { FileEntry } from '@orvenix/model/projects'
import { type ReactNode, type RefObject, useRef, useState } from 'react'
import type { ProjectJobRow } from '../../../data/accessors/jobs.ts'
import { formatBytes } from '../../kit/byte-size.ts'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { fileAppearance } from '../../widgets/file-appearance.ts'
import { useFocusReturn } from '../../kit/focus/use-focus-return.ts'
import { Toolbar } from '../../kit/bars/toolbar.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { ProjectVideo } from '../../widgets/project-video.tsx'
import { VideoSourceStatus } from '../embed/video-source-status.tsx'
import { MakingVideo } from './making-video.tsx'
import { pickPreview, type ProductVideoForm } from './video.ts'
import { VideoForm } from './video-form.tsx'

interface Props {
  projectId: string
  heading: ReactNode
  /** The board's 3D model. */
  glb: FileEntry | undefined
  /**
   * May hold empty files: those get no download button and don't count as a saved video.
   */
  videos: FileEntry[]
  /**
   * Shown where no video can be, which includes the time in which a new one is made.
   */
  poster: FileEntry | undefined
  form: ProductVideoForm
  onForm: (form: ProductVideoForm) => void
  /**
   * Like making, this blocks downloads and the start of a video. Its own status line gives way
   * while a video is made.
   */
  exporting: boolean
  making: boolean
  /** What is known of the making. */
  videoJob: ProjectJobRow | undefined
  /** There is a saved PCB to make a video from. */
  canGenerate: boolean
  /**
   * Chooses the words where nothing can be generated: that sources are being checked, or that a
   * PCB has to be verified first.
   */
  checkingSources: boolean
  /** Whether it is known what runs already. */
  activityReady: boolean
  activityStatus: ReactNode
  modelStatus: ReactNode
  /** Stands where there is neither video nor poster. */
  modelPreview?: ReactNode
  /**
   * Follows the words “Exporting model…” in the status line.
   */
  exportNote: string | undefined
  exportError: string | null
  makeError: string | null
  /** Whether the user has made one here just now. */
  hasMade: boolean
  /**
   * Without it, the toolbar offers the download alone.
   */
  onPreviewGlb?: (() => void) | undefined
  /** The file that is being downloaded. */
  downloading: string | null
  /**
   * Takes the path of the model as well as those of the videos; the same path comes back in
   * `downloading` to mark its button.
   */
  onDownload: (path: string) => void
  onOpenVideoFile: (path: string) => void
  onMakeVideo: () => void
}

/** As large as the window allows without scrolling. */
const PICTURE = 'max-h-[max(18rem,calc(100vh-23rem))]'

/** The board's model and its product video: made, played and taken away. */
export function ProductVideoPanel(props: Props) {
  const { projectId, glb, videos, exporting, making, canGenerate, activityReady, downloading, onDownload } = props
  // A single download disables the buttons of all the others, too.
  const isBusy = downloading !== null || exporting || making
  const saved = videos.filter(({ size }) => size > 0)
  // As long as it isn't known what runs already, the form stays unready, or a second video could
  // be started beside the first.
  const isReady = canGenerate && activityReady && !making && !exporting

  const inBar = useToolbarSlot('data-area-toolbar-slot')
  const hasVideo = saved.length > 0
  // The section starts open where there is no video yet. hasVideo is kept beside isOpen to tell
  // when it changes.
  const [setup, setSetup] = useState({ hasVideo, isOpen: !hasVideo })
  // Set while rendering, so the section never appears in its outdated state. When the first video
  // arrives, false meets true and the section closes; the stored value is then true as well, which
  // ends the repetition. What the user opens or closes afterwards lasts until hasVideo changes
  // again. While a video is made, the section is open whatever is stored here.
  if (setup.hasVideo !== hasVideo) setSetup({ hasVideo, isOpen: !hasVideo })
  // The summary stays mounted while the steps below it are exchanged, so it can take the focus.
  const summaryRef = useRef<HTMLElement>(null)

  return (
    <div className="flex items-start gap-6 @max-3xl:flex-col">
      {inBar(
        glb && (
          <Toolbar
            label="Board model"
            className="zq-float"
            groups={[
              [
                ...(props.onPreviewGlb
                  ? [{ label: 'View model', icon: 'cube', onClick: props.onPreviewGlb } as const]
                  : []),
                {
                  label: downloading === glb.path ? 'Downloading…' : 'Download GLB',
                  icon: 'download',
                  disabled: isBusy,
                  onClick: () => onDownload(glb.path),
                },
              ],
            ]}
          />
        ),
      )}
      <div className="grid w-80 flex-none gap-3 @max-3xl:w-full">
        {props.heading}
        <div className="grid justify-items-start gap-1 text-sm text-muted">
          {glb ? (
            <span className="zq-ref">{`${glb.path} · ${formatBytes(glb.size)}`}</span>
          ) : (
            'Making a video also creates its board model.'
          )}
          {props.modelStatus}
        </div>
        {!canGenerate && !making && !exporting && (
          <p role="status">
            {props.checkingSources
              ? 'Checking saved PCB sources…'
              : 'Verify a saved PCB in Board before generating a model or video.'}
          </p>
        )}
        {props.activityStatus}
        {props.exportError && <ErrorNotice error={props.exportError} />}
        {props.makeError && <ErrorNotice error={props.makeError} />}
        <details
          className="rounded-lg border border-border bg-panel [&>summary]:border-0"
          open={setup.isOpen || making}
          onToggle={({ currentTarget: { open } }) => setSetup({ hasVideo, isOpen: open })}
        >
          <DisclosureSummary ref={summaryRef} icon="play" label="Make a product video" />
          <Step key={String(making)} headRef={summaryRef}>
            {making ? (
              <MakingVideo job={props.videoJob} />
            ) : (
              <VideoForm form={props.form} onForm={props.onForm} isReady={isReady} onMakeVideo={props.onMakeVideo} />
            )}
          </Step>
        </details>
        {/* Below the form, which stays where it is. */}
        {exporting && !making && <p role="status">Exporting model… {props.exportNote}</p>}
        {props.hasMade && !making && <p role="status">Video saved in this project’s outputs.</p>}
      </div>
      <div className="grid min-w-0 flex-1 gap-3 @max-3xl:w-full">{result()}</div>
    </div>
  )

  // The first that exists is shown: a video, the poster, the model, or a hint on how to begin.
  function result() {
    // During the making no saved video is played, since its files may be about to be replaced.
    const video = making ? null : pickPreview(videos)
    if (video) {
      return (
        // As wide as the picture.
        <div className="grid w-fit max-w-full gap-3">
          <VideoSourceStatus projectId={projectId} path={video.path} />
          <ProjectVideo key={video.path} projectId={projectId} path={video.path} className={PICTURE} />
          <p className="zq-ref text-sm text-muted">
            {saved.map(({ path, size }) => `${basename(path)} (${formatBytes(size)})`).join(' · ')}
          </p>
          <div role="group" aria-label="Download saved video formats" className="flex flex-wrap gap-2">
            {saved.map(({ path }) => (
              <Button key={path} size="sm" disabled={isBusy} onClick={() => onDownload(path)}>
                {downloading === path ? 'Downloading…' : `Download ${fileAppearance(path).label}`}
              </Button>
            ))}
            <Button variant="ghost" size="sm" onClick={() => props.onOpenVideoFile(video.path)}>
              Show exported file
            </Button>
          </div>
        </div>
      )
    }
    // While a new video is made, this picture is still that of an earlier one, and its caption
    // says so.
    if (props.poster) {
      return (
        <figure>
          <figcaption className="pb-2 font-semibold">{making ? 'Previous saved poster' : 'Poster'}</figcaption>
          <ProjectImage projectId={projectId} path={props.poster.path} className={PICTURE} />
        </figure>
      )
    }
    if (props.modelPreview) {
      return (
        <section
          aria-label="Saved board model reference"
          className="relative h-[calc(100vh-15rem)] min-h-72 overflow-hidden rounded-lg border border-border [--zq-canvas-gutter:8px]"
        >
          {props.modelPreview}
        </section>
      )
    }
    return (
      <p className="text-muted">
        <b className="block text-fg">Your saved video appears here</b>
        Open Make a product video to choose its motion and duration. Save an MP4, WebM or GIF for review.
      </p>
    )
  }
}

/** When the next step comes, the focus goes to their common head. */
function Step({ headRef, children }: { headRef: RefObject<HTMLElement | null>; children: ReactNode }) {
  // The parent's key changes with `making`, from "false" to "true" and back, so each step is
  // mounted anew instead of being updated. The hook thus sees the old content go, along with any
  // focus inside it.
  const ref = useRef<HTMLDivElement>(null)
  useFocusReturn(ref, { openerRef: headRef })
  return <div ref={ref}>{children}</div>
}
