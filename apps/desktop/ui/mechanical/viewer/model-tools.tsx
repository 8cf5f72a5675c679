import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { Toolbar } from '../../kit/bars/toolbar.tsx'
import type { ModelStage } from './model-stage.ts'

/** What the mouse wheel and a drag do, for the keyboard as well. They are off until there is a model. */
export function ModelTools({ stage, isFlat }: { stage: ModelStage | undefined; isFlat: boolean }) {
  const disabled = !stage
  const fit = { label: 'Fit view', icon: 'fit', disabled, onClick: () => stage?.fit() } as const
  return (
    <div className="zq-float absolute bottom-(--zq-canvas-gutter) left-(--zq-canvas-gutter) flex max-w-[calc(100%-2*var(--zq-canvas-gutter))] items-center">
      <Toolbar label="Model tools" groups={[[fit]]}>
        <CanvasToolButton label="Zoom out" icon="minus" disabled={disabled} onClick={() => stage?.zoom(1.25)} />
        <CanvasToolButton label="Zoom in" icon="plus" disabled={disabled} onClick={() => stage?.zoom(0.8)} />
      </Toolbar>
      <small className="truncate pe-3 text-muted @max-[640px]:hidden">
        {isFlat ? 'Drag to pan · Scroll to zoom' : 'Drag to orbit · Arrow keys pan · Shift + arrows turn'}
      </small>
    </div>
  )
}
