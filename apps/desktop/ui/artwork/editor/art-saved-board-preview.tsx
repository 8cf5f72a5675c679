/*
 * Shows the artwork as an overlay on the project's saved PCB drawing and offers a retry for what
 * failed. One hook gathers the lookups about the board and condenses them into facts, which change
 * only when the lookups have come to rest. The component turns those facts and the current artwork
 * into a status, a list of actions and the decision whether the overlay is drawn. Moving or
 * fitting the artwork goes through the workspace, whose store then renders everything anew.
 */
import { messageOf } from '@orvenix/common/message-of'
import { PCB_SVG_PATH } from '@orvenix/model/project-files'
import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useBoardSources, useProjectText } from '../../../data/accessors/projects.ts'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { usePcbOutline, usePcbPreviewRevision } from '../../../data/inspections/inspections.ts'
import { pcbSvgHasNativeCoordinates } from '../../../data/inspections/pcb-inspection.ts'
import type { OutlineBounds } from '../../../data/inspections/pcb-outline.ts'
import { useLivePreview } from '../../../data/previews/live-preview.ts'
import { SvgViewer } from '../../drawings/embed/svg-viewer.tsx'
import type { DrawingBox } from '../../drawings/viewer/svg-geometry.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { SURROUND_MM } from '@orvenix/model/artwork/preview-layers'
import { isOccupied } from '../workspace/artwork-state.ts'
import type { ArtworkWorkspace } from '../workspace/artwork-workspace.ts'
import { ArtPlacementOverlay } from './art-placement-overlay.tsx'
import { savedBoardStatus } from './saved-board-status.ts'

interface Props {
  workspace: ArtworkWorkspace
  projectId: string
}

/** The artwork as a proposal over the saved drawing of the project's board, which stays as it is. */
export function ArtSavedBoardPreview({ workspace, projectId }: Props) {
  const state = useStore(workspace.view)
  const { layers, widthMm, heightMm, marks, overlayUrl } = state
  const board = useSavedBoard(projectId)
  const { sources, drawing, outline, receipt, live, svg } = board
  // The order of these three checks matters. An unreadable drawing gets a retry, a pending one a
  // loading sign, and whatever is left without a text counts as a drawing still to be made. Below
  // them svg is a string.
  if (isUnreadable(drawing)) {
    return <LoadError title="Could not open the saved PCB preview" onRetry={() => void drawing.refetch()} />
  }
  if (drawing.isPending) return <Loading />
  if (svg === null) {
    return (
      <EmptyState
        title="Preparing saved PCB preview…"
        action={live.error ? <Button onClick={live.retry}>Retry preview</Button> : <Spinner />}
      >
        The artwork draft is kept. A verified PCB drawing is needed to preview its position on the circuit.
        {live.error && (
          <span role="alert" className="block text-danger">
            {messageOf(live.error)}
          </span>
        )}
      </EmptyState>
    )
  }

  // True for silkscreen alone: silk together with copper gives false, and so does an empty list.
  const silkOnly = layers.length === 1 && layers[0] === 'silk'
  // The facts may be held over from before the latest lookups, but size, layers and marks are
  // those of this render, so a resize shows in the status at once.
  const { text, isPlaced, fit } = savedBoardStatus({ ...board.facts, silkOnly, widthMm, heightMm, marks })
  const { bounds } = board.facts
  // A valid position is not enough, as the overlay picture may not exist yet. The hint, the
  // overlay and the tone of the status all go by this one flag, so they agree.
  const isShown = isPlaced && overlayUrl !== null
  // Conditions that do not hold leave a falsy entry, which the filter at the end drops. The order
  // here is that of the buttons, and the labels serve as their keys, so they must differ.
  const actions = [
    sources.isError && { label: 'Retry source check', onClick: () => void sources.refetch() },
    live.error && { label: 'Retry preview', disabled: live.updating, onClick: live.retry },
    fit && {
      label: 'Fit artwork to PCB',
      disabled: isOccupied(state) || state.converting,
      onClick: () => workspace.fitToPcb(fit.widthMm, fit.heightMm),
    },
    outline.isError && { label: 'Retry boundary check', onClick: () => void outline.refetch() },
    receipt.isError && { label: 'Retry preview check', onClick: () => void receipt.refetch() },
  ].filter((action) => !!action)
  return (
    <section aria-label="Artwork preview on saved PCB" className="zq-artwork-pcb">
      <div className="zq-artwork-pcb-status zq-float">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <p role="status" className="zq-status" data-tone={isShown && marks > 0 ? undefined : 'warning'}>
            {text}
          </p>
          {actions.map(({ label, ...action }) => (
            <Button key={label} size="sm" {...action}>
              {label}
            </Button>
          ))}
        </div>
        {isShown && bounds && (
          <p className="zq-hint text-xs">
            Amber marks are a proposal. Artwork positions start at the PCB bounds ({bounds.minX}, {bounds.minY} mm).
            Clearances and electrical checks are separate.
          </p>
        )}
        {live.error && (
          <p role="alert" className="zq-hint">
            {messageOf(live.error)}
          </p>
        )}
      </div>
      <SvgViewer
        svg={svg}
        viewKey={`${projectId}:artwork-pcb`}
        overlay={(box) =>
          isShown && bounds && box && <ProposedArtwork {...{ workspace, box, bounds }} picture={overlayUrl} />
        }
      />
    </section>
  )
}

