import { useEffect, useRef, useState } from 'react'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'
import type { PairLine } from './part-lines.ts'
import { PairPanel } from './pair-panel.tsx'
import { NONE } from './pair-parts.ts'
import { PairWires } from './pair-wires.tsx'
import { type PairSide, useShownDrawing } from './shown-drawing.ts'

interface Props {
  left: PairSide
  right: PairSide
  leftLabel: string
  rightLabel: string
  /** What has happened to the parts that aren't dimmed; without any, all are shown alike. */
  roles?: readonly string[]
  /** Whether what is shown is about to be replaced. */
  updating?: boolean
  lines?: readonly PairLine[]
  /** Is told of every click; `reach`, in the drawing's units, is how far from the point a part or pad may be. */
  onPick: (side: 'left' | 'right', ref: string | null, point: Point, reach: number) => void
  /** For Escape; tells whether there was something to clear. */
  onClear: () => boolean
  /** Is told once both drawings are there. */
  onDrawn?: () => void
}

/** Two boards side by side, and lines from one to the other. What is selected belongs to whoever shows them. */
export function BoardPairView({
  left,
  right,
  leftLabel,
  rightLabel,
  roles = NONE,
  updating = false,
  lines = NONE,
  onPick,
  onClear,
  onDrawn,
}: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  const leftShown = useShownDrawing(left, roles)
  const rightShown = useShownDrawing(right, roles)
  const [leftDrawn, setLeftDrawn] = useState('')
  const [rightDrawn, setRightDrawn] = useState('')
  const isDrawn = leftDrawn === leftShown.drawing && rightDrawn === rightShown.drawing
  useEffect(() => {
    if (isDrawn) onDrawn?.()
  }, [isDrawn, onDrawn])
  return (
    <div
      ref={boxRef}
      aria-busy={updating}
      className="relative grid min-h-0 min-w-0 flex-1 grid-cols-2 gap-2 transition-opacity duration-(--zq-fast) aria-busy:opacity-65 aria-busy:delay-150 @max-2xl:grid-cols-1 @max-2xl:grid-rows-2"
    >
      <PairPanel
        side={left}
        sideName="left"
        label={leftLabel}
        shown={leftShown}
        onPick={(ref, point, reach) => onPick('left', ref, point, reach)}
        onClear={onClear}
        onDrawn={setLeftDrawn}
      />
      <PairPanel
        side={right}
        sideName="right"
        label={rightLabel}
        shown={rightShown}
        onPick={(ref, point, reach) => onPick('right', ref, point, reach)}
        onClear={onClear}
        onDrawn={setRightDrawn}
      />
      {/* Until then nobody knows where a drawing will stand. */}
      <PairWires boxRef={boxRef} lines={isDrawn ? lines : NONE} left={leftShown} right={rightShown} />
    </div>
  )
}
