/*
 * Shows a project's boards with their declared connections and handles what the user selects among
 * them. Boards come from `data`, their layout from `scene`, and the selection belongs to the
 * caller: handlers capture a board against the current `data` and report it through `onSelect`,
 * after which the matching tools appear. Much of the code moves the keyboard focus along, to the
 * tools when they open and back to the map when they close. While the sources are being checked or
 * could not be refreshed, boards can be looked at but neither chosen nor opened.
 */
import { counted } from '@orvenix/common/counted'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { type KeyboardEvent, useMemo, useRef } from 'react'
import { useProject } from '../../../data/accessors/projects.ts'
import {
  type AssemblyNode,
  type AssemblyScene,
  assemblySelectionState,
  captureAssemblySelection,
  nextAssemblyReviewSelection,
  restoreAssemblySelection,
} from '../../../data/inspections/assembly.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { overviewBoardImages } from '../../widgets/board-images.ts'
import { ProjectViews } from '../summary/project-views.tsx'
import { NOT_ESTABLISHED } from './asking.ts'
import { type BoardFace, useFaces } from './board-faces.ts'
import { boardNote, sourcesToReview } from './board-notes.ts'
import { BoardTools } from './board-tools.tsx'
import { ContextTools } from './context-tools.tsx'
import { LinkTools } from './link-tools.tsx'
import type { MapCamera } from './map-camera.ts'
import { MapCanvas } from './map-canvas.tsx'
import { linkIsStale, type MapSelection, selectionSelector } from './map-selection.ts'
import { useSourceFacts } from './source-facts.ts'
import './map.css'

export interface AssemblyProps {
  projectId: string
  name: string
  /** The boards as they were read last. */
  data: ProjectBoardSources
  /** They are being read again. */
  checking: boolean
  /**
   * The refresh did not succeed. The boards in `data` stay on show, and the review button becomes
   * a retry.
   */
  failed: boolean
  onRetry: () => void
  /** Shown in place of a board, to choose one. */
  boardPicker?: boolean
}

interface Props extends AssemblyProps {
  /** As declared: where the boards lie is the device's own matter. */
  scene: AssemblyScene
  camera: MapCamera
  selection: MapSelection | null
  onSelect: (selection: MapSelection | null) => void
}