interface ProposalProps {
  workspace: ArtworkWorkspace
  /** That of the drawing, in millimetres of the board. */
  box: DrawingBox
  /**
   * Only the minimum corner is used, as the place of the artwork's top left; the size comes from
   * the artwork itself.
   */
  bounds: OutlineBounds
  picture: string
}

/**
 * The outer viewBox repeats the drawing's box, so one unit is one millimetre of the board. With
 * bounds starting at 100, 50 and an artwork of 40 × 30 mm, the image covers 100 to 140 across and
 * 50 to 80 down. The inner svg has no viewBox and keeps that scale; it starts one surround further
 * out and is two surrounds larger, which gives the handles the same frame as on the artwork
 * canvas.
 */
function ProposedArtwork({ workspace, box, bounds: { minX, minY }, picture }: ProposalProps) {
  const state = useStore(workspace.view)
  const { widthMm, heightMm, placing, resolvedPlacement } = state
  return (
    <svg
      data-canvas-tools=""
      viewBox={`${box.x} ${box.y} ${box.width} ${box.height}`}
      className="pointer-events-none absolute inset-0 size-full"
    >
      <image href={picture} x={minX} y={minY} width={widthMm} height={heightMm} />
      {placing && resolvedPlacement && (
        <svg
          x={minX - SURROUND_MM}
          y={minY - SURROUND_MM}
          width={widthMm + 2 * SURROUND_MM}
          height={heightMm + 2 * SURROUND_MM}
          className="overflow-visible"
        >
          <ArtPlacementOverlay
            crop={state.crop}
            value={resolvedPlacement}
            onChange={(placement) => workspace.set({ placement })}
            widthMm={widthMm}
            heightMm={heightMm}
            lock={state.lockProportions}
            // A preview on its way is no reason: arrow keys come faster.
            disabled={isOccupied(state)}
          />
        </svg>
      )}
    </svg>
  )
}

/** The saved drawing, and what is known of it and its board. */
function useSavedBoard(projectId: string) {
  const sources = useBoardSources(projectId)
  // False until the sources have answered, and also when data is there but the check failed. The
  // outline, the receipt and the live preview depend on it; the saved drawing does not, so it can
  // be shown regardless.
  const enabled = sources.data?.mode === 'single' && !sources.isError
  const drawing = useProjectText(projectId, PCB_SVG_PATH)
  const svg = drawing.data ?? null
  const outline = usePcbOutline(projectId, { enabled })
  // Asked for only once there is a drawing that it could belong to.
  const receipt = usePcbPreviewRevision(projectId, { enabled: enabled && svg !== null })
  const live = useLivePreview('pcb', rootBoard(projectId), { enabled, foreground: true })

  // One lookup under way is enough, since the facts fit together only when all four have answered.
  // The live preview is left out, so its work alone does not hold them back.
  const checking = [sources, drawing, outline, receipt].some(({ isFetching }) => isFetching)
  // Looks through the text again only when the text changes, not on each render while the artwork
  // is dragged.
  const nativeCoordinates = useMemo(() => svg !== null && pcbSvgHasNativeCoordinates(svg), [svg])
  // The values are compared one by one by identity, so each must be a primitive or an object that
  // stays the same between renders. Building a new bounds object here would make every settled
  // render look like a change.
  const facts = useSettled(
    {
      enabled,
      checking,
      failed: drawing.isError || outline.isError || receipt.isError,
      receipt: receipt.data,
      nativeCoordinates,
      bounds: outline.data?.bounds ?? null,
    },
    !checking,
  )
  // The lookups go out as they are now, for errors and retries; only the facts are held over.
  return { sources, drawing, outline, receipt, live, svg, facts }
}

/**
 * Each change of the artwork is saved in the project, after which all that follows from its files is looked up again. Until
 * that is done, what was known before holds: otherwise the artwork would vanish under the hand that moves it.
 */
function useSettled<Value extends object>(value: Value, isSettled: boolean): Value {
  // Null until something has settled for the first time; up to then callers get the current,
  // unfinished value.
  const [last, setLast] = useState<Value | null>(null)
  const isSame = last !== null && Object.entries(value).every(([key, now]) => last[key as keyof Value] === now)
  // Setting state during render makes React render again at once. That second pass finds the same
  // values and stops, so without the comparison this would loop.
  if (isSettled && !isSame) setLast(value)
  // If bounds A had settled and a new lookup empties them, A is still returned; when B arrives, B
  // is returned in that same render. As held facts date from a settled moment, their checking is
  // false, and callers see true only before the first settling.
  return isSettled ? value : (last ?? value)
}
