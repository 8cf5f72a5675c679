import { setImmediate } from 'node:timers/promises'
import { Document, type Mesh as GltfMesh, NodeIO } from '@gltf-transform/core'
import { bounds, type Polygon } from '@orvenix/common/polygons'
import { loadAreas, outlinesOf, type Areas } from '../pcb/areas.ts'
import { holeShapes } from './board-layers.ts'
import { boardEdges, boardSolid } from './board-solid.ts'
import { isFitted, nodeName } from './bodies.ts'
import { copperOn, drawnOn } from './layer-shapes.ts'
import { MeshBuilder, type MeshSurface } from './mesh-builder.ts'
import { partRoom, type Room, roomAround } from './part-boxes.ts'
import { partShape, type PartShape, type PartSurface } from './part-surfaces.ts'
import { isBareHole, padShapes } from '../pcb/pads.ts'
import type { BoardPart, BoardScene } from '../pcb/scene.ts'
import { inStrips } from '../pcb/strips.ts'
import { boardLooks, GREEN_MASK, lit } from '../render/looks.ts'
import { lightOf } from '../render/materials.ts'

export interface BoardModel {
  glb: Uint8Array
  /** Parts that belong on the board, but of which nothing says how large they are. */
  undrawn: string[]
  /** What the board and each part take up, by the names of their nodes. To be seen, these stand a little apart. */
  rooms: Map<string, Room>
}

/** In bytes. Readers of models take no more. */
const LARGEST_MODEL = 10 * 1024 * 1024

/** In bytes, of each part's place in it. */
const NODE_SIZE = 200

/** In millimetres. Nobody sees more of a large board, and its model is half as large with it. */
const DETAIL = 0.02
/** Boards up to this size are looked at from so near that round things would show their corners. */
const SMALL = 40

const EDGE = '#b9ae7e'

/** The usual mask over the bare board and over copper. In a viewer's light boards look best a little paler than in a picture. */
const GREEN = ['#2f6b3a', '#3e8049'] as const

function coloursOf(scene: BoardScene) {
  const { mask, finish, print } = boardLooks(scene)
  const [board, copper] = mask === GREEN_MASK ? GREEN : [lit(mask[1], 1.05), lit(mask[1], 1.3)]
  return { board, copper, pad: lit(finish, 0.9), print: lit(print, 0.95) }
}

/**
 * The made board with its parts as a 3D model in metres: x to the right, y up from the underside, z towards the board's
 * lower edge. Its own surfaces are nodes that begin with "board_"; every part is a node with its reference as its name.
 * It takes up to seconds, so other work gets its turn between the steps.
 */
export async function boardModel(scene: BoardScene): Promise<BoardModel> {
  const isSmall = longestSide(scene) <= SMALL
  const areas = await loadAreas(isSmall ? DETAIL / 8 : DETAIL)
  const model = new Model(areas)
  const { thickness } = scene
  const colours = coloursOf(scene)
  const solid = boardSolid(scene, areas, isSmall ? outlinesOf(holeShapes(scene), 24) : drilled(scene))
  await setImmediate()
  model.node('board_PCB').prism(solid, 0, thickness, colours.board, EDGE)
  await setImmediate()
  // Viewers can't tell surfaces apart that are closer than this.
  const { minX, minY, maxX, maxY } = scene.box
  const step = Math.max(0.02, Math.hypot(maxX - minX, maxY - minY) * 4e-4)
  const onPads = 3 * step

  const undrawn: string[] = []
  const rooms = new Map<string, Room>([['board_PCB', { ...bounds(solid), minZ: 0, maxZ: thickness }]])
  for (const part of scene.parts.filter(isFitted)) {
    const shape = partShape(part, thickness)
    if (!shape) {
      undrawn.push(nodeName(part))
      continue
    }
    model.part(part, shape, part.flipped ? -onPads : thickness + onPads)
    const room = partRoom(part, thickness)
    const name = nodeName(part)
    const others = rooms.get(name)
    if (room) rooms.set(name, others ? roomAround([others, room]) : room)
    await setImmediate()
  }
  await addSurfaces(scene, colours, model, areas, solid, step, isSmall ? 24 : 8)
  return { glb: await model.write(), undrawn, rooms }
}

