/*
 * Checks the numbers behind poses, see-through materials and fit marks on bare three.js objects,
 * with no renderer or canvas. Each test builds its own objects. The first two call the code under
 * test repeatedly on the same objects, so the order of their calls matters.
 */
import { Group, Mesh, MeshStandardMaterial, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { type MechanicalItem, mechanicalItem } from '../assembly/assembly-items.ts'
import { createFitOverlay } from './fit-overlay.ts'
import { poseModel, Translucency } from './model-pose.ts'

test('a lid is lifted away from the case that it lies on, also if the case is turned', () => {
  const lid = new Group()
  const item: MechanicalItem = {
    ...mechanicalItem('lid.stl', 'lid'),
    position: [1, 2, 3],
    rotation: [90, 0, 30],
    scale: 2,
  }
  const source = { item, enclosure: true }
  poseModel(lid, source, { caseVisible: true, explode: 10, translucent: false })
  lid.updateMatrixWorld()
  // Its own Z points against Y now. The turn about Z comes first.
  expect(lid.position.toArray()).toEqual([1, expect.closeTo(2 - 10), expect.closeTo(3)])
  // Scale 2 makes this point (2, 0, 0), 30° about Z turns it to (√3, 1, 0), and 90° about X to
  // (√3, 0, 1).
  const x = new Vector3(1, 0, 0).applyMatrix4(lid.matrixWorld).sub(lid.position)
  expect(x.toArray()).toEqual([expect.closeTo(Math.sqrt(3)), expect.closeTo(0), expect.closeTo(1)])
  poseModel(lid, source, { caseVisible: false, explode: 0, translucent: false })
  expect(lid.visible).toBe(false)
})

test('what was see-through by itself is so again afterwards', () => {
  const [wall, glass] = [
    new MeshStandardMaterial(),
    new MeshStandardMaterial({ transparent: true, opacity: 0.2, depthWrite: false }),
  ]
  const model = new Group().add(new Mesh(undefined, wall), new Mesh(undefined, glass))
  const look = () => [wall, glass].map(({ transparent, opacity, depthWrite }) => [transparent, opacity, depthWrite])
  const own = look()
  const translucency = new Translucency()
  // The second true must not store the already lowered 0.28 as the wall's own opacity, or the
  // final false would not bring back 1.
  for (const isTranslucent of [true, true, false]) {
    translucency.apply(model, isTranslucent)
    const seeThrough = [
      [true, 0.28, false],
      [true, 0.2, false],
    ]
    expect(look()).toEqual(isTranslucent ? seeThrough : own)
  }
})

test('each place where boards don’t fit is marked once, and only if it is one', () => {
  const region = { x: 1, y: 2, z: 3, width: 4, depth: 5, height: 6 }
  // A differing name doesn't make a second place. Zero height and a NaN corner drop out, so the
  // last two alone leave no children.
  const regions = [region, { ...region, name: 'again' }, { ...region, height: 0 }, { ...region, x: NaN }]
  expect(createFitOverlay(regions).userData['regionCount']).toBe(1)
  expect(createFitOverlay(regions.slice(2)).children).toEqual([])
})
