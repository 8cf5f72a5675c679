import type { Point } from '@orvenix/common/polygons'
import type { PlacementSession } from '../geometry/board/session.ts'
import type { PlacementFinding } from '../geometry/collisions/findings.ts'
import type { FootprintChoice } from '../library/footprint-choice.ts'
import type { ClearanceGap, NetEdge } from '../geometry/moves/results.ts'
import type { ShownSide } from './shown.ts'

/** What the canvas shows and what its gestures work on. */
export interface CanvasInputs {
  session: PlacementSession
  /** The present layout, as long as `session` is a preview. */
  baseline?: PlacementSession | undefined
  selection: readonly string[]
  edges: readonly NetEdge[]
  /** "selected", "off", a net's name, or '' for all. */
  net: string
  side: ShownSide
  push: boolean
  /** Millimetres; 0 doesn't snap. */
  grid: number
  mode: 'select' | 'pan' | 'area'
  /** One can only look. */
  disabled: boolean
  /** A new nonce asks to frame the parts or the area with these ids; without any, the board. */
  focus: { ids: readonly string[]; nonce: number }
  zoom: { factor: number; nonce: number }
  gap: ClearanceGap | null
  findings: readonly PlacementFinding[]
  /** The next part that is chosen changes places with another one. */
  swapActive: boolean
}

/** While it is down on parts, a drag or two fingers that zoom may follow. At the end, the inspector lies where it is. */
export type SelectingPointer = 'down' | 'at end'

export interface CanvasCallbacks {
  onSelection: (ids: readonly string[], pointer?: SelectingPointer) => void
  /** A drag or a nudge has led to this layout. */
  onCommit: (session: PlacementSession) => void
  onRotate: () => void
  onUndo: () => void
  onRedo: () => void
  onError: (message: string) => void
  onResize: (w: number, h: number) => void
  onArea: (x: number, y: number, w: number, h: number) => void
  onEscape: () => void
  onFile: (file: File) => void
  onFootprint: (choice: FootprintChoice, targetId: string | null, at: Point) => void
  /** In percent of the whole board's size. */
  onZoom: (percent: number) => void
}
