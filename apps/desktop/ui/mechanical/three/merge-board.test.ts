/*
 * Merges a small board of solid and see-through meshes with `batchPcbGeometry`, and tells from the
 * number of points in each remaining mesh which ones were joined.
 */
import { BoxGeometry, Group, Mesh, MeshBasicMaterial, PlaneGeometry } from 'three'
import { expect, test } from 'vitest'
import { isMesh } from './materials.ts'
import { batchPcbGeometry } from './merge-board.ts'

test('surfaces that look alike become one, see-through ones only within a plane', () => {
  const solid = new MeshBasicMaterial()
  const film = new MeshBasicMaterial({ transparent: true })
  const at = (mesh: Mesh, z: number) => {
    mesh.position.z = z
    return mesh
  }
  const box = new BoxGeometry()
  const parent = new Mesh(box, solid).add(new Mesh(box, solid))
  const board = new Group().add(
    new Group().add(new Group().add(new Mesh(box, solid))),
    parent,
    at(new Mesh(new PlaneGeometry(), film), 1),
    at(new Mesh(new PlaneGeometry(), film), 1),
    at(new Mesh(new PlaneGeometry(), film), 2),
    new Mesh(box, film),
  )
  batchPcbGeometry(board)
  const points: number[] = []
  // A box has 24 points and a plane 4. The nested box and the child of `parent` make 48, and the
  // two films at height 1 make 8.
  board.traverse((mesh) => isMesh(mesh) && points.push(mesh.geometry.getAttribute('position').count))
  // What has others below it stays, and so do the film on top and the body of film.
  expect(points.toSorted((a, b) => a - b)).toEqual([4, 8, 24, 24, 48])
  // The groups around the nested box are empty after the merge and must be gone.
  expect(board.children.every(isMesh)).toBe(true)
})
