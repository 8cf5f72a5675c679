/*
 * Shows one opened board with its saved PCB drawing, schematic or other previews, and decides what
 * may be done with it. The board as it was opened is compared with the sources read last; the
 * result, together with the revision of the saved drawing, switches queries, editing and warnings
 * on or off. The store's tab and the local `native` flag choose the view, while a pinned finding
 * or a comment to reveal brings up the drawing. Status and finding card are built here and handed
 * to the drawing, or shown by the fallback when the saved file cannot be drawn.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { messageOf } from '@orvenix/common/message-of'
import { directoryPrefix } from '@orvenix/common/project-paths'
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useStore } from 'zustand'
import { useProjectText } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { type AssemblySelection, assemblySelectionState } from '../../../data/inspections/assembly.ts'
import { useAssemblyBoardInspection, usePcbPreviewRevision } from '../../../data/inspections/inspections.ts'
import { AutomaticPreviewStatus } from '../../drawings/embed/automatic-preview-status.tsx'
import { BoardPreview } from '../../drawings/embed/board-preview.tsx'
import { partEditView } from '../../drawings/positioning/part-edit.ts'
import { type DrawingBox, parseSvgViewBox } from '../../drawings/viewer/svg-geometry.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { BoardOutline } from '../../kit/pictures.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { BOARD_SCREENS } from '../../state/board-views.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { NOT_ESTABLISHED } from '../map/asking.ts'
import { AssemblyPcbDrawing } from './assembly-pcb-drawing.tsx'
import { AssemblySchematicPreview } from './assembly-schematic-preview.tsx'
import { boardSize, sourceNote } from './board-facts.ts'
import { DetailControls } from './detail-controls.tsx'
import { MemberFinding } from './member-finding.tsx'
import { usePinnedFinding } from './pinned-finding.ts'

/** A board of the project, as it was declared when it was opened. */
export interface OpenedBoard {
  /**
   * Includes the instance and the manifest hash of that time, by which a later declaration can be
   * told apart.
   */
  selection: AssemblySelection
  directory: string
  /**
   * Used only when the current sources no longer place the board in the same project directory;
   * null means there is no drawing to load.
   */
  previewPath: string | null
  instanceName: string
  sourceName: string
}

interface Props {
  projectId: string
  detail: OpenedBoard
  /** The boards as they were read last. */
  current: ProjectBoardSources
  /**
   * The sources are being read again, so editing and the queries pause, though the board stays on
   * the screen.
   */
  checking: boolean
  failed: boolean
  onBack: () => void
}

