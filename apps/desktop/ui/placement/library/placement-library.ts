import type { FootprintChoice } from './footprint-choice.ts'

/** A footprint that comes with the placement editor. */
export interface FootprintLibraryEntry extends FootprintChoice {
  /** What it is called as a file. */
  file: string
}

/** The footprints, fetched when somebody first looks for one. */
export const loadPlacementLibrary = async (): Promise<FootprintLibraryEntry[]> =>
  (await import('./footprint-entries.ts')).placementLibrary
