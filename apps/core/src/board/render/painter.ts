import { type Camera, cameraFor, type View } from './camera.ts'
import type { LightMap } from './light.ts'
import { linear, MATERIAL_LIST } from './materials.ts'
import type { Vec } from './mesh.ts'
import type { Model } from './model.ts'
import type { Texture } from './textures.ts'
import { fill, layer, type Layer } from './raster.ts'

/** How often each pixel is looked at, each time at another place in it. */
const PASSES = 16
/**
 * In how many of the passes colours are worked out. The others take the last colour again where they meet the same flat area,
 * so that edges are as smooth as with all passes, several times faster.
 */
const SHADED = 4

const MATERIALS = {
  red: Float32Array.from(MATERIAL_LIST, ({ colour }) => colour[0]),
  green: Float32Array.from(MATERIAL_LIST, ({ colour }) => colour[1]),
  blue: Float32Array.from(MATERIAL_LIST, ({ colour }) => colour[2]),
  roughness: Float32Array.from(MATERIAL_LIST, ({ roughness }) => roughness),
  metal: Uint8Array.from(MATERIAL_LIST, ({ metal }) => (metal ? 1 : 0)),
  texture: Uint8Array.from(MATERIAL_LIST, ({ texture }) => (texture === 'board' ? 1 : texture === 'marks' ? 2 : 0)),
}
const LINEAR = Float32Array.from({ length: 256 }, (_, value) => linear(value / 255))
/** Screen values for amounts of light up to 2. Bright places lose their contrast slowly instead of all at once. */
const FINENESS = 8192
const SCREEN = Uint8ClampedArray.from({ length: 2 * FINENESS + 1 }, (_, index) => {
  const light = index / FINENESS
  const value = light < 0.7 ? light : 0.7 + 0.3 * (1 - Math.exp((0.7 - light) / 0.3))
  return Math.round(255 * (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055))
})

/** In pixels. */
const GRID = 8

/** What has been seen in each pixel so far. */
interface Exposure {
  /** Amounts of red, green and blue, and in how many passes there was anything. */
  sum: Float32Array
  /** Surface and colour that were seen last. */
  surface: Int32Array
  colour: Float32Array
}

/** A picture of the board before a light wall: red, green and blue of each pixel. */
export function paint(model: Model, view: View, width: number, height: number): Uint8ClampedArray {
  const camera = cameraFor(view, model, width, height)
  const screen = placed(model, camera, width, height)
  const count = width * height
  const seen = layer(width, height)
  const exposure = {
    sum: new Float32Array(count * 4),
    surface: new Int32Array(count).fill(-1),
    colour: new Float32Array(count * 3),
  }
  for (let pass = 0; pass < PASSES; pass++) {
    const x = (((pass + 0.5) * 0.7548776662) % 1) - 0.5
    const y = (((pass + 0.5) * 0.569840291) % 1) - 0.5
    fill(seen, screen, model.corners, x, y)
    shade(model, view, camera, { seen, screen, exposure, x, y, pass })
  }
  return develop(exposure.sum, backgroundOf(model, view, camera, width, height), width, height)
}

/** Where each point lies on the screen, and how near it is. */
function placed({ positions }: Model, { eye, right, up, forward, focus }: Camera, width: number, height: number) {
  const screen = new Float32Array(positions.length)
  for (let at = 0; at < positions.length; at += 3) {
    const x = positions[at]! - eye[0]
    const y = positions[at + 1]! - eye[1]
    const z = positions[at + 2]! - eye[2]
    const near = 1 / (x * forward[0] + y * forward[1] + z * forward[2])
    screen[at] = width / 2 + (x * right[0] + y * right[1] + z * right[2]) * focus * near
    screen[at + 1] = height / 2 - (x * up[0] + y * up[1] + z * up[2]) * focus * near
    screen[at + 2] = near
  }
  return screen
}

interface Look {
  seen: Layer
  screen: Float32Array
  exposure: Exposure
  /** How far this look is beside the middle of each pixel. */
  x: number
  y: number
  pass: number
}

