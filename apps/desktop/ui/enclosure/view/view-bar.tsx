import { useRef } from 'react'
import { useStore } from 'zustand'
import { Button, IconButton } from '../../kit/button.tsx'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'

const CLOSER = 1 / 1.2

export function ViewBar({ designer: { camera, readings } }: { designer: EnclosureDesigner }) {
  const zoom = useStore(readings, (reading) => reading.zoom)
  const boxRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useRovingFocus(boxRef)
  return (
    <div
      ref={boxRef}
      role="toolbar"
      aria-label="View controls"
      className="zq-enclosure-viewbar zq-float zq-toolbar"
      onKeyDown={onKeyDown}
    >
      <Tooltip text="Fit the whole view" keys="F">
        <Button variant="ghost" size="sm" onClick={() => camera.scene?.fit()}>
          <Icon name="fit" width={16} height={16} aria-hidden />
          Fit
        </Button>
      </Tooltip>
      <hr />
      <CanvasToolButton icon="minus" label="Zoom out" onClick={() => camera.scene?.zoom(1.2)} />
      <output aria-label="Zoom level" className="w-11 text-center text-sm tabular-nums">
        {zoom}%
      </output>
      <CanvasToolButton icon="plus" label="Zoom in" onClick={() => camera.scene?.zoom(CLOSER)} />
    </div>
  )
}

/** The distance between two points that the user picks. */
export function Measurement({ designer: { readings, set, view } }: { designer: EnclosureDesigner }) {
  const isMeasuring = useStore(view, ({ placementMode }) => placementMode === 'measure')
  const measured = useStore(readings, (reading) => reading.measured)
  if (!isMeasuring) return null
  return (
    <div className="zq-enclosure-measurement zq-float zq-toolbar">
      <p role="status" className="ps-2 tabular-nums">
        {measured === null ? 'Select two points to measure' : `${Number(measured.toFixed(2))} mm`}
      </p>
      <IconButton title="Finish measurement" size="sm" onClick={() => set({ placementMode: 'orbit' })}>
        <Icon name="close" width={16} height={16} aria-hidden />
      </IconButton>
    </div>
  )
}
