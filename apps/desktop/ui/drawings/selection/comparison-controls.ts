import { createContext } from 'react'

/** The reference that was selected last in a comparison of several views. */
export interface LinkedFocus {
  ref: string
  /** The view in which it was selected; null for the list that all views share. */
  origin: string | null
  /** Higher with each selection. */
  id: number
}

/** What a pane of a comparison gives to the view in it. */
export interface PaneControls {
  /** The place for a part's actions in the pane's head, once it is there. */
  target: HTMLElement | null
  /** "PCB", "Schematic" or "3D". */
  label: string
  view: 'pcb' | 'schematic' | '3d'
  focus: LinkedFocus | null
  onSelect: (ref: string, origin: PaneControls['view']) => void
}

export const ComparisonControls = createContext<PaneControls | null>(null)
