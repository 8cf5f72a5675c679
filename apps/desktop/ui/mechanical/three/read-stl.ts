import type { BufferGeometry } from 'three'
import { STLLoader } from 'three/addons/loaders/STLLoader.js'

/** Names may hold these words, too. */
const MOST_OPEN = 10
const opensWithoutEnd = (text: string, word: string) =>
  text.slice(text.lastIndexOf(`end${word}`) + 1).split(word).length > MOST_OPEN

/** The library looks for the end of every solid and facet through all the rest of the text: for minutes, where none comes. */
const isEndless = (text: string): boolean =>
  opensWithoutEnd(text, 'solid') || text.split('endsolid').some((solid) => opensWithoutEnd(solid, 'facet'))

const isBinary = (bytes: ArrayBuffer): boolean =>
  bytes.byteLength >= 84 && new DataView(bytes).getUint32(80, true) * 50 + 84 === bytes.byteLength

/** Reads an STL, as text or as bytes. It may turn out to hold no triangles. */
export function readStl(bytes: ArrayBuffer): BufferGeometry {
  let geometry: BufferGeometry
  try {
    if (!isBinary(bytes) && isEndless(new TextDecoder().decode(bytes))) throw new Error('It breaks off.')
    geometry = new STLLoader().parse(bytes)
  } catch (cause) {
    throw new Error(
      'This STL is empty or invalid. Choose another file, or replace it with a valid ASCII or binary STL and retry.',
      { cause },
    )
  }
  if (geometry.getAttribute('position')?.count) geometry.computeVertexNormals() // many programs write none
  return geometry
}
