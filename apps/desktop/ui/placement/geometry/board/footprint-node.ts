import { children, parse, q, type KicadList } from '@orvenix/common/kicad/tree'
import { randomId } from '@orvenix/common/random-id'

/** What a footprint's own file says, and a board doesn't or otherwise. */
const OF_FILES = new Set(['version', 'generator', 'generator_version', 'embedded_fonts', 'at', 'transform'])

/** A footprint from a file as a board has it: at the origin, without nets. Null when the file holds something else. */
export function readFootprint(text: string): KicadList | null {
  const file = parse(text)
  if (file[0] !== 'footprint') return null
  for (const pad of children(file, 'pad')) removeLists(pad, 'net')
  const [head, name = '""', ...items] = file.filter(
    (item) => typeof item === 'string' || !OF_FILES.has(String(item[0])),
  )
  // KiCad turns what it has read of a footprint before its place once more, so that stands first.
  return [head!, name, ['at', '0', '0', '0'], ...items]
}

export function removeLists(list: KicadList, head: string): void {
  for (const item of children(list, head)) list.splice(list.indexOf(item), 1)
}

/** Gives everything that a list holds an id of its own. */
export function renewIds(list: KicadList): void {
  for (const item of list) {
    if (typeof item === 'string') continue
    if (item[0] === 'uuid') item[1] = q(randomId())
    else renewIds(item)
  }
}