/** One board of several, in place of their map. It can only be looked at once the project is declared otherwise. */
export function AssemblyBoardDetail({ projectId, detail, current, checking, failed, onBack }: Props) {
  const { selection, directory, instanceName, sourceName } = detail
  const { sourceId, manifestSha256 } = selection
  // Names the source without the instance: instances that share a source are inspected and edited
  // as one board.
  const board = { sourceId, manifestSha256 }
  const boardRef = { projectId, directory, selection: board }
  const edit = partEditView(useCore().baseUrl, { projectId, board })
  /** Without the revision: declared anew, the same board stays on the screen with what is being done there. */
  const boardKey = `${projectId}/${sourceId}/${directory}`
  // Ownership compares the selection from the time of opening with the declaration read last.
  // `enabled` further needs that reading to be finished and successful, and `canEdit` needs a
  // project whose sources are edited by tools that name them.
  const owned = assemblySelectionState(current, selection) === 'owned'
  const enabled = owned && !checking && !failed
  const canEdit = enabled && current.editing === 'explicit-source-tools'
  const row = current.sources.find(({ source }) => source.id === sourceId)
  // The current row's preview path is taken only if the source still lies in the directory that
  // was opened. Otherwise the path could belong to other files under the same source id, so the
  // one remembered from opening is kept.
  const isWhereItWas = owned && row?.source.location === 'project' && row.source.directory === directory
  const previewPath = isWhereItWas ? (row.previewPath ?? null) : detail.previewPath

  const preview = useProjectText(projectId, previewPath)
  // Asked only when there is a saved drawing to compare and the ownership is settled.
  const revision = usePcbPreviewRevision(projectId, { directory, enabled: enabled && previewPath !== null })
  const inspection = useAssemblyBoardInspection(projectId, board, { enabled })
  // Two degrees of trust in the drawing. `wasCurrent` holds through a new check of the sources, so
  // the positioning tools don't vanish each time one runs. `isCurrent` also needs that check to be
  // over and the revision to pass `certain`; the pinned finding relies on this stricter one.
  const wasCurrent = owned && !failed && revision.data === 'matches-source' && !revision.isError
  const isCurrent = wasCurrent && !checking && certain(revision) !== undefined

  // The last text that was loaded stays on show, whereas the finding below gets the drawing only
  // if `certain` lets it through.
  const svg = preview.data ?? null
  const { finding, ready } = usePinnedFinding({
    selection,
    boards: current,
    prefix: directoryPrefix(directory),
    svg: certain(preview) ?? null,
    isCurrent,
  })

  const tab = useUiStore((ui) => ui.boardTab)
  // Selects a plain boolean rather than the comment, so other changes to the comment don't render
  // the board again. It must be a PCB comment of this project and this source.
  const reveals = useUiStore(
    ({ commentToReveal: comment }) =>
      comment?.projectId === projectId && comment.view === 'pcb' && comment.board?.sourceId === sourceId,
  )
  // Begins with the drawing if a part is in the middle of a move, as the edit state is held
  // outside this component; otherwise the move would be hidden after a remount.
  const [native, setNative] = useState(() => edit.getState().move !== null)
  // It stays when the comment has been found, and when the finding is closed, as by a click on its part.
  if ((reveals || finding) && !native) setNative(true)
  // The 3D and schematic tabs win over `native`, a finding and a comment: the flag may be set
  // while the drawing is hidden, and the drawing returns with the tab.
  const showsDrawing = tab !== '3d' && tab !== 'schematic' && (finding !== null || reveals || native)

  useAssistantSurface({
    projectId,
    priority: tab === 'schematic' ? 5 : 10, // the schematic tells more: which of its sheets is on show
    label: `Board · ${instanceName}`,
    details: JSON.stringify({
      board: selection,
      source: directory,
      ownershipCheckPending: checking || failed,
      ...NOT_ESTABLISHED,
    }),
  })

  // Held while a change is being applied. Until it ends, Escape leaves the finding open.
  const busy = useStore(edit, (state) => state.busy === 'apply')
  const [checksOpen, setChecksOpen] = useState(false)
  const { checks: Checks } = BOARD_SCREENS
  const headingRef = useRef<HTMLHeadingElement>(null)
  // Opening a board replaces the map, and with it the element that had the focus. The heading
  // takes the focus if it was lost, but not for a project that is in the background.
  useEffect(
    () => focusIfLost(() => (isActiveProject(projectId) ? headingRef.current : null)),
    [projectId, selection.instanceId, sourceId, manifestSha256],
  )

  const dismissFinding = () => useUiStore.getState().dismissAssemblyFinding()
  // Handles Escape only while a finding is open and nothing is being applied; otherwise the event
  // goes on to the outer handlers. Stopping it keeps one key press from closing the finding and
  // something around it as well.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !finding || busy) return
    event.preventDefault()
    event.stopPropagation()
    // Looked up before the finding is dismissed, since `currentTarget` is set only while the event
    // is being handled and the focus is restored through a callback.
    const drawing = event.currentTarget.querySelector<HTMLElement>('.zq-svg-host')
    dismissFinding()
    focusIfLost(() => drawing) // it may have been in the finding's card
  }
  // A function rather than an element, because the card needs the box the drawing shows at that
  // moment. The fallback without a drawing calls it with null. With no finding this is null and
  // nothing is laid over the drawing.
  const findingCard =
    finding &&
    ((box: DrawingBox | null) => (
      <MemberFinding
        {...{ finding, ready, box, instanceName, directory, busy }}
        visible={showsDrawing}
        onOpenChecks={() => setChecksOpen(true)}
      />
    ))

  // Asks for the PCB tab as well, since the flag alone shows nothing while the 3D or schematic tab
  // is open.
  const showDrawing = (isNative: boolean) => {
    setNative(isNative)
    useUiStore.getState().setWorkspaceTab('pcb')
  }
  const note = sourceNote({
    owned,
    sourcesFailed: failed,
    state: revision.data,
    checking: revision.isFetching || checking,
    failed: revision.isError,
    exists: previewPath !== null,
  })
  // Either the declaration has changed or it could not be read. The note is then repeated above
  // the other views, because the status itself is visible only with the drawing.
  const isUncertain = !owned || failed
  // Built once for two places: over the drawing, or above the fallback. The board's size is left
  // out when the sources failed or no longer match, even if an earlier inspection still has data.
  const status = (
    <Status
      isWarning={isUncertain || revision.data === 'source-changed' || revision.data === 'artifact-changed'}
      note={note}
    >
      {owned && <AutomaticPreviewStatus kind="pcb" board={boardRef} enabled={enabled} foreground={showsDrawing} />}
      {inspection.isFetching ? (
        <span role="status">Inspecting native source…</span>
      ) : inspection.isError ? (
        <Tooltip text={messageOf(inspection.error)}>
          <Button variant="ghost" size="sm" disabled={!enabled} onClick={() => void inspection.refetch()}>
            Could not inspect source · Retry
          </Button>
        </Tooltip>
      ) : (
        owned && !failed && inspection.data && <span>{boardSize(inspection.data)}</span>
      )}
    </Status>
  )
  // Counts the instances made from this source, this one included, so the footer speaks of sharing
  // only from two upwards. Without an assembly the count is 0.
  const sharing = current.assembly?.instances.filter((instance) => instance.sourceId === sourceId).length ?? 0
  // `boardKey` remounts the views for another source or directory but not for a new manifest. In
  // place of a drawing with a readable viewBox come, in this order, a load error without data,
  // loading, the file as a plain image, and the notice that the PCB is being prepared. Loading
  // counts only if there is a path.
  return (
    <section
      aria-label={instanceName}
      data-testid="assembly-board"
      className="relative flex h-full flex-col"
      onKeyDown={onKeyDown}
    >
      <h2 ref={headingRef} tabIndex={-1} className="sr-only">
        {instanceName}
      </h2>
      <DetailControls
        {...{ projectId, selection, current, enabled, busy, instanceName, native, onBack }}
        onToggleNative={() => showDrawing(!native)}
        onOpenChecks={() => setChecksOpen(true)}
      />
      {Checks && <Checks key={boardKey} projectId={projectId} open={checksOpen} onClose={() => setChecksOpen(false)} />}
      {isUncertain && !showsDrawing && (
        // Nothing can be done with the board now, whichever view of it is shown.
        <p role="status" className="zq-status px-(--zq-canvas-gutter) pb-2" data-tone="warning">
          {note}
        </p>
      )}
      <div className="relative min-h-0 flex-1">
        {/* Also while another view is shown: the saved drawing is kept up to date. */}
        <div inert={!showsDrawing} className={cn('absolute inset-0 flex flex-col', !showsDrawing && 'invisible')}>
          {svg !== null && parseSvgViewBox(svg) ? (
            <AssemblyPcbDrawing
              key={boardKey}
              {...{ projectId, board, directory, svg }}
              status={status}
              canSelect={canEdit}
              canPosition={wasCurrent && current.editing === 'explicit-source-tools'}
              finding={findingCard}
              onDismissFinding={dismissFinding}
              onShowPreview={() => showDrawing(false)}
              visible={showsDrawing}
            />
          ) : (
            <>
              <div className="px-(--zq-canvas-gutter) pb-2">{status}</div>
              {findingCard && <div className="relative min-h-52 flex-none">{findingCard(null)}</div>}
              <div className="min-h-0 flex-1">
                {preview.isError && !preview.data ? (
                  <LoadError title="Could not load this board’s saved preview" onRetry={() => void preview.refetch()} />
                ) : previewPath !== null && preview.isPending ? (
                  <Loading />
                ) : svg !== null && previewPath !== null ? (
                  <figure className="grid h-full place-content-center gap-2 p-(--zq-canvas-gutter) text-center">
                    <ProjectImage projectId={projectId} path={previewPath} alt={`${instanceName} saved PCB preview`} />
                    <figcaption className="zq-hint">Saved preview · drawing coordinates unverified</figcaption>
                  </figure>
                ) : (
                  <EmptyState
                    icon={<BoardOutline />}
                    title="Preparing this board’s PCB…"
                    action={<AutomaticPreviewStatus kind="pcb" board={boardRef} enabled={enabled} />}
                  />
                )}
              </div>
            </>
          )}
        </div>
        {tab === 'schematic' ? (
          <AssemblySchematicPreview key={boardKey} {...{ projectId, selection, enabled }} data={current} />
        ) : (
          !showsDrawing && (
            <BoardPreview
              key={boardKey}
              board={boardRef}
              enabled={enabled}
              mode={tab === '3d' || tab === 'layers' ? tab : 'pcb'}
              onShowDrawing={canEdit ? () => showDrawing(true) : undefined}
            />
          )
        )}
      </div>
      <footer className="pointer-events-none flex-none ps-(--zq-canvas-gutter) pe-(--zq-assistant-room) pb-1.5 text-sm text-muted min-[1280px]:absolute min-[1280px]:bottom-9 min-[1280px]:left-1/2 min-[1280px]:-translate-x-1/2 min-[1280px]:p-0">
        Source: {sourceName}
        {owned && sharing > 1 && ` · Shared by ${sharing} boards`} · Schematic, connection and fit checks unverified
      </footer>
    </section>
  )
}

const Status = ({ note, isWarning, children }: { note: string; isWarning: boolean; children: ReactNode }) => (
  <div className="ml-auto flex min-w-0 flex-wrap items-center gap-x-4 text-sm text-muted">
    <span role="status" className="zq-status" data-tone={isWarning ? 'warning' : undefined}>
      {note}
    </span>
    {children}
  </div>
)
