/*
 * Builds simple three.js groups from bare measurements in millimetres, for things that come
 * without a model file: cable guides, volumes, screw posts and boards. Each call makes its own
 * geometries and materials and shares them at most within its group, so disposing of one group
 * leaves the others intact. Posts and boards are flat shapes extruded along Z from 0 upwards.
 */
import {
  BoxGeometry,
  EdgesGeometry,
  ExtrudeGeometry,
  Group,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  Path,
  Shape,
  SphereGeometry,
  Vector3,
} from 'three'
import { LineMaterial } from 'three/addons/lines/LineMaterial.js'
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js'
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js'
import type { BoardGeometry, FitRegion, MechanicalModelSource } from './model-source.ts'

const THICKNESS = 1.6
/**
 * Without the depth test a guide shows through what stands before it. Without tone mapping its
 * colour stays as given.
 */
const DRAWN_OVER = { depthTest: false, depthWrite: false, toneMapped: false }
const GUIDE_ORDER = 10

export function guideModel({ from, to, color }: NonNullable<MechanicalModelSource['guide']>): Group {
  const ends = [new Vector3(...from), new Vector3(...to)]
  const line = new LineSegments2(
    new LineSegmentsGeometry().setPositions([...from, ...to]),
    new LineMaterial({ color, linewidth: 2, dashed: true, dashSize: 2, gapSize: 1, ...DRAWN_OVER }),
  )
  // The dashes are measured along these distances, in scene units, whereas the line's width is in
  // pixels.
  line.computeLineDistances()
  const [ball, paint] = [new SphereGeometry(1, 8, 6), new MeshBasicMaterial({ color, ...DRAWN_OVER })]
  const balls = ends.map((end) => {
    const mesh = new Mesh(ball, paint)
    mesh.position.copy(end)
    return mesh
  })
  const model = new Group().add(line, ...balls)
  for (const object of model.children) object.renderOrder = GUIDE_ORDER
  return model
}

export function volumeModel({ x, y, z, width, depth, height }: FitRegion, color = 0xd69b52): Group {
  // A BoxGeometry is centred on the origin, so half of each size is added: x 10 and width 4 reach
  // from 10 to 14. Shifting the geometry and not the mesh lets the edges taken from it match
  // without a position of their own.
  const box = new BoxGeometry(width, depth, height).translate(x + width / 2, y + depth / 2, z + height / 2)
  const glass = new MeshStandardMaterial({ color, transparent: true, opacity: 0.25, depthWrite: false })
  const edges = new LineSegments(new EdgesGeometry(box), new LineBasicMaterial({ color }))
  return new Group().add(new Mesh(box, glass), edges)
}

export function postModel({ outer, diameter, height }: NonNullable<MechanicalModelSource['post']>): Group {
  // Both measures are diameters: outer 6 around a hole of 3 leaves a wall of 1.5.
  const ring = new Shape().absarc(0, 0, outer / 2, 0, Math.PI * 2)
  ring.holes.push(hole(0, 0, diameter))
  const geometry = new ExtrudeGeometry(ring, { depth: height, bevelEnabled: false, curveSegments: 48 })
  return new Group().add(new Mesh(geometry, new MeshStandardMaterial({ color: '#c5c9c3', roughness: 0.6 })))
}

/** A board of which only its outline, its holes and the boxes of its parts are known. */
export function boardModel({ outline, holes, parts, connectors }: BoardGeometry, thickness = THICKNESS): Group {
  const { minX, minY, maxX, maxY } = outline
  const plate = new Shape().moveTo(minX, minY).lineTo(maxX, minY).lineTo(maxX, maxY).lineTo(minX, maxY).closePath()
  plate.holes.push(...holes.map(({ x, y, diameterMm }) => hole(x, y, diameterMm)))
  const board = new Mesh(
    new ExtrudeGeometry(plate, { depth: thickness, bevelEnabled: false, curveSegments: 24 }),
    new MeshStandardMaterial({ color: '#12643b', roughness: 0.5, metalness: 0, envMapIntensity: 0.35 }),
  )
  const metal = new MeshStandardMaterial({ color: '#b6bfc1', roughness: 0.3, metalness: 0.7 })
  const plastic = new MeshStandardMaterial({ color: '#252b29', roughness: 0.65, metalness: 0.1 })
  const isConnector = new Set(connectors.map(({ ref }) => ref))
  // One unit cube serves all parts, so each body's scale is its size in millimetres.
  const cube = new BoxGeometry()
  const bodies = parts.map(({ ref, bounds, heightMm, bottom }) => {
    const body = new Mesh(cube, isConnector.has(ref) ? metal : plastic)
    const { minX, minY, maxX, maxY } = bounds
    // Bounds without any width or depth still give a body 0.1 mm across, not one scaled to
    // nothing.
    body.scale.set(Math.max(0.1, maxX - minX), Math.max(0.1, maxY - minY), heightMm)
    // The plate fills Z from 0 to its thickness. On 1.6 mm, a part 2 mm high has its centre at 2.6
    // and spans 1.6 to 3.6; at the bottom its centre is at -1 and it spans -2 to 0.
    body.position.set((minX + maxX) / 2, (minY + maxY) / 2, bottom ? -heightMm / 2 : thickness + heightMm / 2)
    return body
  })
  // The mirroring sits in this group's own scale, which `poseModel` would overwrite if it were
  // handed this very group; it lasts only on an object below the posed one.
  const model = new Group().add(board, ...bodies)
  model.scale.y = -1 // it points down in the board's file; left so, the board would be that in a mirror
  return model
}

/**
 * Runs clockwise, against the direction of the outlines that it is cut from.
 */
const hole = (x: number, y: number, diameter: number) => new Path().absarc(x, y, diameter / 2, 0, Math.PI * 2, true)