/** Adds one look at each pixel to its exposure. */
function shade(model: Model, view: View, camera: Camera, { seen, screen, exposure, x: shiftX, y: shiftY, pass }: Look) {
  const { corners, normals, materials, surfaces, face, marks, light } = model
  const { width, height, near, triangle } = seen
  const { sum, surface, colour } = exposure
  const { eye, right, up, forward, focus } = camera
  const [eyeX, eyeY] = eye
  const over = view.turned ? -1 : 1
  // The lamps that shine in metal and varnish stand behind the board.
  const lampCos = Math.cos((view.around * Math.PI) / 180)
  const lampSin = Math.sin((view.around * Math.PI) / 180)
  const stride = PASSES / SHADED
  const isFresh = pass % stride === 0
  // Several looks at other places make finer pictures useful. Which size is taken changes from look to look.
  const finer = 0.4 + 0.5 * Math.log2(SHADED) + (pass / stride + 0.5) / SHADED - 0.5
  const nearness = 0.9 / Math.hypot(model.box.maxX - model.box.minX, model.box.maxY - model.box.minY)
  const texel = new Float32Array(4)
  for (let row = 0, at = 0; row < height; row++) {
    const slopeY = (height / 2 - row - 0.5 + shiftY) / focus
    for (let column = 0; column < width; column++, at++) {
      const index = triangle[at]!
      if (index < 0) continue
      if (!isFresh && surface[at] === surfaces[index]) {
        sum[at * 4]! += colour[at * 3]!
        sum[at * 4 + 1]! += colour[at * 3 + 1]!
        sum[at * 4 + 2]! += colour[at * 3 + 2]!
        sum[at * 4 + 3]! += 1
        continue
      }
      const slopeX = (column + 0.5 - shiftX - width / 2) / focus
      // Towards the camera.
      let viewX = -(forward[0] + right[0] * slopeX + up[0] * slopeY)
      let viewY = -(forward[1] + right[1] * slopeX + up[1] * slopeY)
      let viewZ = -(forward[2] + right[2] * slopeX + up[2] * slopeY)
      const depth = 1 / near[at]!
      const x = eyeX - viewX * depth
      const y = eyeY - viewY * depth
      const length = 1 / Math.sqrt(viewX * viewX + viewY * viewY + viewZ * viewZ)
      viewX *= length
      viewY *= length
      viewZ *= length

      const material = materials[index]!
      const texture = MATERIALS.texture[material]!
      const a = corners[index * 3]!
      let normalX = normals[a * 3]!
      let normalY = normals[a * 3 + 1]!
      let normalZ = normals[a * 3 + 2]!
      let arriving: number
      let red = MATERIALS.red[material]!
      let green = MATERIALS.green[material]!
      let blue = MATERIALS.blue[material]!
      let metal = MATERIALS.metal[material]!
      if (texture === 1) {
        const facing = Math.max(0.05, viewZ * normalZ)
        const fineness = Math.log2((face.perMm * depth) / focus / Math.sqrt(facing)) - finer
        fetch(face, x, y, fineness, texel)
        red = texel[0]!
        green = texel[1]!
        blue = texel[2]!
        metal = texel[3]!
        const lit = lightAt(light.face, x, y)
        arriving = lit * (0.3 + 0.7 * lit)
      } else {
        const b = corners[index * 3 + 1]!
        const c = corners[index * 3 + 2]!
        const px = column + 0.5 - shiftX
        const py = row + 0.5 - shiftY
        const ax = screen[a * 3]! - px
        const ay = screen[a * 3 + 1]! - py
        const bx = screen[b * 3]! - px
        const by = screen[b * 3 + 1]! - py
        const cx = screen[c * 3]! - px
        const cy = screen[c * 3 + 1]! - py
        let shareA = (bx * cy - by * cx) * screen[a * 3 + 2]!
        let shareB = (cx * ay - cy * ax) * screen[b * 3 + 2]!
        let shareC = (ax * by - ay * bx) * screen[c * 3 + 2]!
        const whole = 1 / (shareA + shareB + shareC)
        shareA *= whole
        shareB *= whole
        shareC *= whole
        arriving = light.points[a]! * shareA + light.points[b]! * shareB + light.points[c]! * shareC
        normalX = normalX * shareA + normals[b * 3]! * shareB + normals[c * 3]! * shareC
        normalY = normalY * shareA + normals[b * 3 + 1]! * shareB + normals[c * 3 + 1]! * shareC
        normalZ = normalZ * shareA + normals[b * 3 + 2]! * shareB + normals[c * 3 + 2]! * shareC
        if (texture === 2 && Math.abs(normalZ) > 0.95) {
          fetch(marks, x, y, Math.log2((marks.perMm * depth) / focus) - finer, texel)
          const cover = texel[3]!
          red += (texel[0]! - red) * cover
          green += (texel[1]! - green) * cover
          blue += (texel[2]! - blue) * cover
          metal *= 1 - cover
        }
      }

      const facing = Math.max(0, normalX * viewX + normalY * viewY + normalZ * viewZ)
      // The lamps are near: each place of the board sees them in another direction.
      let mirrorX = 2 * facing * normalX - viewX + x * nearness
      let mirrorY = 2 * facing * normalY - viewY + y * nearness
      let mirrorZ = 2 * facing * normalZ - viewZ
      const size = 1 / Math.sqrt(mirrorX * mirrorX + mirrorY * mirrorY + mirrorZ * mirrorZ)
      mirrorX *= size
      mirrorY *= size
      mirrorZ *= size
      const roughness = MATERIALS.roughness[material]!
      const roomX = mirrorX * over
      const seen = room(
        roomX * lampCos + mirrorY * lampSin,
        mirrorY * lampCos - roomX * lampSin,
        mirrorZ * over,
        roughness,
      )
      const open = Math.min(1, arriving * 1.3)
      const slant = (1 - facing) * (1 - facing)
      const edge = slant * slant * (1 - facing) * (1 - roughness)
      const gloss = (0.022 + 0.2 * edge) * (1 - metal) * Math.min(1.6, seen * seen) * open
      const matte = (1 - metal) * arriving
      const mirror = metal * seen * (0.25 + 0.75 * open)
      red = red * (matte + mirror) + gloss
      green = green * (matte + mirror) + gloss
      blue = blue * (matte + mirror) + gloss
      sum[at * 4]! += red
      sum[at * 4 + 1]! += green
      sum[at * 4 + 2]! += blue
      sum[at * 4 + 3]! += 1
      surface[at] = surfaces[index]!
      colour[at * 3] = red
      colour[at * 3 + 1] = green
      colour[at * 3 + 2] = blue
    }
  }
}

