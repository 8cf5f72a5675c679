import { useLayoutEffect, useRef } from 'react'
import { cn } from '../../kit/cn.ts'
import './canvas.css'
import type { CanvasCallbacks, CanvasInputs } from './inputs.ts'
import { PlacementStage } from './stage.ts'

/** The board with its parts, which are arranged on it. It fills the element around it. */
export function PlacementCanvas(inputs: CanvasInputs & CanvasCallbacks) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  const stageRef = useRef<PlacementStage>(null)
  useLayoutEffect(() => {
    stageRef.current?.update(inputs)
  })
  useLayoutEffect(() => {
    const stage = new PlacementStage(canvasRef.current!, inputs)
    stageRef.current = stage
    return () => stage.dispose()
    // oxlint-disable-next-line react/exhaustive-deps -- later ones come with each update
  }, [])
  return (
    <canvas
      ref={canvasRef}
      role="application"
      tabIndex={0}
      aria-label="PCB placement canvas. Select parts in the Parts list or click a footprint. Arrow keys move, R rotates, Home fits, F focuses. Scroll to zoom; Space and drag to pan."
      data-testid="placement-canvas"
      className={cn('zq-placement-canvas', inputs.mode === 'pan' && 'is-pan')}
    />
  )
}
