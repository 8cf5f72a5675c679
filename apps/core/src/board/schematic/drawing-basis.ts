import { children } from '@orvenix/common/kicad/tree'
import { sha256 } from '@orvenix/common/node/sha256'
import { today } from '../text-variables.ts'
import type { Schematic, SchematicSheet } from './schematic.ts'

/** Texts that may quote a part of any sheet, or name its nets: `${U1:VALUE}`, `${NET_NAME(3)}`, also with letters written as words. */
const QUOTE = /\$\{[^{}]*[:(]|\{(?:colon|dollar|brace)\}/

/**
 * Gives a name to all that the drawing of a sheet depends on: for as long as it stays, so does the drawing. `texts` are those
 * of all files that the schematic was read from, by their paths, and `settings` those of KiCad's project file.
 */
export function drawingBasis(
  { sheets, files }: Schematic,
  texts: ReadonlyMap<string, string>,
  settings: unknown,
): (sheet: SchematicSheet) => string {
  const hashes = new Map([...texts].map(([path, text]) => [path, sha256(text)]))
  const frames = [...texts].filter(([path]) => !path.endsWith('.kicad_sch'))
  const shared = JSON.stringify([settings, frames, files[0], sheets.length, today()])
  const sharedHash = sha256(shared)
  const showOthers = sheets[0]?.project.drawing.intersheets_ref_show === true || QUOTE.test(shared)
  return ({ symbols, root, file, identity, hierarchyPath, name, pageNumber, page, fields, inBom, dnp }) => {
    const own = JSON.stringify([file, identity, hierarchyPath, name, pageNumber, page, [...fields], inBom, dnp])
    const quotes = [own, texts.get(file) ?? ''].some((text) => QUOTE.test(text))
    const showsOthers = showOthers || quotes || children(root, 'sheet').length > 0
    // What older files say of these stands in the root.
    const annotations = symbols.map(({ ref, value, footprint, unit }) => [ref, value, footprint, unit])
    const seen = showsOthers ? [...hashes] : hashes.get(file)
    return sha256(JSON.stringify([own, annotations, sharedHash, seen]))
  }
}
