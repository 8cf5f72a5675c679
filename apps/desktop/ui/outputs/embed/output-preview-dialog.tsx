/*
 * Shows one saved picture, video or model in a dialog and tells the assistant what is being looked
 * at. The kind picks the viewer and the status line above it; models also get notes on their
 * export. Both header actions close the dialog, one to open the file in the project and the other
 * to put a question about it to the assistant.
 */
import { BOARD_MODEL_PATH } from '@orvenix/model/project-files'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { Icon } from '../../kit/icon.tsx'
import { BoardModelExportDetails } from '../../mechanical/embed/board-model-export-details.tsx'
import { ModelCanvas } from '../../mechanical/embed/model-canvas.tsx'
import { VideoSourceStatus } from '../../mechanical/embed/video-source-status.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { ProjectVideo } from '../../widgets/project-video.tsx'
import { MemberModelExportDetails } from '../library/member-model-notes.tsx'
import { outputName } from '../library/output-texts.ts'
import type { SavedOutput } from '../saved/saved-outputs.ts'

interface Props {
  projectId: string
  /**
   * Narrowed to the three kinds that the dialog can draw, so the last branch of the viewer can
   * take whatever is neither a model nor an image as a video.
   */
  output: Pick<SavedOutput, 'path' | 'sourceId' | 'sourceName'> & {
    kind: 'images' | 'videos' | 'models'
  }
  /** Whether it still fits its sources, as the caller knows it. */
  status: string
  /** Somebody should look at it. */
  warning?: boolean
  onClose: () => void
}

/** One saved picture, video or model, large. */
export function OutputPreviewDialog({ projectId, output, status, warning = false, onClose }: Props) {
  const { path, kind } = output
  const name = basename(path)
  // One object serves both the registration below and the question in `ask`, so the two describe
  // the same output. The details are a JSON string and carry `status` for videos too, where the
  // dialog itself shows `VideoSourceStatus` instead.
  const surface = {
    projectId,
    label: `Output preview · ${name}`,
    priority: 40,
    details: JSON.stringify({
      view: 'Saved output preview',
      preview: { ...output, status },
      instruction:
        'Inspect the saved file and its recorded inputs. Output freshness does not establish electrical checks or physical compatibility.',
    }),
  }
  useAssistantSurface(surface)

  const showFile = () => {
    // The file is opened through the shared UI store, which takes only a path and no project. With
    // another project active, the click does nothing and the dialog stays open.
    if (!isActiveProject(projectId)) return
    onClose()
    // Read through `getState` because this runs in a click handler: the dialog needn't render
    // again when the store changes.
    useUiStore.getState().openProjectFile(path)
  }
  const ask = () => {
    const question = `Help me review ${name}. Explain what it shows and whether its saved inputs need attention.`
    askAboutSurface(surface, question)
    onClose()
  }

  return (
    <Dialog
      open
      title={outputName(output)}
      className="w-wide"
      onClose={onClose}
      headerActions={
        <>
          <Button variant="ghost" size="sm" onClick={showFile}>
            <Icon name="folderOpen" width={16} height={16} aria-hidden />
            Show file
          </Button>
          <Button variant="ghost" size="sm" onClick={ask}>
            <Icon name="sparkles" width={16} height={16} aria-hidden />
            Ask about this output
          </Button>
        </>
      }
    >
      <div className="grid gap-3" data-testid="output-preview">
        {kind === 'videos' ? (
          <VideoSourceStatus projectId={projectId} path={path} />
        ) : (
          <p role="status" className={cn('text-sm text-muted', warning && 'font-semibold text-warning')}>
            {status}
          </p>
        )}
        {kind === 'models' && <ModelNotes projectId={projectId} output={output} />}
        {kind === 'models' ? (
          <div className="h-[60vh] [--zq-canvas-gutter:8px]">
            <ModelCanvas projectId={projectId} path={path} />
          </div>
        ) : kind === 'images' ? (
          <ProjectImage
            projectId={projectId}
            path={path}
            alt={name}
            className="mx-auto max-h-[70vh] max-w-full"
            retryable
          />
        ) : (
          <ProjectVideo projectId={projectId} path={path} className="max-h-[70vh]" />
        )}
      </div>
    </Dialog>
  )
}

/** What the model of a board lacks, where that can be told. */
function ModelNotes({ projectId, output: { path, sourceId } }: Pick<Props, 'projectId' | 'output'>) {
  // An output with a source gets the notes of that source, whatever its path; this has to come
  // before the comparison with the board's own path.
  if (sourceId) return <MemberModelExportDetails {...{ projectId, sourceId, path }} />
  // For a model at another path this is false, which React renders as nothing.
  return path === BOARD_MODEL_PATH && <BoardModelExportDetails projectId={projectId} />
}