const longestSide = ({ box }: BoardScene) => Math.max(box.maxX - box.minX, box.maxY - box.minY)

const drilled = (scene: BoardScene): Polygon[] =>
  outlinesOf(holeShapes(scene)).map((hole) => {
    // There are thousands of small ones, and half of their corners will do.
    const { minX, maxX } = bounds([hole])
    return maxX - minX < 1.2 && hole.length > 20 ? hole.filter((_, index) => index % 2 === 0) : hole
  })

/** Copper, print and pads on both sides, each a little above the one below it. */
async function addSurfaces(
  scene: BoardScene,
  colours: ReturnType<typeof coloursOf>,
  model: Model,
  areas: Areas,
  solid: Polygon[],
  step: number,
  roundness: number,
) {
  const sides = ([1, -1] as const).map((facing) => {
    const [name, copper] = facing > 0 ? ['F', scene.copper[0]] : ['B', scene.copper.at(-1)]
    const open = scene.parts.flatMap(({ pads }) =>
      pads.filter((pad) => pad.layers.includes(`${name}.Mask`) && !isBareHole(pad)).flatMap((pad) => padShapes(pad)),
    )
    return { facing, name, copper, pads: outlinesOf(open, roundness) }
  })
  type Side = (typeof sides)[number]
  /** Whether there was room for it. */
  async function add(name: string, layer: number, colour: string, most: number, areasOf: (side: Side) => Polygon[][]) {
    const node = model.node(name)
    for (const side of sides) {
      const height = side.facing > 0 ? scene.thickness + layer * step : -layer * step
      for (const [covered = [], ...others] of model.size > most ? [] : inStrips(...areasOf(side))) {
        await setImmediate()
        node.sheet(areas.combine(covered, ...others), height, side.facing, colour)
        if (model.size > most) break
      }
    }
    if (model.size > most) node.meshes.clear()
    return model.size <= most
  }
  await add('board_pads', 3, colours.pad, Infinity, ({ pads }) => [pads, [], solid])
  const edge = boardEdges(scene)
  // Print never covers a pad: it lies below.
  const print = ({ name }: Side) => [outlinesOf(drawnOn(scene, `${name}.SilkS`), 4), [], edge]
  const isPrinted = await add('board_silkscreen', 2, colours.print, LARGEST_MODEL, print)
  const copper = ({ copper: layer, pads }: Side) => [outlinesOf(copperOn(scene, layer), roundness), pads, solid]
  if (isPrinted) await add('board_copper', 1, colours.copper, LARGEST_MODEL, copper)
}

interface Mesh {
  positions: number[]
  normals: number[]
  indices: number[]
}

/** One node: everything of one colour in it is one mesh primitive. */
class ModelNode {
  readonly meshes = new Map<string, Mesh>()
  readonly #areas: Areas

  constructor(areas: Areas) {
    this.#areas = areas
  }

  /** A flat area at a height, seen from above (1) or from below (-1). */
  sheet(
    polygons: Polygon[],
    height: number,
    facing: 1 | -1,
    colour: string,
    triangles = this.#areas.triangulate(polygons),
  ) {
    if (polygons.length === 0) return
    const mesh = this.#mesh(colour)
    const first = mesh.positions.length / 3
    for (const polygon of polygons) for (const [x, y] of polygon) add(mesh, x, height, y, 0, facing, 0)
    for (const [a, b, c] of triangles) {
      mesh.indices.push(first + a, first + (facing > 0 ? c : b), first + (facing > 0 ? b : c))
    }
  }

