import type { BoardPart } from '@orvenix/model/board-workspace'
import { type ReactNode, useMemo, useState } from 'react'
import { parseSvgViewBox } from '../../drawings/viewer/svg-geometry.ts'
import { highlightBoardDrawing } from './board-drawing.ts'
import type { PairMarker, PairPinMarker } from './pair-parts.ts'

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

export type ShownDrawing = ReturnType<typeof useShownDrawing>

/** The drawing as the panel and the lines have it in common: as a whole, or near the selected part. */
export function useShownDrawing({ svg, parts, selectedRef }: PairSide, roles: readonly string[]) {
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
