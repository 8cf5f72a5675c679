import type { FootprintChoice } from './footprint-choice.ts'

/** A footprint that comes with the placement editor. */
export interface FootprintLibraryEntry extends FootprintChoice {
  /** What it is called as a file. */
  file: string
}

/** A whole board to try the editor on. */
export interface PlacementExample {
  name: 'usb-timer' | 'constraint-board'
  text: string
}

/** The footprints, fetched when somebody first looks for one. */
export const loadPlacementLibrary = async (): Promise<FootprintLibraryEntry[]> =>
  (await import('./footprint-entries.ts')).placementLibrary
