/*
 * Lets the user choose a view of a board, shows the picture saved for it and has it made again.
 * The view and the board give one file path, and that path decides whether there is a picture,
 * whose receipt is checked and what the main button is called. Making one runs the render tool,
 * then reads the project and the receipt again. The same facts are given to the assistant, so a
 * question about the image comes with its context.
 */
import { PCB_PATH } from '@orvenix/model/project-files'
import { useState } from 'react'
import { boardArguments, boardPath } from '../../../data/connection/board-ref.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { useOutputRevisions } from '../../../data/inspections/inspections.ts'
import { outputInputsNeedReview, outputRevisionLabel } from '../../../data/inspections/output-revisions.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Icon } from '../../kit/icon.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import { Status } from '../../kit/feedback/status.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject, type OutputSource, useOutputSource } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { SourceSelect } from '../../widgets/source-select.tsx'
import { useBoardRender } from './board-render.ts'

/**
 * The id is used twice: as the `view` argument of the tool and as the file name, so `top` belongs
 * to `renders/top.png`. Changing one breaks the link to pictures already saved.
 */
const VIEWS = [
  { id: 'top', label: 'Top' },
  { id: 'bottom', label: 'Bottom' },
  { id: 'perspective', label: 'Perspective' },
  { id: 'side', label: 'Side' },
] as const

type View = (typeof VIEWS)[number]['id']

const QUESTION = 'Help me create a useful board image from the selected source and explain any missing inputs.'

/** Makes pictures of a board, and shows the one that is there. */
export function BoardImageOutput({ projectId, onAsk }: { projectId: string; onAsk: () => void }) {
  const [view, setView] = useState<View>('top')
  const project = useProject(projectId)
  const source = useOutputSource(projectId)
  const { busy, failure, render } = useBoardRender()
  const { sources, row, board } = source
  const files = project.data?.files ?? []
  // False for all paths while the project is loading, which also keeps rendering disabled.
  const has = (path: string) => files.some((file) => file.path === path)

  const path = boardPath(board, `renders/${view}.png`)
  const isPresent = has(path)
  // Rendering needs both a source that is ready and its PCB among the saved files.
  const isReady = source.ready && has(boardPath(board, PCB_PATH))
  // Without a picture there is nothing to check: the list is empty and `receipt` below is
  // undefined.
  const targets = isPresent ? [{ path, board }] : []
  const [receipt] = useOutputRevisions(projectId, targets, { enabled: isReady })
  const status = imageStatus(sources.isFetching, isReady, receipt)

  // Describes what is on screen at this render, including a failure, and serves both the standing
  // registration and the question button.
  const surface = {
    projectId,
    label: 'Render board image',
    priority: 50,
    details: JSON.stringify({
      view,
      board: board.selection,
      source: row?.source,
      sourceReady: isReady,
      path,
      savedImagePresent: isPresent,
      imageStatus: status,
      error: failure,
    }),
  }
  useAssistantSurface(surface)

  const makeImage = async () => {
    // Repeats the conditions of the button and adds the active project, which the button does not
    // look at.
    if (!isReady || busy || !isActiveProject(projectId)) return
    // Only a chosen board of an assembly carries the expected hash; otherwise the spread below
    // adds nothing.
    const member = board.selection && { expectedSourceSha256: row?.pcbSha256 }
    // A falsy result means that no picture was made. The files are then not read again, the
    // earlier picture stays, and `failure` tells why.
    if (!(await render('render_board', { ...boardArguments(board), view, ...member }))) return
    // The file list comes first, because a new picture is shown only once its path is in it.
    await project.refetch()
    // This is the receipt from the render in which the click happened. For a first picture it is
    // undefined and skipped; the hook asks for it once the file is listed.
    await receipt?.refetch()
  }

  return (
    <div className="grid gap-3" data-testid="board-image-output">
      <div className="flex items-start gap-3">
        <p className="flex-1 text-muted">
          Create an image from a saved PCB. Missing component models may affect its appearance.
        </p>
        <Button
          variant="ghost"
          size="sm"
          onClick={() => {
            // The question is set with its surface before the parent is told, so it is already
            // there when `onAsk` runs.
            askAboutSurface(surface, QUESTION)
            onAsk()
          }}
        >
          <Icon name="sparkles" width={16} height={16} aria-hidden />
          Ask about this image
        </Button>
      </div>
      <div className="flex flex-wrap items-center gap-3">
        <Segment
          label="Image view"
          options={VIEWS.map((option) => ({ ...option, disabled: busy }))}
          value={view}
          onChange={setView}
        />
        {source.assembly && (
          <SourceSelect
            aria-label="Board source for image"
            size="sm"
            sources={source.data?.sources ?? []}
            value={source.sourceId}
            disabled={busy || sources.isFetching}
            onChoose={source.choose}
          />
        )}
      </div>
      {sources.isError ? (
        <LoadError title="Could not check board sources" onRetry={() => void sources.refetch()} />
      ) : (
        <>
          {isPresent ? (
            <>
              <ProjectImage
                projectId={projectId}
                path={path}
                alt={`${view} board image`}
                className="w-full"
                retryable
              />
              <Status state={outputInputsNeedReview(receipt?.data) ? 'outdated' : 'changed'}>{status}</Status>
            </>
          ) : (
            <div className="zq-thumb aspect-4/3 rounded-md border border-border">
              <EmptyState icon={busy || sources.isFetching ? <Spinner /> : 'image'}>
                {!busy && !sources.isFetching && emptyText(isReady)}
              </EmptyState>
            </div>
          )}
          {source.assembly && !isReady && row?.status === 'available' && <ChooseAgain source={source} busy={busy} />}
          <div className="flex flex-wrap items-center justify-end gap-2">
            <span className="zq-ref min-w-0 flex-1 truncate text-muted">{path}</span>
            {isPresent && <Button onClick={() => useUiStore.getState().openProjectFile(path)}>Open saved file</Button>}
            <Button
              variant="primary"
              disabled={!isReady || busy}
              data-testid="render-image"
              onClick={() => void makeImage()}
            >
              {busy && <Spinner aria-hidden />}
              {busy ? 'Rendering…' : isPresent ? 'Update image' : 'Render image'}
            </Button>
          </div>
          {failure && <ErrorNotice error={failure} />}
        </>
      )}
    </div>
  )
}

