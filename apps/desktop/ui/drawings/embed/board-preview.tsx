/*
 * Shows a saved board in one of three modes and keeps what has been opened alive while another
 * mode is in front. Flat drawing, model and layers each come from their own preview hook, and
 * `foreground` tells which are wanted now. In `pcb` mode the flat drawing fills in until the model
 * has reported itself shown, after which the model seen flat takes over. The bar above and the
 * canvas share `sight` and a slot element for the tools of the selected part.
 */
import type { BoardLayers } from '@orvenix/model/board-layers'
import { BOARD_MODEL_PATH } from '@orvenix/model/project-files'
import { type ReactNode, useMemo, useState } from 'react'
import { boardPath, type BoardRef } from '../../../data/connection/board-ref.ts'
import { useLivePreview } from '../../../data/previews/live-preview.ts'
import { cn } from '../../kit/cn.ts'
import { ModelCanvas } from '../../mechanical/embed/model-canvas.tsx'
import { PreviewNotes } from '../../mechanical/embed/preview-notes.tsx'
import { useShownPreview } from '../../state/kept-output.ts'
import { useOpenPart } from '../positioning/open-part.ts'
import { combineBoardLayers, isLayerShownFirst } from '../previews/board-layers.ts'
import { type BoardSight, FIRST_SIGHT, PreviewBar } from '../previews/preview-bar.tsx'
import { LayerList } from '../previews/layer-list.tsx'
import { boardPreviewStatus } from '../previews/preview-status.ts'
import { KeptVersion } from './kept-version.tsx'
import { PreviewError } from './preview-error.tsx'
import { SvgViewer } from './svg-viewer.tsx'

interface Props {
  board: BoardRef
  mode: 'pcb' | '3d' | 'layers'
  /** Off while it isn't certain which board is meant. */
  enabled?: boolean
  /** Shows the board's drawing, on which parts can be moved. */
  onShowDrawing?: (() => void) | undefined
}

/** A saved board as it will look, flat or turned at leisure, or layer by layer. */
export function BoardPreview({ board, mode, enabled = true, onShowDrawing }: Props) {
  const showsLayers = mode === 'layers'
  // Hooks have to run in each render, so all three are called in each mode and only `foreground`
  // differs. In `pcb` mode both this and the model are in the foreground, in `3d` the model alone,
  // in `layers` the layers alone.
  const pcb = useShownPreview('pcb', board, { enabled, foreground: mode === 'pcb' })
  const model = useShownPreview('model', board, { enabled, foreground: !showsLayers })
  const layers = useLivePreview('layers', board, { enabled, foreground: showsLayers })
  // In `pcb` mode too this is the model, so the error and the retry in the bar are the model's and
  // not those of the flat drawing.
  const current = showsLayers ? layers : model
  const { error, retry } = current
  // Nothing sets this back to false, so the flat drawing doesn't return while the component stays
  // mounted, whatever the mode.
  const [isModelShown, setModelShown] = useState(false)
  /** Stands in until the model has been opened. */
  const drawing = mode === 'pcb' && !isModelShown ? pcb.data?.svg : undefined
  // Taken from the picture that is on screen: with the flat drawing up it is `pcb`'s, otherwise
  // the model's.
  const { kept } = drawing === undefined ? model : pcb
  // Decides where a failure goes. With something on screen the bar offers the retry; with nothing,
  // the error fills the empty area and brings its own.
  const isShown = current.data !== undefined || drawing !== undefined

  const [sight, setSight] = useState<BoardSight>(FIRST_SIGHT)
  // The bar hands over its element after mounting. As state it causes another render, in which the
  // model gets it for its selection tools.
  const [slot, setSlot] = useState<HTMLElement | null>(null)
  const { projectId, directory, selection } = board
  // Names the board without its revision, so a new save keeps the key. Suffixes such as
  // `:quick-pcb` and `:layers` keep the two SVG viewers apart.
  const viewKey = `${projectId}:${directory}`
  const openPart = useOpenPart({ projectId, board: selection })
  const showActions = (ref: string) => {
    openPart(ref)
    onShowDrawing?.()
  }
  // Without a model both fall back, `blob` to undefined and `warnings` to an empty list, so the
  // code below needs no further checks.
  const { blob, warnings = [] } = model.data?.model ?? {}
  return (
    <div className="flex h-full flex-col">
      <PreviewBar
        sight={showsLayers ? undefined : sight}
        onSight={setSight}
        hasModel={model.data !== undefined}
        onShowDrawing={mode === 'pcb' ? onShowDrawing : undefined}
        partSlot={setSlot}
        status={boardPreviewStatus({ enabled, showsLayers, hasDrawing: drawing !== undefined, pcb, model, layers })}
        kept={!showsLayers && kept && <KeptVersion projectId={projectId} kind={kept} />}
        error={error}
        retry={isShown ? retry : undefined}
      />
      <div className="relative min-h-0 flex-1">
        {drawing !== undefined && (
          <div className="absolute inset-0">
            <SvgViewer svg={drawing} viewKey={`${viewKey}:quick-pcb`} fitLabel="Fit board" />
          </div>
        )}
        <Surface isBegun={!showsLayers && blob !== undefined} shown={!showsLayers && drawing === undefined}>
          {blob && (
            <BoardModel
              mode={mode}
              projectId={projectId}
              path={boardPath(board, BOARD_MODEL_PATH)}
              blob={blob}
              side={sight.side}
              viewRevision={sight.revision}
              showComponents={sight.isAssembled}
              selectionToolbar={slot}
              selectionSource={model.kept ? undefined : { projectId, board: selection, enabled }}
              onPartActions={onShowDrawing && showActions}
              onShown={() => setModelShown(true)}
            />
          )}
        </Surface>
        <Surface isBegun={showsLayers && layers.data !== undefined} shown={showsLayers}>
          {layers.data && <Layers key={viewKey} {...layers.data.layers} viewKey={`${viewKey}:layers`} />}
        </Surface>
        {!showsLayers && sight.isAssembled && warnings.length > 0 && <PreviewNotes warnings={warnings} />}
        {!isShown && (error ? <PreviewError error={error} retry={retry} /> : <Preparing />)}
      </div>
    </div>
  )
}

