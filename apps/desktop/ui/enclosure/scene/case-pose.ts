import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { Euler, MathUtils, Matrix4, Vector3 } from 'three'
import type { Vector } from '../../mechanical/assembly/assembly-items.ts'
import { flipPoint, flipRotation } from './case-frame.ts'

type Source = NonNullable<EnclosureDesign['source']>

/** In millimetres. A pivot that follows each change by a hair would have the scene read the whole file again. */
const STEP = 5

/**
 * An existing case in the 3D view. Files begin anywhere, so it is taken hold of near the middle of its room: `origin` is that
 * place in the file.
 */
export function casePose({ position, rotation, scale }: Source, space: EnclosureDesign['space']) {
  const start = new Vector3(...flipPoint(position))
  const turned = turnBy(flipRotation(rotation))
  const { x, y, width, depth, floor, height } = space
  const middle = new Vector3(...flipPoint([x + width / 2, y + depth / 2, floor + height / 2]))
  const inFile = middle.sub(start).applyMatrix4(turned.clone().invert())
  const steps = inFile.divideScalar(STEP).round().multiplyScalar(STEP)
  return {
    origin: steps.clone().divideScalar(scale).toArray() as Vector,
    position: steps.applyMatrix4(turned).add(start).toArray() as Vector,
    rotation: flipRotation(rotation),
    scale,
  }
}

/** Where the file begins once the case is held at this place and turned like this. Both are those of the 3D view. */
export function filePosition(
  source: Source,
  space: EnclosureDesign['space'],
  place: Vector,
  rotation: Vector,
): Source['position'] {
  const held = new Vector3(...casePose(source, space).origin).multiplyScalar(source.scale)
  const start = new Vector3(...place).sub(held.applyMatrix4(turnBy(rotation)))
  return flipPoint(start.toArray().map((length) => Math.round(length * 1000) / 1000) as Vector)
}

const turnBy = (rotation: Vector): Matrix4 =>
  new Matrix4().makeRotationFromEuler(new Euler(...(rotation.map(MathUtils.degToRad) as Vector)))