  /** An area with thickness. */
  prism(polygons: Polygon[], low: number, high: number, colour: string, edgeColour: string) {
    for (const [strip] of inStrips(polygons)) {
      const triangles = this.#areas.triangulate(strip)
      this.sheet(strip, high, 1, colour, triangles)
      this.sheet(strip, low, -1, colour, triangles)
    }
    if (polygons.length === 0) return
    const mesh = this.#mesh(edgeColour)
    for (const polygon of polygons) {
      let [x, y] = polygon.at(-1) ?? [0, 0]
      for (const [nextX, nextY] of polygon) {
        const length = Math.hypot(nextX - x, nextY - y) || 1
        const [outX, outY] = [(nextY - y) / length, (x - nextX) / length]
        const first = mesh.positions.length / 3
        add(mesh, x, low, y, outX, 0, outY)
        add(mesh, nextX, low, nextY, outX, 0, outY)
        add(mesh, nextX, high, nextY, outX, 0, outY)
        add(mesh, x, high, y, outX, 0, outY)
        mesh.indices.push(first, first + 2, first + 1, first, first + 3, first + 2)
        ;[x, y] = [nextX, nextY]
      }
    }
  }

  #mesh(colour: string): Mesh {
    const mesh = this.meshes.get(colour) ?? { positions: [], normals: [], indices: [] }
    this.meshes.set(colour, mesh)
    return mesh
  }
}

function add(mesh: Mesh, x: number, y: number, z: number, normalX: number, normalY: number, normalZ: number) {
  mesh.positions.push(x / 1000, y / 1000, z / 1000)
  mesh.normals.push(normalX, normalY, normalZ)
}

class Model {
  readonly #nodes = new Map<string, ModelNode>()
  readonly #parts: { part: BoardPart; shape: PartShape; height: number }[] = []
  readonly #shapes = new Map<string, PartShape>()
  readonly #areas: Areas

  constructor(areas: Areas) {
    this.#areas = areas
  }

  /** About how many bytes it takes so far. */
  get size(): number {
    const meshes = [...this.#nodes.values()].flatMap((node) => [...node.meshes.values()])
    const surfaces = [...this.#shapes.values()].flatMap((shape) => shape.surfaces)
    const geometry = [...meshes, ...surfaces].reduce(
      (sum, { positions, normals, indices }) => sum + 4 * (positions.length + normals.length + indices.length),
      0,
    )
    return geometry + NODE_SIZE * this.#parts.length
  }

  node(name: string): ModelNode {
    const node = this.#nodes.get(name) ?? new ModelNode(this.#areas)
    this.#nodes.set(name, node)
    return node
  }

  /** A part at a height, named by its reference. */
  part(part: BoardPart, shape: PartShape, height: number) {
    this.#parts.push({ part, shape, height })
    this.#shapes.set(shape.key, shape)
  }

  write(): Promise<Uint8Array> {
    const document = new Document()
    const scene = document.createScene('board')
    const builder = new MeshBuilder(document)
    for (const [name, { meshes }] of this.#nodes) {
      if (meshes.size === 0) continue
      const surfaces = [...meshes].map(([colour, { indices, ...mesh }]): MeshSurface => {
        return { ...mesh, indices, colour: [...lightOf(colour), 1], roughness: 0.6, metallic: 0 }
      })
      scene.addChild(document.createNode(name).setMesh(builder.mesh(name, surfaces)))
    }
    const shapes = new Map<string, GltfMesh>()
    for (const { part, shape, height } of this.#parts) {
      const mesh = shapes.get(shape.key) ?? builder.mesh(part.footprint, shape.surfaces.map(partSurface))
      shapes.set(shape.key, mesh)
      const turn = (part.angle * Math.PI) / 360
      const node = document
        .createNode(nodeName(part))
        .setMesh(mesh)
        .setTranslation([part.x / 1000, height / 1000, part.y / 1000])
        .setRotation([0, Math.sin(turn), 0, Math.cos(turn)])
      scene.addChild(node)
    }
    return new NodeIO().writeBinary(document)
  }
}

/** From millimetres with z up, and y towards the board's upper edge. */
function partSurface({ material, positions, normals, indices }: PartSurface): MeshSurface {
  const turned = (vectors: number[], scale: number) =>
    vectors.map((_, at) => {
      const axis = at % 3
      const value = axis === 0 ? vectors[at]! : axis === 1 ? vectors[at + 1]! : -vectors[at - 1]!
      return value * scale
    })
  return {
    positions: turned(positions, 0.001),
    normals: turned(normals, 1),
    indices,
    colour: [...material.colour, 1],
    roughness: material.roughness,
    metallic: material.metal ? 0.6 : 0, // whole metal is dark where there is nothing to reflect
  }
}