/**
 * Shown only when neither a render nor a source check is running; the spinner stands alone until
 * then.
 */
const emptyText = (isReady: boolean) =>
  isReady ? 'Choose a view, then render the image.' : 'Select an available board with a saved KiCad PCB.'

/**
 * Words the status under a saved picture, from the most basic doubt to the recorded result. Each
 * case relies on the ones before it, so their order must stay.
 */
function imageStatus(
  isFetching: boolean,
  isReady: boolean,
  receipt: ReturnType<typeof useOutputRevisions>[number] | undefined,
): string {
  if (isFetching) return 'Checking board source…'
  // Must come before the receipt is looked at: its query is disabled while the source is not
  // ready, and a pending query would read as a check that goes on without end.
  if (!isReady) return 'Source ownership unverified · Saved image'
  // No receipt, a first check and a repeated one all read as checking, so an earlier result is not
  // shown as current.
  if (!receipt || receipt.isFetching || receipt.isPending) return 'Checking recorded image inputs…'
  return receipt.isError ? 'Image source check unavailable' : outputRevisionLabel(receipt.data)
}

/** For a board that was chosen before the assembly changed. */
function ChooseAgain({ source: { sourceId, choose }, busy }: { source: OutputSource; busy: boolean }) {
  // Chooses the id that is already chosen; without an id the click does nothing.
  return (
    <Button className="justify-self-start" disabled={busy} onClick={() => sourceId && choose(sourceId)}>
      Select source again
    </Button>
  )
}