/** Lays what was seen over the background, and turns amounts of light into values of a screen. */
function develop(sum: Float32Array, backs: Float32Array, width: number, height: number): Uint8ClampedArray {
  const pixels = new Uint8ClampedArray(width * height * 3)
  const columns = Math.ceil(width / GRID) + 2
  for (let row = 0, at = 0; row < height; row++) {
    const down = (row % GRID) / GRID
    const first = Math.floor(row / GRID) * columns
    for (let column = 0; column < width; column++, at++) {
      const count = sum[at * 4 + 3]!
      let back = 0
      if (count < PASSES) {
        const place = first + Math.floor(column / GRID)
        const right = (column % GRID) / GRID
        const upper = backs[place]! * (1 - right) + backs[place + 1]! * right
        const lower = backs[place + columns]! * (1 - right) + backs[place + columns + 1]! * right
        back = (upper * (1 - down) + lower * down) * (1 - count / PASSES)
      }
      for (let part = 0; part < 3; part++) {
        const amount = (sum[at * 4 + part]! / PASSES + back) * FINENESS
        pixels[at * 3 + part] = SCREEN[Math.min(2 * FINENESS, amount) | 0]!
      }
    }
  }
  return pixels
}

/** A wall that darkens to its corners, and the table with the board's shadow; so smooth that some places are enough. */
function backgroundOf(
  { light: { ground }, low, high }: Model,
  { turned }: View,
  { eye, right, up, forward, focus }: Camera,
  width: number,
  height: number,
): Float32Array {
  const table = turned ? high : low
  const columns = Math.ceil(width / GRID) + 2
  const backs = new Float32Array(columns * (Math.ceil(height / GRID) + 2))
  for (let index = 0; index < backs.length; index++) {
    const [column, row] = [(index % columns) * GRID, Math.floor(index / columns) * GRID]
    const [offX, offY] = [(column / width) * 2 - 1, (row / height) * 2 - 1]
    const away = Math.min(1, (offX * offX + offY * offY) / 2)
    const [slopeX, slopeY] = [(column - width / 2) / focus, (height / 2 - row) / focus]
    const ray = [0, 1, 2].map((axis) => forward[axis]! + right[axis]! * slopeX + up[axis]! * slopeY) as Vec
    const depth = (table - eye[2]) / ray[2]
    const lit = depth > 0 ? lightAt(ground, eye[0] + ray[0] * depth, eye[1] + ray[1] * depth) : 1
    backs[index] = (0.9 - 0.16 * away) * (1 - 0.85 * (1 - lit))
  }
  return backs
}

