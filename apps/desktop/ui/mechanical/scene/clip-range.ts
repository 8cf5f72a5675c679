import { type Box3, type Quaternion, Vector3 } from 'three'

/**
 * From where to where a camera draws. The narrower the range is around what there is to see, the better surfaces are told
 * apart that lie a fraction of a millimetre above each other.
 */
export function assemblyClipRange(
  box: Box3,
  position: Vector3,
  orientation: Quaternion,
): { near: number; far: number } {
  if (box.isEmpty()) return { near: 0.01, far: 1000 }
  const ahead = new Vector3(0, 0, -1).applyQuaternion(orientation)
  const size = box.getSize(new Vector3())
  const middle = box.getCenter(new Vector3()).sub(position).dot(ahead)
  const half = (Math.abs(size.x * ahead.x) + Math.abs(size.y * ahead.y) + Math.abs(size.z * ahead.z)) / 2
  const slack = Math.max(1, size.length() * 0.05)
  const near = Math.max(0.01, middle - half - slack)
  return { near, far: Math.max(near + 1, middle + half + slack) }
}
