import {
  CubeTexture,
  DataTexture,
  DataUtils,
  HalfFloatType,
  LinearFilter,
  LinearMipmapLinearFilter,
  Vector3,
} from 'three'

const SIZE = 32
const LEVELS = 4
const BASE = 0.45

/** Lamps on the ceiling and walls: where they are, and how much light they add. */
const LAMPS: [direction: Vector3, light: number][] = [
  [new Vector3(0.3, 1, 0.2), 0.9],
  [new Vector3(-1, 0.5, 0.4), 0.35],
  [new Vector3(0.8, 0.3, -0.9), 0.35],
]
for (const [direction] of LAMPS) direction.normalize()

/**
 * What a plain room with a few soft lamps reflects in smooth surfaces (the first level) to rough ones (the last). The library
 * can work that out for any room, but without a graphics card it takes seconds, in which the window stands still.
 */
export function roomLight(): CubeTexture {
  const levels = Array.from({ length: LEVELS + 1 }, (_, level) =>
    faces(SIZE >> level, Math.min(1, level / (LEVELS - 1))),
  )
  const texture = new CubeTexture(levels[0])
  texture.type = HalfFloatType
  texture.magFilter = LinearFilter
  texture.minFilter = LinearMipmapLinearFilter
  texture.generateMipmaps = false
  texture.isPMREMTexture = true
  // The library counts the first level here as well when it asks for their number and width.
  texture.mipmaps = levels
    .slice(1)
    .map((image, level) => ({ image, width: SIZE >> level, height: SIZE >> level })) as never
  texture.needsUpdate = true
  return texture
}

const faces = (size: number, blur: number) =>
  Array.from({ length: 6 }, (_, face) => {
    const data = new Uint16Array(size * size * 4)
    for (let at = 0; at < size * size; at++) {
      const [s, t] = [((at % size) + 0.5) * (2 / size) - 1, (Math.floor(at / size) + 0.5) * (2 / size) - 1]
      const light = DataUtils.toHalfFloat(lightFrom(directionOf(face, s, t), blur))
      data.set([light, light, light, DataUtils.toHalfFloat(1)], at * 4)
    }
    const image = new DataTexture(data, size, size)
    image.type = HalfFloatType
    return image
  })

function directionOf(face: number, s: number, t: number): Vector3 {
  const sides = [
    [1, -t, -s],
    [-1, -t, s],
    [s, 1, t],
    [s, -1, -t],
    [s, -t, 1],
    [-s, -t, -1],
  ] as const
  return new Vector3(...sides[face]!).normalize()
}

function lightFrom(direction: Vector3, blur: number): number {
  const sharpness = 14 * (1 - blur) ** 2 + 1.2
  const lamps = LAMPS.reduce(
    (sum, [lamp, light]) => sum + light * Math.sqrt(sharpness) * Math.exp(sharpness * (direction.dot(lamp) - 1)),
    0,
  )
  return BASE * (1 + 0.5 * direction.y) + lamps
}
