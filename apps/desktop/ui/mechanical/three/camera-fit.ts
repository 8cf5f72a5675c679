import { type Box3, type Quaternion, Vector3 } from 'three'

/** The three directions of a view, each of unit length: towards the camera, to its right and up. */
interface ViewAxes {
  direction: Vector3
  right: Vector3
  up: Vector3
}

interface CameraFit extends ViewAxes {
  /** From the middle of the box. */
  distance: number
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
  const axes = { direction, right, up }
  return { distance: distanceToShow(size, axes, fieldOfView, aspect, 1 / fill), ...axes }
}

/** How close a camera comes to what it is to show, however small that is, in millimetres. */
const NEAREST = 5

/** The same for a camera that is turned already. `margin` is how much larger than the box the view is. */
export function fittedCameraDistance(
  box: Box3,
  orientation: Quaternion,
  fieldOfView: number,
  aspect: number,
  margin = 1.12,
): number {
  const axes = {
    direction: new Vector3(0, 0, 1).applyQuaternion(orientation),
    right: new Vector3(1, 0, 0).applyQuaternion(orientation),
    up: new Vector3(0, 1, 0).applyQuaternion(orientation),
  }
  const distance = distanceToShow(box.getSize(new Vector3()), axes, fieldOfView, Math.max(0.01, aspect), margin)
  return Math.max(NEAREST, distance)
}

function distanceToShow(
  size: Vector3,
  { direction, right, up }: ViewAxes,
  fieldOfView: number,
  aspect: number,
  margin: number,
): number {
  const tanY = Math.tan((fieldOfView * Math.PI) / 360)
  const tanX = tanY * aspect
  let distance = 0
  for (let corner = 0; corner < 8; corner++) {
    const sign = (bit: number) => (corner & bit ? 0.5 : -0.5)
    const point = new Vector3(size.x * sign(1), size.y * sign(2), size.z * sign(4))
    const aside = Math.max(Math.abs(point.dot(right)) / tanX, Math.abs(point.dot(up)) / tanY)
    distance = Math.max(distance, point.dot(direction) + aside * margin)
  }
  return distance
}
