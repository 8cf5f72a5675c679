/*
 * Shows the board art on a stage with a bar of tools above it, or a start screen when there is no
 * picture. What is drawn comes from the workspace's view store, and clicks go back through its set
 * or its methods, whose changes then redraw the parts that read them. The source image in gray
 * decides whether the bar is there, picture decides what fills the stage, and loading and
 * converting bring up the progress line.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import { Toolbar } from '../../kit/bars/toolbar.tsx'
import { isOccupied, isUnavailable, showPcbPreview } from '../workspace/artwork-state.ts'
import type { ArtworkWorkspace } from '../workspace/artwork-workspace.ts'
import { STYLE_LABELS } from './art-styles.ts'
import { ArtworkCanvas } from './artwork-canvas.tsx'
import { DraftNotice } from './artwork-notices.tsx'
import { ArtworkStart } from './artwork-start.tsx'
import { ArtSavedBoardPreview } from './art-saved-board-preview.tsx'

interface Props {
  workspace: ArtworkWorkspace
  /** A file is held above the screen. */
  isOver: boolean
  onChooseImage: () => void
}

/** The board as it would be made, or what to begin with. */
export function ArtworkPreview({ workspace, isOver, onChooseImage }: Props) {
  const { projectId, view } = workspace
  const hasImage = useStore(view, ({ gray }) => gray !== null)
  const hasPreview = useStore(view, ({ picture }) => picture !== null)
  const isLoading = useStore(view, ({ loading }) => loading)
  const isConverting = useStore(view, ({ converting }) => converting)
  // The selector is handed over whole, so this value causes a redraw only when its answer changes.
  // It is not enough by itself: the PCB view also needs a projectId, and without one the canvas is
  // shown.
  const isOnPcb = useStore(view, showPcbPreview)
  // While work goes on, a picture that is already there stays on the stage under the progress
  // line. Without a picture the start screen is held back, so it does not flash up before the
  // image has been read.
  const isWorking = isLoading || isConverting
  return (
    <section aria-label="Board art preview" aria-busy={isWorking} className="zq-artwork-preview">
      {hasImage && <Tools workspace={workspace} />}
      <div className="zq-artwork-stage" data-over={isOver || undefined}>
        {hasPreview ? (
          isOnPcb && projectId !== null ? (
            <ArtSavedBoardPreview workspace={workspace} projectId={projectId} />
          ) : (
            <ArtworkCanvas workspace={workspace} />
          )
        ) : (
          !isWorking && <Start workspace={workspace} onChooseImage={onChooseImage} />
        )}
        {isWorking && (
          <p role="status" aria-live="off" className="zq-artwork-progress zq-late">
            <Spinner aria-hidden />
            {isLoading ? 'Reading image…' : 'Updating preview…'}
          </p>
        )}
        {isOver && <p className="zq-artwork-drop">Drop image to preview</p>}
      </div>
    </section>
  )
}

/**
 * The ids exist only for the segment: Tools turns 'pcb' into savedBoardPreview true and 'canvas'
 * into false. `as const` keeps them as literal types instead of plain strings.
 */
const VIEWS = [
  { id: 'canvas', label: 'Artwork canvas' },
  { id: 'pcb', label: 'Preview on PCB' },
] as const

function Tools({ workspace }: Pick<Props, 'workspace'>) {
  // Subscribes to the whole state, as isUnavailable asks for all of it, so the bar redraws with
  // every change in the store.
  const state = useStore(workspace.view)
  const { outline, widthMm, heightMm, colorMode, style, placing, project, savedBoardPreview, exportingImage } = state
  const { set } = workspace
  // A circle is told by its width alone: 80 reads "Ø 80 mm", while a rectangle of 80 by 50 reads
  // "80 × 50 mm".
  const size = outline === 'circle' ? `Ø ${widthMm} mm` : `${widthMm} × ${heightMm} mm`
  return (
    <div className="zq-artwork-bar">
      {state.picture !== null && (
        <Toolbar
          label="Preview tools"
          className="zq-float"
          groups={[
            [
              {
                label: placing ? 'Finish placing' : 'Place artwork',
                icon: 'move',
                pressed: placing,
                // Flips the value this render has seen. The label and the pressed state follow
                // from the same flag, so they cannot disagree.
                onClick: () => set({ placing: !placing }),
              },
            ],
          ]}
        >
          {project.existingBoard && project.isSingleBoard && (
            <Segment
              label="Preview"
              options={VIEWS}
              value={savedBoardPreview ? 'pcb' : 'canvas'}
              onChange={(view) => set({ savedBoardPreview: view === 'pcb' })}
            />
          )}
        </Toolbar>
      )}
      <span className="zq-artwork-size">
        {size} · {colorMode === 'multicolor' ? 'Color halftone' : STYLE_LABELS[style]}
      </span>
      <div className="zq-float zq-toolbar">
        <Button
          variant="ghost"
          size="sm"
          aria-label="Download finished board as PNG"
          disabled={isUnavailable(state)}
          onClick={() => void workspace.downloadImage()}
        >
          <Icon name="export" width={16} height={16} aria-hidden />
          {exportingImage ? 'Exporting…' : 'Download PNG'}
        </Button>
      </div>
    </div>
  )
}

function Start({ workspace, onChooseImage }: Pick<Props, 'workspace' | 'onChooseImage'>) {
  const state = useStore(workspace.view)
  // A project.name that is still undefined means the project has not been read, so an empty list
  // of sketches does not yet say that there are none. restoreFailed decides whether a retry is
  // passed on at all; with undefined, ArtworkStart leaves its button out.
  const { error, gray, loading, project, restoreFailed } = state
  // This screen can also come up with a source image present, when no picture has been made from
  // it. The draft and error notices are then left out here.
  return (
    <div className="zq-artwork-beginning">
      {!gray && (
        <>
          <DraftNotice workspace={workspace} />
          {error && (
            <FeedbackNotice tone="error" title="Could not open artwork">
              {error}
            </FeedbackNotice>
          )}
        </>
      )}
      <ArtworkStart
        projectId={workspace.projectId}
        sketches={project.sketches}
        isRead={project.name !== undefined}
        disabled={isOccupied(state)}
        restoring={loading}
        onUpload={onChooseImage}
        onSketch={(path) => void workspace.onSketch(path)}
        onRetry={restoreFailed ? workspace.retryRestore : undefined}
      />
    </div>
  )
}
