import {
  type Camera,
  DirectionalLight,
  Group,
  HemisphereLight,
  NeutralToneMapping,
  Scene,
  type Vector3,
  WebGLRenderer,
} from 'three'
import { previewPixelRatio } from '../three/pixel-ratio.ts'
import { roomLight } from '../three/room-light.ts'

const LEVELS = {
  flat: { sky: 1.15, key: 0.85, fill: 0.3, room: 0.3 },
  full: { sky: 0.8, key: 1.6, fill: 0.45, room: 0.55 },
}

/** Where a model is lit and drawn: everything but the model and the camera. */
export class Studio {
  readonly scene = new Scene()
  readonly surface = document.createElement('canvas')
  readonly #renderer: WebGLRenderer
  readonly #room = roomLight()
  readonly #sky = new HemisphereLight('#ffffff', '#b7c5bc')
  readonly #key = new DirectionalLight('#ffffff')
  readonly #fill = new DirectionalLight('#ffffff')
  /** Goes with the camera, so that light always falls from the same side of the picture. */
  readonly #rig = new Group()
  #drawn = ''

  constructor() {
    const context = this.surface.getContext('webgl2', { antialias: true })
    if (!context) throw new Error('3D views need WebGL, which this window doesn’t offer. Restart the application.')
    this.#renderer = new WebGLRenderer({ canvas: this.surface, context })
    this.#renderer.toneMapping = NeutralToneMapping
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
    const { clientWidth: width, clientHeight: height } = this.surface.parentElement ?? this.surface
    if (width < 1 || height < 1) return
    const ratio = previewPixelRatio(width, height, window.devicePixelRatio, isMoving)
    const size = [width, height, ratio].join()
    if (size !== this.#drawn) {
      this.#renderer.setPixelRatio(ratio)
      this.#renderer.setSize(width, height)
      this.#drawn = size
    }
    this.#rig.position.copy(target)
    this.#rig.quaternion.copy(camera.quaternion)
    this.#rig.scale.setScalar(span)
    this.#renderer.render(this.scene, camera)
  }

  dispose(): void {
    this.#room.dispose()
    this.#renderer.dispose()
    this.#renderer.forceContextLoss() // browsers keep few of them, and would take away one that is in use
    this.surface.remove()
  }
}