/** Begins when there is first something to show. While another is shown it keeps its place and zoom. */
function Surface({ isBegun, shown, children }: { isBegun: boolean; shown: boolean; children: ReactNode }) {
  // Goes from false to true and never back. After that the children stay mounted and are merely
  // made inert and invisible, since unmounting would lose their camera.
  const [wasBegun, setWasBegun] = useState(isBegun)
  // Setting state while rendering makes React render again at once, so the children don't come a
  // frame late. The check on `wasBegun` ends the repetition.
  if (isBegun && !wasBegun) setWasBegun(true)
  return (
    <div inert={!shown} className={cn('absolute inset-0', !shown && 'invisible')}>
      {wasBegun && children}
    </div>
  )
}

type BoardModelProps = Omit<Parameters<typeof ModelCanvas>[0], 'viewMode'> & { mode: Props['mode'] }

/** Behind the layers it stays as it was. */
function BoardModel({ mode, ...canvas }: BoardModelProps) {
  // A model first mounts in `pcb` or `3d` mode, because its surface doesn't begin behind the
  // layers.
  const [isFlat, setFlat] = useState(mode === 'pcb')
  // Going from `3d` to `layers` leaves `isFlat` false, so the hidden model doesn't turn. Going on
  // to `pcb` then flips it once.
  if (mode !== 'layers' && isFlat !== (mode === 'pcb')) setFlat(!isFlat)
  return <ModelCanvas {...canvas} viewMode={isFlat ? '2d' : '3d'} />
}

/**
 * The caller keys this by board, so another board starts with its own first choice of layers,
 * while a new save of the same board keeps what the user has hidden.
 */
function Layers({ layers, viewKey }: BoardLayers & { viewKey: string }) {
  // Computed on mount only. The set holds names, so a layer that a later save adds isn't in it and
  // counts as shown, even if it would have been hidden at first.
  const [hidden, setHidden] = useState<ReadonlySet<string>>(
    () => new Set(layers.map(({ name }) => name).filter((name) => !isLayerShownFirst(name))),
  )
  // Layers are combined again only when the list or the hidden set changes, not on each render.
  const svg = useMemo(() => combineBoardLayers(layers, hidden), [layers, hidden])
  return (
    <div className="zq-board-layers">
      <LayerList layers={layers} hidden={hidden} onChange={setHidden} />
      <SvgViewer svg={svg} viewKey={viewKey} fitLabel="Fit board" />
      {layers.every(({ name }) => hidden.has(name)) && (
        <p role="status" className="zq-svg-status">
          All layers hidden. Select a layer to show it.
        </p>
      )}
    </div>
  )
}

const Preparing = () => (
  <div role="status" className="zq-late grid h-full place-content-center justify-items-center gap-2 text-center">
    <i className="zq-spin size-5" />
    <b>Preparing your board</b>
    <p className="zq-hint">You can switch views while previews load.</p>
  </div>
)
