import { type Body, stl } from './body.ts'

/** In triangles. With more of them a preview only arrives later. */
const MOST = 100_000
/** How far a preview may lie beside the true surface, as a share of the model's size. */
const DETAILS = [0.001, 0.004, 0.02]

/** What a STEP file shows, as an STL in millimetres. */
export async function stepPreview(file: Uint8Array): Promise<Uint8Array> {
  const { default: load } = await import('occt-import-js')
  const reader = await load({ print: () => {}, printErr: () => {} })
  let shape: Body | undefined
  for (const linearDeflection of DETAILS) {
    const { success, meshes } = readStep(() =>
      reader.ReadStepFile(file, {
        linearUnit: 'millimeter',
        linearDeflectionType: 'bounding_box_ratio',
        linearDeflection,
        angularDeflection: linearDeflection > 0.01 ? 1 : 0.5,
      }),
    )
    if (!success) throw new Error('This is no STEP file, or it is damaged.')
    shape = { name: 'Preview', points: [], triangles: [] }
    for (const { attributes, index } of meshes) {
      const first = shape.points.length
      for (const point of triples(attributes.position.array)) shape.points.push(point)
      for (const [a, b, c] of triples(index.array)) shape.triangles.push([first + a, first + b, first + c])
    }
    if (shape.triangles.length <= MOST) break
  }
  // The library can also run out of memory without a word.
  if (!shape || shape.triangles.length === 0) {
    throw new Error('Nothing of this STEP file can be shown: it holds no surfaces, or is too complex.')
  }
  return stl(shape)
}

/** The library ends with a number or an error of its own when its memory is full. */
function readStep<T>(read: () => T): T {
  try {
    return read()
  } catch {
    throw new Error('This STEP file is too large or too complex for a preview.')
  }
}

const triples = (values: number[]) =>
  Array.from({ length: values.length / 3 }, (_, at): [number, number, number] => [
    values[3 * at]!,
    values[3 * at + 1]!,
    values[3 * at + 2]!,
  ])
