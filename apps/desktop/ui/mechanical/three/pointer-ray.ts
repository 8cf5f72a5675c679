import { type Camera, Raycaster, Vector2 } from 'three'

/** From the camera through what the pointer is on, in a picture that fills `surface`. */
export function pointerRay(
  { clientX, clientY }: Pick<PointerEvent, 'clientX' | 'clientY'>,
  surface: HTMLElement,
  camera: Camera,
): Raycaster {
  const { left, top, width, height } = surface.getBoundingClientRect()
  const caster = new Raycaster()
  caster.setFromCamera(new Vector2(((clientX - left) / width) * 2 - 1, 1 - ((clientY - top) / height) * 2), camera)
  return caster
}
