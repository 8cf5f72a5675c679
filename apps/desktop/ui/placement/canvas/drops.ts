/*
 * Turns a drop into a footprint choice, from a dragged card's JSON or a .kicad_mod file; a first
 * file of another kind is handed back as it is.
 */
import { partFromNode } from '@orvenix/common/kicad/footprint'
import { parse } from '@orvenix/common/kicad/tree'
import {
  FOOTPRINT_DRAG_TYPE,
  type FootprintChoice,
  footprintChoice,
  LARGEST_FOOTPRINT,
} from '../library/footprint-choice.ts'

/** A footprint or another file that was dropped; null when neither was. */
export async function readDrop(data: DataTransfer): Promise<FootprintChoice | File | null> {
  // Browsers empty the drop's data after its event, so it is read before the first await.
  if (data.types.includes(FOOTPRINT_DRAG_TYPE)) return readCard(data.getData(FOOTPRINT_DRAG_TYPE))
  const [file] = data.files
  if (!file?.name.endsWith('.kicad_mod')) return file ?? null
  // Checked before the text is read, so that a huge file isn't loaded.
  if (file.size > LARGEST_FOOTPRINT) throw new Error('Footprint exceeds 1 MB.')
  return footprintChoice(file.name, await file.text())
}

function readCard(json: string): FootprintChoice {
  const { name, title, text } = JSON.parse(json) as Record<string, unknown>
  if (typeof text !== 'string' || text.length > LARGEST_FOOTPRINT || typeof name !== 'string')
    throw new Error('Invalid footprint drop.')
  return { name, title: typeof title === 'string' ? title : name, text, part: partFromNode(parse(text), 0) }
}
