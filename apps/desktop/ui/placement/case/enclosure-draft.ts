/*
 * Converts the case form between typed text and the numbers the tool takes. Saved parameters
 * become a draft through draftFromParams, and a draft becomes the tool's input through
 * enclosureWishes, which also serves to compare two drafts.
 */
import { VentFaces, VentPattern } from '@orvenix/model/board-case'
import { readNumber } from '../../kit/fields/number-draft.ts'

/** The form for a case. Numbers are texts as they were typed; an empty one stands for its default. */
export interface PlacementEnclosureDraft {
  outlineOffsetMm: string
  clearanceMm: string
  ventPattern: VentPattern
  ventFaces: VentFaces
  snapFit: boolean
}

export const DEFAULT_ENCLOSURE_DRAFT: PlacementEnclosureDraft = {
  outlineOffsetMm: '0',
  clearanceMm: '1',
  ventPattern: 'none',
  ventFaces: 'lid',
  snapFit: false,
}

export const MOST_OFFSET_MM = 40
export const MOST_CLEARANCE_MM = 20

/** The form that makes a case like one with these settings. */
export function draftFromParams(params: Record<string, unknown> | null): PlacementEnclosureDraft {
  // Parameters that are missing or of the wrong type fall back to the default one by one, so null
  // gives the whole default form.
  const { outlineOffsetMm, clearanceMm, ventPattern, ventFaces, snapFit } = params ?? {}
  const { outlineOffsetMm: offset, clearanceMm: clearance, ...defaults } = DEFAULT_ENCLOSURE_DRAFT
  return {
    outlineOffsetMm: typeof outlineOffsetMm === 'number' ? String(outlineOffsetMm) : offset,
    clearanceMm: typeof clearanceMm === 'number' ? String(clearanceMm) : clearance,
    ventPattern: VentPattern.safeParse(ventPattern).data ?? defaults.ventPattern,
    ventFaces: VentFaces.safeParse(ventFaces).data ?? defaults.ventFaces,
    snapFit: snapFit === true,
  }
}

/**
 * Text that isn't a number gives the fallback too, so the range check has to come from
 * enclosureDimensionError.
 */
export function parseMm(value: string, fallback: number): number {
  const number = readNumber(value)
  return Number.isNaN(number) ? fallback : number
}

/** The settings as the tool takes them. */
export const enclosureWishes = ({ outlineOffsetMm, clearanceMm, ...rest }: PlacementEnclosureDraft) => ({
  outlineOffsetMm: parseMm(outlineOffsetMm, 0),
  clearanceMm: parseMm(clearanceMm, 1),
  ventPattern: rest.ventPattern,
  ventFaces: rest.ventFaces,
  snapFit: rest.snapFit,
})

/**
 * Compared as the tool would get them: '1.0' and an empty clearance both equal '1', while '2'
 * differs.
 */
export const enclosureDraftChanged = (draft: PlacementEnclosureDraft, saved: PlacementEnclosureDraft): boolean =>
  JSON.stringify(enclosureWishes(draft)) !== JSON.stringify(enclosureWishes(saved))

export function enclosureDimensionError(value: string, max: number, label: string): string | null {
  const number = readNumber(value)
  // Both limits are allowed. NaN fails both comparisons and is refused, whereas blank text passes
  // because it stands for the default.
  return !value.trim() || (number >= 0 && number <= max) ? null : `${label} must be between 0 and ${max} mm.`
}
