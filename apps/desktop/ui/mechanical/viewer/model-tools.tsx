import { useEffect, useState } from 'react'
import { ZoomTools } from '../../kit/bars/zoom-tools.tsx'
import type { ModelStage } from './model-stage.ts'

/** What the mouse wheel and a drag do, for the keyboard as well. They are off until there is a model. */
export function ModelTools({ stage, isFlat }: { stage: ModelStage | undefined; isFlat: boolean }) {
  const [zoom, setZoom] = useState(100)
  useEffect(() => stage?.onZoom(setZoom), [stage])
  return (
    <div className="zq-canvas-foot items-center">
      <ZoomTools
        label="Model tools"
        zoom={zoom}
        onZoom={(direction) => stage?.zoom(direction > 0 ? 0.8 : 1.25)}
        fit={{ label: 'Fit view', onClick: () => stage?.fit() }}
        disabled={!stage}
      />
      <small className="truncate text-muted @max-[640px]:hidden">
        {isFlat ? 'Drag to pan · Scroll to zoom' : 'Drag to orbit · Arrow keys pan · Shift + arrows turn'}
      </small>
    </div>
  )
}