/** The boards of a project and their declared connections. It claims neither that they fit nor where they are installed. */
export function AssemblyMap(props: Props) {
  const { projectId, name, data, checking, failed, onRetry, boardPicker = false } = props
  const { scene, camera, selection, onSelect } = props
  // Guards every way to choose or open a board, as `data` may no longer match the project.
  const unavailable = checking || failed
  const saved = useUiStore((ui) => ui.assemblyBoardByProject[projectId])
  const hostRef = useRef<HTMLDivElement>(null)
  const headingRef = useRef<HTMLElement>(null)
  const inAreaActions = useToolbarSlot('data-area-toolbar-slot')

  const facts = useSourceFacts(projectId, data)
  const toReview = sourcesToReview(data, facts)
  const { data: project, isError: isUnread } = useProject(projectId)
  // Three states: a list once the project is read, null when reading failed without one, undefined
  // while it is pending.
  const files = project?.files ?? (isUnread ? null : undefined)
  // Keyed by source and not by board, so that instances of one design share their pictures.
  const images = useMemo(
    () =>
      new Map(
        data.sources.map(({ source }) => [
          source.id,
          overviewBoardImages(files ?? [], { sources: data.sources, sourceId: source.id }),
        ]),
      ),
    [files, data.sources],
  )
  const faces = useFaces(camera, data, () =>
    Object.fromEntries(
      scene.nodes.map((shown): [string, BoardFace] => {
        const { id, sourceId } = shown.instance
        // Null and undefined pass through as they are, which keeps "failed" and "pending" apart
        // from a source that has no pictures.
        const pictures = files && (images.get(sourceId) ?? [])
        return [
          id,
          { note: boardNote(shown, facts, pictures?.[0]), needsReview: toReview.includes(sourceId), images: pictures },
        ]
      }),
    ),
  )

  // The board as it was captured on selection; `node` is its counterpart in the current scene and
  // can be missing.
  const chosen = selection?.kind === 'board' ? selection.board : null
  const node = scene.nodes.find(({ instance }) => instance.id === chosen?.instanceId)
  // Looked up again on each render, so the tools close by themselves once the connection is no
  // longer in the scene.
  const link = selection?.kind === 'link' && scene.links.find(({ connection }) => connection.id === selection.id)
  // Null when no board is chosen, otherwise how the captured board stands against the current
  // `data`.
  const ownership = chosen && assemblySelectionState(data, chosen)

  // `JSON.stringify` drops undefined fields, so the details name a board or a connection only when
  // there is one.
  useAssistantSurface({
    projectId,
    priority: 10,
    label: link ? 'Overview · Connection' : node ? `Overview · ${node.instance.name}` : 'Project overview',
    details: JSON.stringify({
      board: chosen ?? undefined,
      selectedConnection: link ? link.connection : undefined,
      ownershipCheckPending: unavailable,
      ...NOT_ESTABLISHED,
    }),
  })

  // If the board cannot be captured, the same call clears the selection.
  const choose = ({ instance }: AssemblyNode) => {
    if (unavailable) return
    const board = captureAssemblySelection(data, instance.id)
    onSelect(board && { kind: 'board', board })
  }
  // Opens the board in the PCB tab. Ownership is checked right before the switch, and a project
  // that is no longer the active one must not change what the user sees.
  const open = ({ instance }: AssemblyNode) => {
    const board = captureAssemblySelection(data, instance.id)
    if (unavailable || !board || !isActiveProject(projectId)) return
    if (assemblySelectionState(data, board) !== 'owned') return
    const { setAssemblyBoard, setBoardTab } = useUiStore.getState()
    setAssemblyBoard(board)
    setBoardTab('pcb')
  }
  /** Once the tools of the selection are there, unless the user has gone elsewhere meanwhile. */
  const focusTools = (origin: Element, key: string, mayHaveGone = false) =>
    requestAnimationFrame(() => {
      const { activeElement, body } = document
      // The focus may move only if the user has not moved it. When the pressed control vanishes
      // along with its tools, the browser leaves the focus on the body; that counts as unmoved if
      // the caller expects it.
      const isStillThere = activeElement === origin || (mayHaveGone && !origin.isConnected && activeElement === body)
      const tools = hostRef.current?.querySelector<HTMLElement>('[data-context-selection]')
      // The key guards against a frame that comes too late: the tools on show may by then belong
      // to another selection.
      if (!isActiveProject(projectId) || !isStillThere || tools?.dataset['contextSelection'] !== key) return
      tools.querySelector<HTMLElement>(':is(button, summary):not(:disabled)')?.focus({ preventScroll: true })
    })
  // Closes the tools and returns the focus to the selected board or connection, or to the viewport
  // if that is not drawn. Without this a keyboard user would lose their place as the tools
  // disappear.
  const dismiss = () => {
    const selected = selection && hostRef.current?.querySelector<SVGGElement>(selectionSelector(selection))
    onSelect(null)
    const target = selected || hostRef.current?.querySelector<HTMLElement>('[data-assembly-viewport]')
    // Waits a frame so that the focus moves after the selection has been cleared.
    requestAnimationFrame(() => target?.focus({ preventScroll: true }))
  }
  // Goes to the board at one end of a connection: an available one opens, another is selected on
  // the map so that its tools can say more.
  const follow = (end: AssemblyNode, origin: Element) => {
    if (end.source?.status === 'available') return open(end)
    choose(end)
    // The link tools that hold `origin` give way to the board tools, hence `true`.
    focusTools(origin, `board:${end.instance.id}`, true)
  }
  // Needs no check of `unavailable`: the button is disabled during a check, and after a failure it
  // retries instead.
  const reviewNext = (origin: Element) => {
    const board = nextAssemblyReviewSelection(data, toReview, chosen)
    if (!board) return
    onSelect({ kind: 'board', board })
    // Brings the whole map into view, as the next board may lie outside it.
    camera.fit()
    focusTools(origin, `board:${board.instanceId}`)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !selection) return
    event.preventDefault()
    // Escape is used up here, so handlers further out do not act on it too.
    event.stopPropagation()
    dismiss()
  }

  const openMechanical = () => {
    if (!isActiveProject(projectId)) return
    const { setAssemblyBoard, setWorkspaceArea } = useUiStore.getState()
    // Only an owned board is handed over; otherwise the Mechanical area opens with the board that
    // the store already has.
    if (ownership === 'owned') setAssemblyBoard(chosen)
    setWorkspaceArea('mechanical')
  }
  // The null check comes first because `chosen!` relies on it. A stale selection does not count as
  // a place in the review.
  const isReviewing = ownership !== null && ownership !== 'stale' && toReview.includes(chosen!.sourceId)
  // With three sources to review and one of them selected, the button reads "Next source to review
  // · 3"; with only one left there is no next.
  const reviewLabel = toReview.length > 1 && isReviewing ? 'Next source to review' : 'Sources to review'
  return (
    <div
      ref={hostRef}
      data-testid="assembly-map"
      className="relative flex h-full flex-col overflow-clip"
      onKeyDown={onKeyDown}
    >
      {!boardPicker && (
        <ProjectViews
          views={[
            { label: 'Connections', current: true, onClick: () => camera.fit() },
            { label: 'Status', onClick: () => useUiStore.getState().setWorkspaceArea('status') },
            {
              label: '3D assembly',
              icon: 'cube',
              hint: 'Open the Mechanical workspace for assembly and enclosure',
              leadsTo: 'Open 3D assembly in Mechanical',
              disabled: unavailable,
              onClick: openMechanical,
            },
          ]}
        />
      )}
      {inAreaActions(
        (failed || toReview.length > 0) && (
          <div className="zq-float zq-toolbar">
            <Button
              variant="ghost"
              size="sm"
              className="text-warning"
              disabled={checking && !failed}
              onClick={({ currentTarget }) => (failed ? onRetry() : reviewNext(currentTarget))}
            >
              <Icon name="warning" width={16} height={16} aria-hidden />
              {failed ? 'Retry project refresh' : `${reviewLabel} · ${toReview.length}`}
            </Button>
          </div>
        ),
      )}
      <header
        ref={headingRef}
        className="zq-map-head pointer-events-none z-1 px-(--zq-canvas-gutter) pt-2 pb-4 text-sm text-muted"
      >
        <Tooltip text={name} className="pointer-events-auto">
          <h1 className="text-xl text-fg">{boardPicker ? 'Choose a board' : 'Project overview'}</h1>
        </Tooltip>
        <p>{countLine(data)}</p>
        <p>
          {failed
            ? 'Project refresh unavailable'
            : checking
              ? 'Checking project sources…'
              : 'Declared connections · compatibility unverified'}
        </p>
        {boardPicker && saved && !restoreAssemblySelection(data, saved) && (
          <p role="status" className="text-warning">
            Project definition changed or board unavailable. Select a board again.
          </p>
        )}
      </header>
      <MapCanvas
        {...{ projectId, failed, unavailable, camera, selection, faces }}
        boards={data}
        onChooseBoard={choose}
        onChooseLink={({ connection: { id } }) => onSelect({ kind: 'link', id, manifestSha256: data.manifestSha256 })}
        onDeselect={() => onSelect(null)}
        onKeySelect={(origin) => focusTools(origin, keyOf(origin))}
      />
      {selection && (node || link) && (
        <ContextTools
          {...{ selection, camera, headingRef }}
          label={link ? link.connection.name : node!.instance.name}
          onClose={dismiss}
        >
          {link ? (
            <LinkTools link={link} stale={linkIsStale(selection, data)} unavailable={unavailable} onFollow={follow} />
          ) : (
            <BoardTools
              {...{ unavailable }}
              boards={data}
              node={node!}
              selection={chosen!}
              ownership={ownership!}
              onOpen={() => open(node!)}
            />
          )}
        </ContextTools>
      )}
    </div>
  )
}

/**
 * Must build keys of the same form as the `board:` keys used above, because `focusTools` compares
 * them literally.
 */
const keyOf = (element: Element): string =>
  element.hasAttribute('data-assembly-node')
    ? `board:${element.getAttribute('data-assembly-node')}`
    : `link:${element.getAttribute('data-assembly-link')}`

/**
 * A project without an assembly counts as zero boards and connections, though its sources are
 * still counted.
 */
function countLine({ assembly, sources }: ProjectBoardSources): string {
  const boards = assembly?.instances.length ?? 0
  const connections = assembly?.connections.length ?? 0
  // Source designs are named only where their number differs: three boards from two sources add "2
  // source designs", three from three add nothing.
  return [
    counted(boards, 'board'),
    ...(sources.length === boards ? [] : [`${sources.length} source designs`]),
    counted(connections, 'connection'),
  ].join(' · ')
}
