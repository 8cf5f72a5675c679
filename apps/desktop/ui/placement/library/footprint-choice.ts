import { type FootprintPart, partFromNode } from '@orvenix/common/kicad/footprint'
import { parse } from '@orvenix/common/kicad/tree'

/** A footprint that was chosen from the library or from a file. */
export interface FootprintChoice {
  /** Library and name, or the file's name. */
  name: string
  title: string
  /** The whole file. */
  text: string
  part: FootprintPart
}

/** The data type under which a card of the library is dragged: name, title and text as JSON. */
export const FOOTPRINT_DRAG_TYPE = 'application/x-orvenix-footprint'
export const LARGEST_FOOTPRINT = 1_000_000

/** A footprint from a file of its own, which is called like the file. */
export function footprintChoice(fileName: string, text: string): FootprintChoice {
  const name = fileName.replace(/\.kicad_mod$/i, '')
  return { name, title: name, text, part: partFromNode(parse(text), 0) }
}
