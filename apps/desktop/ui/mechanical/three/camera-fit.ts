import { Vector3 } from 'three'

interface CameraFit {
  /** From the middle of the box. */
  distance: number
  /** The three directions of the view, each of unit length: towards the camera, to its right and up. */
  direction: Vector3
  right: Vector3
  up: Vector3
}

interface FitOptions {
  /** In degrees, from the view's lower edge to its upper one. */
  fieldOfView: number
  /** Width by height of the view. */
  aspect: number
  /** How much of the view the box takes. */
  fill?: number
  /** From the box to the camera. */
  direction?: Vector3
}

/** How far from a box a camera stands that shows the whole of it. */
export function fitModelCamera(size: Vector3, options: FitOptions): CameraFit {
  const { fieldOfView, aspect, fill = 0.8, direction: from = new Vector3(0.7, 0.65, 0.85) } = options
  const sizes = size.toArray()
  const isUsable =
    [...sizes, fieldOfView, aspect, fill, ...from.toArray()].every(Number.isFinite) &&
    Math.min(...sizes) >= 0 &&
    Math.max(...sizes) > 0 &&
    fieldOfView > 0 &&
    fieldOfView < 180 &&
    aspect > 0 &&
    fill > 0 &&
    fill < 1 &&
    from.lengthSq() > 0
  if (!isUsable) throw new Error('Model camera needs finite dimensions and a usable viewport')

  const direction = from.clone().normalize()
  const isUpright = Math.hypot(direction.x, direction.z) < 1e-8
  const right = isUpright ? new Vector3(1, 0, 0) : new Vector3(direction.z, 0, -direction.x).normalize()
  const up = direction.clone().cross(right)
  const tanY = Math.tan((fieldOfView * Math.PI) / 360)
  const tanX = tanY * aspect
  let distance = 0
  for (let corner = 0; corner < 8; corner++) {
    const sign = (bit: number) => (corner & bit ? 0.5 : -0.5)
    const point = new Vector3(size.x * sign(1), size.y * sign(2), size.z * sign(4))
    const aside = Math.max(Math.abs(point.dot(right)) / tanX, Math.abs(point.dot(up)) / tanY)
    distance = Math.max(distance, point.dot(direction) + aside / fill)
  }
  return { distance, direction, right, up }
}
