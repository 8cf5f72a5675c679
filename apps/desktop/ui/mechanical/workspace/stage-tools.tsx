/*
 * Draws the controls that lie over the 3D stage: zoom and measuring, the case and undo toolbars,
 * the view cube, and a line of help. Lasting choices such as mode, explode and ghost are read from
 * the view store, while zoom, orientation and the measured distance come from the separate
 * readings store. Changes to the lasting choices go through the workspace, but camera movements
 * are asked of the scene directly. The explode distance ties the parts together: the slider sets
 * it, the view tools offer to end it, and the help line explains it.
 */
import { type ReactNode, useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { ZoomTools } from '../../kit/bars/zoom-tools.tsx'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { cn } from '../../kit/cn.ts'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Slider } from '../../kit/fields/slider.tsx'
import { MechanicalViewCube } from '../embed/mechanical-view-cube.tsx'
import { hasLid, isEditable, mayRedo, mayUndo, isBusy, panelsOver } from './mechanical-view.ts'
import type { Workspace } from './workspace.ts'

interface Props {
  workspace: Workspace
}

/** How the assembly is looked at, and what was done to it. */
export function StageTools({ workspace }: Props) {
  // The scene is fetched at the moment of a click, and without one the click does nothing. Zooming
  // is a factor per step: direction 1 passes 1.2 to the power of -1, about 0.83, and direction -1
  // passes 1.2.
  const { readings, scene, toggleMode, view } = workspace
  const zoom = useStore(readings, (reading) => reading.zoom)
  const isMeasuring = useStore(view, (shown) => shown.mode === 'measure')
  const editable = useStore(view, isEditable)
  // The case tools give way while the add entry or an import is over the stage. Returning a
  // boolean keeps the component from rendering again when panelsOver changes in some other field.
  const showsCase = useStore(view, (shown) => {
    const { addEntry, isImport } = panelsOver(shown)
    return !addEntry && !isImport
  })
  return (
    <div className="zq-mechanical-tools">
      <ZoomTools
        label="View"
        zoom={zoom}
        onZoom={(direction) => scene()?.zoom(1.2 ** -direction)}
        fit={{ label: 'Fit', hint: 'Fit assembly (F)', onClick: () => scene()?.fit() }}
        more={[
          {
            label: 'Measure',
            icon: 'measure',
            pressed: isMeasuring,
            disabled: !editable,
            onClick: () => toggleMode('measure'),
          },
        ]}
      />
      {showsCase && <CaseTools workspace={workspace} />}
    </div>
  )
}

/**
 * Undo and redo share one session method, where the argument true means redo. The slider works on
 * the lid alone, and See through stays available even when there is no lid to move.
 */
function CaseTools({ workspace: { go, scene, session, view } }: Props) {
  const explode = useStore(view, (shown) => shown.explode)
  const ghost = useStore(view, (shown) => shown.ghost)
  // Without a lid the slider is disabled but keeps its place in the toolbar.
  const mayExplode = useStore(view, hasLid)
  const busy = useStore(view, isBusy)
  const canUndo = useStore(view, mayUndo)
  const canRedo = useStore(view, mayRedo)
  return (
    <>
      <Tools label="Case" className="zq-mechanical-case-tools">
        <Slider
          className="w-56 px-2"
          label="Explode"
          aria-label="Explode lid"
          min={0}
          max={60}
          value={explode}
          valueText={`${explode} mm`}
          disabled={!mayExplode}
          onChange={(distance) => go({ explode: distance })}
        />
        <hr />
        <Button variant="ghost" size="sm" aria-pressed={ghost} onClick={() => go({ ghost: !ghost })}>
          See through
        </Button>
      </Tools>
      <Tools label="Assembly edits">
        <CanvasToolButton
          icon="undo"
          label="Undo assembly edit"
          keys="Ctrl/Cmd+Z"
          disabled={!canUndo}
          onClick={() => session.undo()}
        />
        <CanvasToolButton
          icon="redo"
          label="Redo assembly edit"
          keys="Ctrl/Cmd+Shift+Z"
          disabled={!canRedo}
          onClick={() => session.undo(true)}
        />
        <hr />
        <Button
          variant="ghost"
          size="sm"
          disabled={busy}
          onClick={() => {
            // The tool is put away as well as the camera turned. Explode and see-through stay as
            // they are.
            go({ mode: 'orbit' })
            scene()?.view('iso')
          }}
        >
          Reset view
        </Button>
      </Tools>
    </>
  )
}

/**
 * Gives a group of buttons the toolbar role with a name. The ref and the key handler belong on the
 * same element, since the focus hook works from that box.
 */
function Tools({ label, className = '', children }: { label: string; className?: string; children: ReactNode }) {
  const boxRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useRovingFocus(boxRef)
  return (
    <div
      ref={boxRef}
      role="toolbar"
      aria-label={label}
      className={`zq-float zq-toolbar ${className}`}
      onKeyDown={onKeyDown}
    >
      {children}
    </div>
  )
}

/** From where the assembly is seen. */
export function ViewTools({ workspace }: Props) {
  const { go, readings, scene, view } = workspace
  // Any distance above 0 brings up the notice, and its button ends the exploded view by setting
  // the same value the slider does.
  const explode = useStore(view, (shown) => shown.explode)
  const orientation = useStore(readings, (reading) => reading.orientation)
  return (
    <div className="zq-mechanical-view">
      <MechanicalViewCube orientation={orientation} onView={(side) => scene()?.view(side)} />
      {explode > 0 && (
        <p role="status" className="zq-float flex items-center gap-2 py-1 ps-3 pe-1 text-sm whitespace-nowrap">
          Exploded view · editing paused
          <Button variant="ghost" size="sm" onClick={() => go({ explode: 0 })}>
            Return to editing
          </Button>
        </p>
      )}
    </div>
  )
}

/** What the pointer does at the moment. */
export function HelpLine({ workspace: { readings, view } }: Props) {
  const explode = useStore(view, (shown) => shown.explode)
  const mode = useStore(view, (shown) => shown.mode)
  // Null until there is a distance to show, which is told apart from a measured distance of 0.
  const measured = useStore(readings, (reading) => reading.measured)
  // True for the long default text alone, which is hidden on narrow screens. The measuring and
  // exploded texts stay visible there, because they tell the user what to do next.
  const isAboutKeys = mode !== 'measure' && explode === 0
  return <p className={cn('zq-mechanical-help zq-hint', isAboutKeys && 'max-[480.01px]:hidden')}>{text()}</p>

  // Measuring is tested first, so it wins over the exploded hint when both apply. A measured 12.5
  // reads 'Distance: 12.50 mm'.
  function text(): string {
    if (mode === 'measure') {
      return measured === null
        ? 'Click two points on the model to measure in millimetres.'
        : `Distance: ${measured.toFixed(2)} mm · click to measure again`
    }
    if (explode > 0) return 'Exploded view · close the lid to move or rotate parts'
    return 'Drag to orbit · scroll to zoom · right-drag to pan · arrows pan, Shift + arrows turn · F fit · Esc exit tool'
  }
}
