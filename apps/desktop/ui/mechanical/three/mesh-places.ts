import { type InstancedMesh, Matrix4, type Mesh } from 'three'

/** Calls `visit` for each place in the scene where a mesh is drawn. The matrix holds until the call returns. */
export function forEachPlace(mesh: Mesh, visit: (matrix: Matrix4) => void): void {
  if (!('isInstancedMesh' in mesh)) return visit(mesh.matrixWorld)
  const instances = mesh as unknown as InstancedMesh
  const matrix = new Matrix4()
  for (let at = 0; at < instances.count; at++) {
    instances.getMatrixAt(at, matrix)
    visit(matrix.premultiply(instances.matrixWorld))
  }
}
