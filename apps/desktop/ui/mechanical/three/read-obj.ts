import type { Group } from 'three'
import { OBJLoader } from 'three/addons/loaders/OBJLoader.js'
import { MAX_VERTICES } from './stl-file.ts'

/** Each becomes an object of its own, and so many of them keep the window from answering. */
const MOST_GROUPS = 20_000
/** In characters. Faces have some corners, not millions. */
const LONGEST_LINE = 100_000

/** Reads an OBJ. It may turn out to hold no triangles. */
export function readObj(bytes: ArrayBuffer): Group {
  const text = new TextDecoder().decode(bytes).replaceAll(/\\\r?\n/g, ' ') // a line may go on in the next one
  let [groups, triangles] = [0, 0]
  for (let at = 0, end = 0; at < text.length; at = end + 1) {
    end = text.indexOf('\n', at)
    if (end < 0) end = text.length
    const kind = /^\s*(f|[og]|usemtl)\s/.exec(text.slice(at, at + 20))?.[1]
    if (kind === 'f' && end - at <= LONGEST_LINE) triangles += text.slice(at, end).trim().split(/\s+/).length - 3
    else if (kind) groups++
    if (groups > MOST_GROUPS || end - at > LONGEST_LINE || triangles * 3 > MAX_VERTICES) {
      throw new Error('This OBJ has too many groups or corners to display. Export it anew, or choose another file.')
    }
  }
  return new OBJLoader().parse(text)
}
