/*
 * Draws a flat ring around each hole, in one of two colours depending on whether the hole is
 * linked; rings of a colour share a material.
 */
import { DoubleSide, Group, Mesh, MeshBasicMaterial, RingGeometry } from 'three'
import type { HoleMarker } from './scene-types.ts'

const WIDTH = 0.45

/** Marks mounting holes, through everything. */
export function holeRings(holes: readonly HoleMarker[]): Group {
  const paint = (color: string) =>
    new MeshBasicMaterial({ color, side: DoubleSide, depthTest: false, depthWrite: false })
  const [linkedPaint, loosePaint] = [paint('#addb75'), paint('#e4b76e')]
  const rings = new Group()
  for (const { x, y, z, diameter, linked } of holes) {
    // The ring lies just outside the hole: a diameter of 3 gives radii of 1.5 and 1.95.
    const ring = new Mesh(new RingGeometry(diameter / 2, diameter / 2 + WIDTH, 48), linked ? linkedPaint : loosePaint)
    ring.position.set(x, y, z)
    ring.renderOrder = 21
    rings.add(ring)
  }
  return rings
}