/** What a mirror shows of the room, x to the camera's right, y away from it: a dim room, a bright wall at the back, lamps. */
function room(x: number, y: number, z: number, roughness: number): number {
  const soft = 0.05 + roughness * 0.45
  const sky = 0.25 + 0.4 * step(-0.1, 1.1, z) + 0.4 * step(0.15, -0.35, z)
  const wall = step(0.1, 0.9, y) * step(-0.1 - soft, 0.2, z) * (1 - step(0.42 - soft, 0.56 + soft, z))
  const left = step(0.86 - soft, 0.9 + soft, -0.78 * x + 0.15 * y + 0.6 * z)
  const above = step(0.93 - soft, 0.95 + soft, 0.15 * x - 0.1 * y + 0.98 * z)
  return sky + 1.5 * wall + 1.1 * left + 0.35 * above
}

function step(from: number, to: number, value: number): number {
  const share = Math.min(1, Math.max(0, (value - from) / (to - from)))
  return share * share * (3 - 2 * share)
}

/** The colour at a place of the board, between four texels of the fitting size. */
function fetch({ data, levels, perMm }: Texture, x: number, y: number, fineness: number, into: Float32Array): void {
  const level = Math.min(levels.length - 1, Math.max(0, Math.round(fineness)))
  const { offset, width, height } = levels[level]!
  const scale = perMm / 2 ** level
  const u = Math.min(width - 1.001, Math.max(0, x * scale + width / 2 - 0.5))
  const v = Math.min(height - 1.001, Math.max(0, height / 2 - y * scale - 0.5))
  const column = u | 0
  const row = v | 0
  const right = u - column
  const down = v - row
  const at = offset + (row * width + column) * 4
  const below = at + width * 4
  const d = right * down
  const c = down - d
  const b = right - d
  const a = 1 - right - c
  into[0] =
    LINEAR[data[at]!]! * a + LINEAR[data[at + 4]!]! * b + LINEAR[data[below]!]! * c + LINEAR[data[below + 4]!]! * d
  into[1] =
    LINEAR[data[at + 1]!]! * a +
    LINEAR[data[at + 5]!]! * b +
    LINEAR[data[below + 1]!]! * c +
    LINEAR[data[below + 5]!]! * d
  into[2] =
    LINEAR[data[at + 2]!]! * a +
    LINEAR[data[at + 6]!]! * b +
    LINEAR[data[below + 2]!]! * c +
    LINEAR[data[below + 6]!]! * d
  into[3] = (data[at + 3]! * a + data[at + 7]! * b + data[below + 3]! * c + data[below + 7]! * d) / 255
}

function lightAt({ width, height, x: left, y: low, step: size, values }: LightMap, x: number, y: number): number {
  const u = Math.min(width - 1.001, Math.max(0, (x - left) / size))
  const v = Math.min(height - 1.001, Math.max(0, (y - low) / size))
  const column = u | 0
  const row = v | 0
  const at = row * width + column
  const right = u - column
  const down = v - row
  return (
    (values[at]! * (1 - right) + values[at + 1]! * right) * (1 - down) +
    (values[at + width]! * (1 - right) + values[at + width + 1]! * right) * down
  )
}
