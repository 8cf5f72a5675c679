/*
 * Checks the projected cube from a corner and from almost straight above, handing viewCube the
 * inverse of a camera rotation.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { viewCube } from './view-cube.ts'

const seenFrom = (x: number, y: number, z: number) => {
  const camera = new Matrix4().lookAt(new Vector3(x, y, z), new Vector3(), new Vector3(0, 0, 1))
  return viewCube(new Quaternion().setFromRotationMatrix(camera).invert().toArray())
}

test('the cube shows the sides that one looks at, the right way up', () => {
  const { faces, axes } = seenFrom(1, -1, 1)
  expect(faces.map(({ label }) => label)).toEqual(['Top', 'Front', 'Right'])
  const [top, front, right] = faces.map(({ middle }) => middle)
  expect(top!.y).toBeLessThan(Math.min(front!.y, right!.y))
  expect(front!.x).toBeLessThan(right!.x)
  // Z is foreshortened by √(2/3) here: 44 - 20 · 1.6 · 0.816 ≈ 17.87.
  expect(axes.at(-1)).toEqual({ letter: 'Z', at: { x: expect.closeTo(46), y: expect.closeTo(17.87, 1) } })
  // Front faces the viewer by just 0.0001, under the threshold of 0.001.
  expect(seenFrom(0, -0.0001, 1).faces.map(({ view }) => view)).toEqual(['top'])
})
