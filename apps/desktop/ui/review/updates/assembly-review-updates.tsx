/*
 * Builds the review page of an assembly around one value, the scope, which is either ALL or the
 * sourceId of a board design. The scope decides the row, and the row is what useMemberFiles works
 * from. With a row the page shows MemberUpdates and folds the tiles away; without one it shows the
 * tiles alone. The select and the tiles both write the same scope. While the sources are being
 * read again, or could not be read, both are disabled. The state on show is also registered as a
 * surface, so that questions to the assistant can carry it along.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { FileEntry } from '@orvenix/model/projects'
import { useState } from 'react'
import { useProject } from '../../../data/accessors/projects.ts'
import { restoreAssemblySelection } from '../../../data/inspections/assembly.ts'
import { Disclosure } from '../../kit/disclosure.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { MemberUpdates } from './member-updates.tsx'
import { SourceTiles } from './source-tiles.tsx'
import { UpdatesPage } from './updates-page.tsx'
import { useBoardsInReview } from './use-boards-in-review.ts'
import { useMemberFiles } from './use-member-files.ts'

interface Props {
  projectId: string
  data: ProjectBoardSources
  /** The boards are being read again. */
  checking: boolean
  /** They couldn't be read the last time. */
  failed: boolean
  onRetry: () => void
}

const ALL = 'all'
/**
 * One shared array, so the fallback keeps its identity from render to render while the project has
 * no data yet.
 */
const NO_FILES: FileEntry[] = []

/** The updates of an assembly, for one of its board designs at a time. */
export function AssemblyReviewUpdates({ projectId, data, checking, failed, onRetry }: Props) {
  const unavailable = checking || failed
  const project = useProject(projectId)
  const boards = useBoardsInReview(projectId, data)
  const { rows, attention } = boards
  const [scope, setScope] = useScope(projectId, data, boards)
  // Undefined for ALL and also when there are no rows; both cases lead to the tiles instead of one
  // board.
  const row = rows.find(({ sourceId }) => sourceId === scope)
  const saved = useMemberFiles({ projectId, data, files: project.data?.files ?? NO_FILES, row, ...boards, unavailable })
  const { source, image, video } = saved

  // Rebuilt on each render from the values on show, and used twice: registered for the assistant
  // here, and passed to MemberUpdates for the questions asked there.
  const surface = {
    projectId,
    label: 'Review / Updates',
    priority: 10,
    details: JSON.stringify({
      scope,
      board: row?.board,
      source,
      previewStatus: row?.status,
      nativeSchematic: saved.hasSchematic,
      modelStatus: saved.model.status,
      checkStatus: saved.drc.status,
      savedImage: image ? { path: image.path, status: image.status } : null,
      video: video ? { path: video.path, state: video.state, status: video.status } : null,
      sourceCheckPending: unavailable,
      instruction:
        'Artifact source receipts and saved findings do not establish electrical parity or assembly compatibility.',
    }),
  }
  useAssistantSurface(surface)

  // Starts all four reads without waiting for any: the board sources through the parent, then the
  // project, the boards and the saved files of the row.
  const recheck = () => {
    onRetry()
    void project.refetch()
    boards.recheck()
    saved.recheck()
  }
  const tiles = <SourceTiles {...{ rows, attention }} disabled={unavailable} onChoose={setScope} />
  return (
    <UpdatesPage
      scope={
        <Select
          size="sm"
          aria-label="Review board scope"
          value={scope}
          disabled={unavailable}
          onChange={({ target }) => setScope(target.value)}
        >
          <option value={ALL}>All boards</option>
          {rows.map(({ sourceId, name }) => (
            <option key={sourceId} value={sourceId}>
              {name}
            </option>
          ))}
        </Select>
      }
      onRecheck={recheck}
      isRechecking={checking}
    >
      {failed && (
        <FeedbackNotice tone="error">
          Project sources could not be refreshed. Retry before choosing a board or updating an output.
        </FeedbackNotice>
      )}
      {row ? (
        <>
          <MemberUpdates
            key={row.sourceId}
            {...{ projectId, data, row, saved, surface, unavailable }}
            isCheckingDrawing={boards.drawings.get(row.sourceId)?.isFetching ?? false}
          />
          <Disclosure label="Project boards" icon="library" badge={`${rows.length} source designs`} className="px-0">
            {tiles}
          </Disclosure>
        </>
      ) : (
        <section aria-label="Design sources">
          <h2 className="text-base">Design sources</h2>
          <p className="mb-3 text-muted">Choose a board to review its sources, outputs and saved checks.</p>
          {tiles}
        </section>
      )}
    </UpdatesPage>
  )
}

/** The board on show, or all of them: at first the one that was open last, else the one that comes first. */
function useScope(
  projectId: string,
  data: ProjectBoardSources,
  { rows, isSettled }: Pick<ReturnType<typeof useBoardsInReview>, 'rows' | 'isSettled'>,
) {
  // Runs on mount only and reads the store without subscribing, so a board chosen elsewhere later
  // does not move the scope. It gives undefined when nothing can be restored.
  const [requested, request] = useState(() => {
    const saved = useUiStore.getState().assemblyBoardByProject[projectId]
    return restoreAssemblySelection(data, saved, 'review')?.sourceId
  })
  const isThere = requested === ALL || rows.some(({ sourceId }) => sourceId === requested)
  // A requested board that is no longer among the rows gives way to the first row with a board.
  // With display (no board) before sensor (has one) the result is sensor; if neither has one it is
  // display, and without rows undefined.
  const scope = isThere ? requested : (rows.find(({ board }) => board) ?? rows[0])?.sourceId
  // Another board may come first at any time. It must not take the place of the one that the user is reading about.
  if (isSettled && scope !== requested) request(scope)
  return [scope, request] as const
}
