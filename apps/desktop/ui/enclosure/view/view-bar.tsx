/*
 * Provides the zoom and measure controls under the canvas and the read-out for a measurement. They
 * meet in the view store: both components look for placementMode 'measure', so starting in the bar
 * brings up the read-out, and either can end it by setting 'orbit'. Zoom and the measured distance
 * come from the separate readings store.
 */
import { useStore } from 'zustand'
import { ZoomTools } from '../../kit/bars/zoom-tools.tsx'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled } from '../design/designer-state.ts'

/**
 * Scene calls are optional because the camera may have no scene. A zoom direction of -2 would pass
 * on 1.2 squared, 1.44.
 */
export function ViewBar({ designer: { camera, readings, set, view } }: { designer: EnclosureDesigner }) {
  const isMeasuring = useStore(view, ({ placementMode }) => placementMode === 'measure')
  const isOff = useStore(view, actionsDisabled)
  return (
    <div className="zq-canvas-foot">
      <ZoomTools
        label="View controls"
        zoom={useStore(readings, (reading) => reading.zoom)}
        onZoom={(direction) => camera.scene?.zoom(1.2 ** -direction)}
        fit={{ label: 'Fit', hint: 'Fit the whole view', keys: 'F', onClick: () => camera.scene?.fit() }}
        more={[
          {
            label: 'Measure',
            icon: 'measure',
            pressed: isMeasuring,
            disabled: isOff,
            onClick: () => set({ placementMode: isMeasuring ? 'orbit' : 'measure' }),
          },
        ]}
      />
    </div>
  )
}

/** The distance between two points that the user picks. */
export function Measurement({ designer: { readings, set, view } }: { designer: EnclosureDesigner }) {
  const isMeasuring = useStore(view, ({ placementMode }) => placementMode === 'measure')
  // Null means that no distance is there yet, while 0 is a real result and reads '0 mm'. Two
  // decimals at most are kept: 12.5 stays 12.5 and 12.346 becomes 12.35.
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
