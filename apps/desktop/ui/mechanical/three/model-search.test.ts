/*
 * Holds two searches against those of the library: `outlineEdges` against `EdgesGeometry`, and
 * `pickModel` against `Raycaster`.
 */
import {
  BoxGeometry,
  CylinderGeometry,
  EdgesGeometry,
  Group,
  InstancedMesh,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  Raycaster,
  TorusKnotGeometry,
  Vector3,
} from 'three'
import { expect, test } from 'vitest'
import { outlineEdges } from './outline-edges.ts'
import { pickModel } from './pick-model.ts'

test.each([
  ['a box', new BoxGeometry(3, 2, 1, 4, 4, 4)],
  ['a cylinder', new CylinderGeometry(5, 5, 10, 64)],
  ['an open tube without shared points', new CylinderGeometry(5, 5, 10, 12, 3, true).toNonIndexed()],
])('the outline of %s has the edges that the library finds', (_case, geometry) => {
  // With 64 sides a cylinder bends by about 5.6 degrees at each, so only its rims count. With 12
  // sides it bends by 30, so the lines along the tube count too.
  const edges = outlineEdges(geometry, 25)
  const known = new EdgesGeometry(geometry, 25).getAttribute('position').array
  // Neither the order of the lines nor the direction of each matters, so both are sorted away.
  // Coordinates are compared to a thousandth.
  const sorted = (values: ArrayLike<number>) => {
    const lines = Array.from({ length: values.length / 6 }, (_, line) => {
      const ends = [0, 3].map((end) =>
        [0, 1, 2].map((axis) => Math.round(values[line * 6 + end + axis]! * 1e3) + 0).join(),
      )
      return ends.toSorted().join(' ')
    })
    return lines.toSorted()
  }
  expect(sorted(edges)).toEqual(sorted(known))
})

test('a ray meets the surface that the library finds, in turned, mirrored and repeated models', () => {
  const knot = new Mesh(new TorusKnotGeometry(10, 3, 200, 24), new MeshBasicMaterial({ side: 2 }))
  knot.scale.set(1, -2, 1)
  knot.rotation.set(0.3, 0.5, 0)
  const boxes = new InstancedMesh(new BoxGeometry(4, 4, 4), new MeshBasicMaterial({ side: 2 }), 2)
  boxes.setMatrixAt(0, new Matrix4().makeTranslation(0, 0, 30))
  boxes.setMatrixAt(1, new Matrix4().makeTranslation(20, 0, 0))
  const model = new Group().add(knot, boxes)
  // Rays are tested against world matrices, which nothing else updates here.
  model.updateMatrixWorld(true)
  const caster = new Raycaster()
  let hits = 0
  for (let turn = 0; turn < 200; turn++) {
    // The turns are radians, so the eyes spread all around the model, and every run casts the same
    // rays.
    const eye = new Vector3(60 * Math.cos(turn), 60 * Math.sin(turn), 40 * Math.sin(turn * 3))
    const target = new Vector3((turn % 7) * 3, (turn % 5) - 2, turn % 11)
    caster.set(eye, target.sub(eye).normalize())
    const [known] = caster.intersectObject(model)
    const found = pickModel(caster.ray, [model])
    // If both miss, both sides are undefined, which counts as agreement.
    expect(found?.mesh).toBe(known?.object)
    if (!known || !found) continue
    expect(found.point.distanceTo(known.point)).toBeLessThan(1e-3)
    hits += 1
  }
  // Without this, the test would also pass if every ray missed.
  expect(hits).toBeGreaterThan(100)
})
