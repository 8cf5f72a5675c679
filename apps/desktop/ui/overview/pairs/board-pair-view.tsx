import type { BoardPart } from '@orvenix/model/board-workspace'
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { parseSvgViewBox, type Point } from '../../drawings/viewer/svg-geometry.ts'
import { highlightBoardDrawing } from './board-drawing.ts'
import type { PairLine } from './part-lines.ts'
import { PairPanel } from './pair-panel.tsx'
import { NONE, type PairMarker, type PairPinMarker } from './pair-parts.ts'
import { PairWires } from './pair-wires.tsx'

/** One board of the two, or one revision. */
export interface PairSide {
  /** Stands above the drawing. */
  header: ReactNode
  /** The drawing, once there is one. */
  svg?: string | undefined
  /** Names what is shown: another drawing under the same key keeps its zoom and place. */
  viewKey: string
  parts: readonly BoardPart[]
  selectedRef: string | null
  loading: boolean
  notice: string | null
  /** Why there is no drawing. */
  problem?: string | undefined
  markers?: readonly PairMarker[]
  pins?: readonly PairPinMarker[]
  /** What is said of the part or pad under the pointer. */
  hint?: (part: BoardPart, pin: string | null) => string
}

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

export type ShownDrawing = ReturnType<typeof useShownDrawing>

/** The drawing as the panel and the lines have it in common: as a whole, or near the selected part. */
function useShownDrawing({ svg, parts, selectedRef }: PairSide, roles: readonly string[]) {
  const [zoomed, setZoomed] = useState({ ref: selectedRef, isOn: false })
  if (zoomed.ref !== selectedRef) setZoomed({ ref: selectedRef, isOn: false })
  const isZoomed = zoomed.ref === selectedRef && zoomed.isOn

  const selected = useMemo(
    () => (selectedRef === null ? undefined : parts.find(({ ref }) => ref === selectedRef)),
    [parts, selectedRef],
  )
  const focus = isZoomed ? selected?.bounds : undefined
  const drawing = useMemo(() => (svg ? highlightBoardDrawing(svg, { focus, roles }) : ''), [svg, focus, roles])
  const box = useMemo(() => parseSvgViewBox(drawing), [drawing])
  return { drawing, box, selected, isZoomed, zoom: (isOn: boolean) => setZoomed({ ref: selectedRef, isOn }) }
}
