import { type Camera, DirectionalLight, Group, HemisphereLight, NeutralToneMapping, Scene, type Vector3 } from 'three'
import { DrawingSurface } from '../three/drawing-surface.ts'
import { roomLight } from '../three/room-light.ts'

const LEVELS = {
  flat: { sky: 1.15, key: 0.85, fill: 0.3, room: 0.3 },
  full: { sky: 0.8, key: 1.6, fill: 0.45, room: 0.55 },
}

/** Where a model is lit and drawn: everything but the model and the camera. */
export class Studio {
  readonly scene = new Scene()
  readonly #drawing = new DrawingSurface()
  readonly surface = this.#drawing.canvas
  readonly #room = roomLight()
  readonly #sky = new HemisphereLight('#ffffff', '#b7c5bc')
  readonly #key = new DirectionalLight('#ffffff')
  readonly #fill = new DirectionalLight('#ffffff')
  /** Goes with the camera, so that light always falls from the same side of the picture. */
  readonly #rig = new Group()

  constructor() {
    this.#drawing.renderer.toneMapping = NeutralToneMapping
    this.scene.environment = this.#room
    this.#key.position.set(-1, 1.5, 2)
    this.#fill.position.set(1, -0.5, 1)
    this.#rig.add(this.#key, this.#fill, this.#key.target, this.#fill.target)
    this.scene.add(this.#sky, this.#rig)
    this.light('full')
  }

  light(look: keyof typeof LEVELS): void {
    const { sky, key, fill, room } = LEVELS[look]
    this.#sky.intensity = sky
    this.#key.intensity = key
    this.#fill.intensity = fill
    this.scene.environmentIntensity = room
  }

  /** `span` is the model's largest measure. */
  draw(camera: Camera, target: Vector3, span: number, isMoving: boolean): void {
    if (!this.#drawing.resize(isMoving)) return
    this.#rig.position.copy(target)
    this.#rig.quaternion.copy(camera.quaternion)
    this.#rig.scale.setScalar(span)
    this.#drawing.renderer.render(this.scene, camera)
  }

  dispose(): void {
    this.#room.dispose()
    this.#drawing.dispose()
  }
}
