import { BoxHelper, Group, type Mesh, type Object3D } from 'three'
import { LineMaterial } from 'three/addons/lines/LineMaterial.js'
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js'
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js'
import { isMesh } from '../three/materials.ts'
import { outlineEdges } from '../three/outline-edges.ts'

const [CASE_COLOR, MODEL_COLOR] = ['#25d9d0', '#addb75']
const EDGE_DEGREES = 25
/** Of larger cases a box has to do. */
const MOST_VERTICES = 300_000

export interface ModelOutline {
  object: Object3D
  /** Lies in the scene, not in the model, so that no ray meets it and no box grows by it. */
  lines: Object3D
  /** Follows the model while it is moved. */
  update(): void
}

/**
 * Shows which model is selected: a case by its edges, others by a box, and so a case that is round all over. `showsHidden`
 * has edges shine through what lies before them.
 */
export function outlineModel(object: Object3D, isEnclosure: boolean, showsHidden = false): ModelOutline {
  const meshes: Mesh[] = []
  object.traverse((mesh) => isMesh(mesh) && meshes.push(mesh))
  const vertices = meshes.reduce((sum, { geometry }) => sum + geometry.getAttribute('position').count, 0)
  const isOutlined = isEnclosure && vertices <= MOST_VERTICES
  const edges = isOutlined ? meshes.map(({ geometry }) => outlineEdges(geometry, EDGE_DEGREES)) : []
  return edges.some(({ length }) => length > 0)
    ? edgeOutline(object, meshes, edges, showsHidden)
    : boxOutline(object, isEnclosure ? CASE_COLOR : MODEL_COLOR)
}

export function boxOutline(object: Object3D, color: string): ModelOutline {
  const lines = new BoxHelper(object, color)
  lines.material.toneMapped = false
  return { object, lines, update: () => lines.update() }
}

function edgeOutline(
  object: Object3D,
  meshes: readonly Mesh[],
  edges: readonly Float32Array[],
  showsHidden: boolean,
): ModelOutline {
  const paint = { color: CASE_COLOR, linewidth: 2, transparent: true, depthWrite: false, toneMapped: false }
  const paints = [
    new LineMaterial({
      ...paint,
      opacity: 0.95,
      // Else the faces that meet at an edge hide half of it.
      polygonOffset: true,
      polygonOffsetFactor: -1,
      polygonOffsetUnits: -4,
    }),
    ...(showsHidden ? [new LineMaterial({ ...paint, opacity: 0.2, depthTest: false })] : []),
  ]
  const lines = new Group()
  const pairs = meshes.flatMap((mesh, at) => {
    const geometry = new LineSegmentsGeometry().setPositions(edges[at]!)
    return paints.map((material) => {
      const line = new LineSegments2(geometry, material)
      line.renderOrder = 20
      line.matrixAutoUpdate = false
      lines.add(line)
      return { line, mesh }
    })
  })
  const update = () => {
    for (const { line, mesh } of pairs) {
      mesh.updateWorldMatrix(true, false)
      line.matrix.copy(mesh.matrixWorld)
      line.matrixWorldNeedsUpdate = true
    }
  }
  update()
  return { object, lines, update }
}
