import { createContext } from 'react'
import type { FocusRegion } from './use-focus-region.ts'

/** What a viewer offers to whatever lies over its drawing. */
export interface Frame {
  /** Stays in place while the drawing moves: what it holds lies over the frame, not over the drawing. */
  element: HTMLElement | null
  /** Moves the camera there, until something else is to be brought into sight. */
  bringIntoSight: (region: FocusRegion) => void
}

export const DrawingFrame = createContext<Frame | null>(null)
