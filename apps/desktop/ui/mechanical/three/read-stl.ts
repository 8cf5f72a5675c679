import type { BufferGeometry } from 'three'
import { STLLoader } from 'three/addons/loaders/STLLoader.js'

/** Reads an STL, as text or as bytes. It may turn out to hold no triangles. */
export function readStl(bytes: ArrayBuffer): BufferGeometry {
  let geometry: BufferGeometry
  try {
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
