import { type ReactNode, useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { CanvasToolButton } from '../../kit/canvas-tool-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useRovingFocus } from '../../kit/roving-focus.ts'
import { Slider } from '../../kit/slider.tsx'
import { Tooltip } from '../../kit/tooltip.tsx'
import { MechanicalViewCube } from '../embed/mechanical-view-cube.tsx'
import type { Workspace } from './use-workspace.ts'

interface Props {
  workspace: Workspace
}

const CLOSER = 1 / 1.2

/** How the assembly is looked at, and what was done to it. */
export function StageTools({ workspace }: Props) {
  const { assembly, editable, explode, ghost, go, hasLid, scene, shown } = workspace
  return (
    <div className="zq-mechanical-tools">
      <Tools label="View">
        <Tooltip text="Fit assembly (F)">
          <Button variant="ghost" size="sm" onClick={() => scene?.fit()}>
            <Icon name="fit" width={16} height={16} aria-hidden />
            Fit
          </Button>
        </Tooltip>
        <hr />
        <CanvasToolButton icon="minus" label="Zoom out" onClick={() => scene?.zoom(1.2)} />
        <Zoom workspace={workspace} />
        <CanvasToolButton icon="plus" label="Zoom in" onClick={() => scene?.zoom(CLOSER)} />
      </Tools>
      {!shown.addEntry && !shown.isImport && (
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
              disabled={!hasLid}
              onChange={workspace.setExplode}
            />
            <hr />
            <Button variant="ghost" size="sm" aria-pressed={ghost} onClick={() => workspace.setGhost(!ghost)}>
              See through
            </Button>
          </Tools>
          <Tools label="Assembly edits">
            <CanvasToolButton
              icon="undo"
              label="Undo assembly edit"
              keys="Ctrl/Cmd+Z"
              disabled={!editable || !assembly.canUndo}
              onClick={() => assembly.undo()}
            />
            <CanvasToolButton
              icon="redo"
              label="Redo assembly edit"
              keys="Ctrl/Cmd+Shift+Z"
              disabled={!editable || !assembly.canRedo}
              onClick={() => assembly.undo(true)}
            />
            <hr />
            <Button
              variant="ghost"
              size="sm"
              disabled={assembly.busy !== ''}
              onClick={() => {
                go({ mode: 'orbit' })
                scene?.view('iso')
              }}
            >
              Reset view
            </Button>
          </Tools>
        </>
      )}
    </div>
  )
}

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

const Zoom = ({ workspace: { readings } }: Props) => (
  <output className="w-11 text-center text-sm tabular-nums">{useStore(readings, ({ zoom }) => zoom)}%</output>
)

/** From where the assembly is seen. */
export function ViewTools({ workspace }: Props) {
  const { explode, readings, scene, setExplode } = workspace
  const orientation = useStore(readings, (reading) => reading.orientation)
  return (
    <div className="zq-mechanical-view">
      <MechanicalViewCube orientation={orientation} onView={(view) => scene?.view(view)} />
      {explode > 0 && (
        <p role="status" className="zq-float flex items-center gap-2 py-1 ps-3 pe-1 text-sm whitespace-nowrap">
          Exploded view · editing paused
          <Button variant="ghost" size="sm" onClick={() => setExplode(0)}>
            Return to editing
          </Button>
        </p>
      )}
    </div>
  )
}

/** What the pointer does at the moment. */
export function HelpLine({ workspace: { explode, mode, readings } }: Props) {
  const measured = useStore(readings, (reading) => reading.measured)
  return <p className="zq-mechanical-help zq-hint">{text()}</p>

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
