/*
 * Turns the usual footprints into library entries, reading each part back from the very text that
 * the entry carries.
 */
import { partFromNode } from '@orvenix/common/kicad/footprint'
import { footprintText } from '@orvenix/common/kicad/footprint-figure'
import { parse } from '@orvenix/common/kicad/tree'
import { USUAL_FOOTPRINTS } from '@orvenix/common/kicad/usual-footprints'
import type { FootprintLibraryEntry } from './placement-library.ts'

export const placementLibrary: FootprintLibraryEntry[] = USUAL_FOOTPRINTS.map((figure) => {
  const { name, title } = figure
  const text = footprintText(figure)
  // The file name drops the library: Package_SO:SOIC-8 would give SOIC-8.kicad_mod.
  return { name, title, file: `${name.split(':')[1]}.kicad_mod`, text, part: partFromNode(parse(text), 0) }
})
