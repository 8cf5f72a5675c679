import {
  type Box3,
  DirectionalLight,
  HemisphereLight,
  Mesh,
  PlaneGeometry,
  type Scene,
  ShadowMaterial,
  Vector3,
} from 'three'
import { roomLight } from '../three/room-light.ts'

/** The light of a scene, and the ground on which its models throw their shadows. */
export class Surroundings {
  readonly #room = roomLight()
  readonly #key = new DirectionalLight('#fff4df', 1.8)
  readonly #ground = new Mesh(new PlaneGeometry(1, 1), new ShadowMaterial({ opacity: 0.16, depthWrite: false }))

  constructor(scene: Scene) {
    scene.environment = this.#room
    scene.environmentRotation.x = Math.PI / 2 // the room has Y up
    scene.environmentIntensity = 0.3
    const fill = new DirectionalLight('#d8ecff', 1)
    fill.position.set(100, 70, 80)
    this.#key.castShadow = true
    this.#key.shadow.mapSize.set(1024, 1024)
    this.#key.shadow.normalBias = 0.15
    this.#ground.receiveShadow = true
    const sky = new HemisphereLight('#ffffff', '#52664c', 1.1)
    sky.position.set(0, 0, 1)
    scene.add(sky, this.#key, this.#key.target, this.#ground, fill)
  }

  /** Puts ground and light where the models are. A see-through model would show the ground through itself. */
  follow(models: Box3, isTranslucent: boolean): void {
    this.#ground.visible = !models.isEmpty() && !isTranslucent
    if (models.isEmpty()) return
    const centre = models.getCenter(new Vector3())
    const radius = Math.max(10, models.getSize(new Vector3()).length())
    this.#ground.position.set(centre.x, centre.y, models.min.z - 0.3)
    this.#ground.scale.setScalar(4 * radius)
    this.#key.position.set(-radius, -radius, 2 * radius).add(centre)
    this.#key.target.position.copy(centre)
    const { camera } = this.#key.shadow
    Object.assign(camera, { left: -radius, right: radius, top: radius, bottom: -radius, near: 0.1, far: 6 * radius })
    camera.updateProjectionMatrix()
  }

  dispose(): void {
    this.#room.dispose()
    this.#ground.geometry.dispose()
    this.#ground.material.dispose()
    this.#key.dispose()
  }
}
