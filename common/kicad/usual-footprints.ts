import type { FootprintFigure } from './footprint-figure.ts'
import figures from './usual-footprints.json' with { type: 'json' }

/** Footprints that most boards need, for people without KiCad's libraries, and for choosing among few. */
export const USUAL_FOOTPRINTS: (FootprintFigure & { title: string })[] = figures
