import { messageOf } from '@orvenix/common/message-of'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { BoardLayers } from '@orvenix/model/board-layers'
import { type ReactNode, useMemo, useState } from 'react'
import { useLivePreview } from '../../../data/previews/live-preview.ts'
import { cn } from '../../kit/cn.ts'
import { Tooltip } from '../../kit/tooltip.tsx'
import { combineBoardLayers } from '../previews/board-layers.ts'
import { LayerList } from '../previews/layer-list.tsx'
import { PreviewError, PreviewRecovery } from './preview-error.tsx'
import { SelectableSvgViewer } from './selectable-svg-viewer.tsx'
import { SvgViewer } from './svg-viewer.tsx'

interface Props {
  projectId: string
  mode: 'pcb' | 'layers'
  /** The board's folder in the project. */
  directory?: string
  /** Only for a member board of an assembly. */
  board?: BoardSourceSelection
  /** Off while it isn't certain which board is meant. */
  enabled?: boolean
  /** Stands beside the status. */
  tools?: ReactNode
}

/** A saved board as it is now: as a whole, or layer by layer. */
export function BoardPreview({ mode, enabled = true, tools, ...board }: Props) {
  const showsLayers = mode === 'layers'
  const pcb = useLivePreview('pcb', { ...board, enabled, foreground: !showsLayers })
  const layers = useLivePreview('layers', { ...board, enabled, foreground: showsLayers })
  const current = showsLayers ? layers : pcb
  const { error, retry } = current

  const viewKey = `${board.projectId}:${board.directory ?? '.'}`
  return (
    <div className="flex h-full flex-col">
      <div className="flex min-h-8 flex-none items-center gap-2 px-(--zq-canvas-gutter) pb-2">
        {tools}
        <span className="flex-1" />
        <Tooltip text={error ? messageOf(error) : undefined}>
          <span role="status" className="zq-status" data-tone={error ? 'warning' : undefined}>
            {statusText({ hasFailed: error !== null, enabled, updating: pcb.updating || layers.updating })}
          </span>
        </Tooltip>
        {error && current.data && <PreviewRecovery error={error} retry={retry} />}
      </div>
      <div className="relative min-h-0 flex-1">
        <Surface shown={!showsLayers && pcb.data !== undefined}>
          {pcb.data && (
            <SelectableSvgViewer
              svg={pcb.data.svg}
              selectionSource={{ projectId: board.projectId, board: board.board }}
              selectionView="pcb"
              viewKey={`${viewKey}:pcb`}
              fitLabel="Fit board"
            />
          )}
        </Surface>
        <Surface shown={showsLayers && layers.data !== undefined}>
          {layers.data && <Layers key={viewKey} {...layers.data.layers} viewKey={`${viewKey}:layers`} />}
        </Surface>
        {!current.data && (error ? <PreviewError error={error} retry={retry} /> : <Preparing />)}
      </div>
    </div>
  )
}

interface Facts {
  hasFailed: boolean
  enabled: boolean
  updating: boolean
}

function statusText({ hasFailed, enabled, updating }: Facts): string {
  if (hasFailed) return 'Preview needs attention'
  if (!enabled) return 'Checking board source…'
  return updating ? 'Updating from saved board…' : 'Saved board · previews ready'
}

/** Begins when it is first shown. While another is shown it keeps its place and zoom. */
function Surface({ shown, children }: { shown: boolean; children: ReactNode }) {
  const [wasShown, setWasShown] = useState(shown)
  if (shown && !wasShown) setWasShown(true)
  return (
    <div inert={!shown} className={cn('absolute inset-0', !shown && 'invisible')}>
      {wasShown && children}
    </div>
  )
}

function Layers({ layers, viewKey }: BoardLayers & { viewKey: string }) {
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set())
  const svg = useMemo(() => combineBoardLayers(layers, hidden), [layers, hidden])
  return (
    <div className="flex h-full gap-3">
      <div className="flex-none pb-20 pl-(--zq-canvas-gutter)">
        <LayerList layers={layers} hidden={hidden} onChange={setHidden} />
      </div>
      <div className="relative min-w-0 flex-1">
        <SvgViewer svg={svg} viewKey={viewKey} fitLabel="Fit board" />
        {layers.every(({ name }) => hidden.has(name)) && (
          <p role="status" className="pointer-events-none absolute inset-0 grid place-items-center">
            All layers hidden. Select a layer to show it.
          </p>
        )}
      </div>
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
