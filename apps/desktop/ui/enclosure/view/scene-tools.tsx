/*
 * Lays out the heading, the collapsible view options and the zoom controls next to the options
 * panel. Two stores feed it: the view store holds the toggles and the design, the readings store
 * holds the zoom. Toggles write back to the view store through set, while camera moves go directly
 * to the scene object and come back to the display through the readings.
 */
import { useId } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { ZoomTools } from '../../kit/bars/zoom-tools.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import type { DesignerState } from '../design/designer-state.ts'
import { FitLegend } from './fit-legend.tsx'
import { CaseButton, LidButton, SeeThroughButton } from './sight.tsx'

/** Beside the options: what is shown, and how it is looked at. */
export function SceneTools({ designer }: { designer: EnclosureDesigner }) {
  // The scene may not exist yet, hence the optional calls: a click then does nothing. Zoom steps
  // are passed on as factors, so a direction of 1 gives 1 / 1.2, about 0.83, and -1 gives 1.2.
  const { camera, readings, set, view } = designer
  const { controlsExpanded, design, preview, showRisks, showSpace } = useStore(view)
  const zoom = useStore(readings, (reading) => reading.zoom)
  // Ties the toggle button to the section it controls. That section stays in the page when
  // collapsed and is merely hidden, so the id always has a target.
  const toolsId = useId()
  // Leaving out pressed also leaves out aria-pressed, so the two camera buttons are announced as
  // plain buttons and the two overlays as toggles.
  const tool = (label: string, onClick: () => void, pressed?: boolean) => (
    <Button variant="ghost" size="sm" aria-pressed={pressed} onClick={onClick}>
      {label}
    </Button>
  )
  return (
    <div className="zq-enclosure-beside">
      <div className="zq-enclosure-note rounded-md bg-panel/85 px-2 py-1">
        <h2 className="text-base">{titleOf({ design, preview })}</h2>
        <p className="zq-hint">Click a board to select · Drag empty space to orbit · Scroll to zoom</p>
      </div>
      <section className="zq-enclosure-tools zq-panel zq-float">
        <button
          type="button"
          className="zq-head w-full"
          aria-expanded={controlsExpanded}
          aria-controls={toolsId}
          onClick={() => set({ controlsExpanded: !controlsExpanded })}
        >
          <b className="flex-1 text-start">View options</b>
          <Icon
            name={controlsExpanded ? 'minus' : 'plus'}
            width={16}
            height={16}
            className="mx-2 text-muted"
            aria-hidden
          />
        </button>
        <div id={toolsId} hidden={!controlsExpanded} className="zq-body">
          <div role="group" aria-label="Scene view" className="-mx-1.5 grid grid-cols-2 gap-1">
            {tool('Top view', () => camera.scene?.view('top'))}
            {tool('3D view', () => camera.scene?.view('iso'))}
            {(design?.source?.path || preview) && <CaseButton designer={designer} />}
            {tool('Fit risks', () => set({ showRisks: !showRisks }), showRisks)}
            {tool('Usable space', () => set({ showSpace: !showSpace }), showSpace)}
            <LidButton designer={designer} />
            <SeeThroughButton designer={designer} />
          </div>
          <FitLegend designer={designer} />
        </div>
      </section>
      <ZoomTools
        label="View controls"
        zoom={zoom}
        onZoom={(direction) => camera.scene?.zoom(1.2 ** -direction)}
        fit={{ label: 'Fit view', onClick: () => camera.scene?.fit() }}
        className="zq-enclosure-fit zq-float"
      />
    </div>
  )
}

/** What the 3D view shows. */
function titleOf({ design, preview }: Pick<DesignerState, 'design' | 'preview'>): string {
  // A preview wins over the design's own mode. An imported design without a source path has no
  // case to show yet and is titled like a bare board.
  if (preview) return 'Enclosure preview'
  return design?.mode === 'imported' && design.source?.path ? 'Original enclosure · Unchanged' : 'PCB reference'
}
