import { setImmediate } from 'node:timers/promises'
import { Document, NodeIO, type Material } from '@gltf-transform/core'
import { bounds, rect, type Polygon } from '@orvenix/common/polygons'
import { asArea, loadAreas, outlinesOf, type Areas } from '../pcb/areas.ts'
import { holeShapes } from './board-layers.ts'
import { isFitted, partBody, type PartBody } from './bodies.ts'
import { isBareHole, padShapes } from '../pcb/pads.ts'
import { boardAreas, type BoardPart, type BoardScene } from '../pcb/scene.ts'
import { circlePoints, filled } from '../shapes.ts'

export interface BoardModel {
  glb: Uint8Array
  /** One sentence for each part that couldn't be shown. */
  warnings: string[]
  /** Parts that are fitted, and how many of them the model shows. */
  parts: { total: number; shown: number }
  /** In board millimetres; `z` counts from the board's underside. */
  bounds: { minX: number; minY: number; maxX: number; maxY: number; minZ: number; maxZ: number }
}

/** In bytes. Readers of models take no more. */
const LARGEST_MODEL = 10 * 1024 * 1024

const COLOURS = {
  board: '#2f6b3a',
  copper: '#3e8049',
  pad: '#d5b271',
  print: '#e6ebdf',
  lead: '#c3c9cc',
}

/** Bodies by the letters of their references; most others are black. */
const BODIES: Record<string, string> = {
  C: '#b0946a',
  D: '#d9d3bd',
  LED: '#e9dfb0',
  J: '#b9bfc2',
  P: '#b9bfc2',
  CN: '#b9bfc2',
  USB: '#b9bfc2',
  X: '#c5cacd',
  Y: '#c5cacd',
}
const OTHER_BODY = '#23272b'

/**
 * The made board with its parts as a 3D model in metres: x to the right, y up from the underside, z towards the board's
 * lower edge. Its own surfaces are nodes that begin with "board_"; every part is a node with its reference as its name.
 * It takes up to seconds, so other work gets its turn between the steps.
 */
export async function boardModel(scene: BoardScene): Promise<BoardModel> {
  const areas = await loadAreas()
  const model = new Model(areas)
  const { thickness } = scene
  const solid = boardSolid(scene, areas)
  await setImmediate()
  model.node('board_PCB').prism(solid, 0, thickness, COLOURS.board)
  await setImmediate()
  await addSurfaces(scene, model, areas, solid)

  const warnings: string[] = []
  const fitted = scene.parts.filter(isFitted)
  const outlines = [...solid]
  let [minZ, maxZ] = [0, thickness]
  for (const part of fitted) {
    const body = partBody(part)
    if (!body) {
      warnings.push(`Could not add 3D model for ${part.ref || part.footprint}.`)
      continue
    }
    const top = part.flipped ? 0 : thickness
    const away = part.flipped ? -1 : 1
    const node = model.node(part.ref || part.footprint)
    node.prism([asArea(body.outline)], top, top + away * body.height, bodyColour(part))
    node.prism(leads(part, body, areas), top, top + away * leadHeight(part, body.height), COLOURS.lead)
    minZ = Math.min(minZ, top + away * body.height)
    maxZ = Math.max(maxZ, top + away * body.height)
    outlines.push(body.outline)
  }
  await setImmediate()
  return {
    glb: await model.write(LARGEST_MODEL),
    warnings,
    parts: { total: fitted.length, shown: fitted.length - warnings.length },
    bounds: { ...bounds(outlines), minZ, maxZ },
  }
}

/** A board whose edge isn't drawn yet still shows its parts on something. */
function boardEdges(scene: BoardScene): Polygon[] {
  const { minX, minY, maxX, maxY } = scene.box
  const edges = boardAreas(scene).map(({ edge }) => asArea(edge))
  return edges.length > 0 ? edges : [rect([minX, minY], [maxX, maxY])]
}

function boardSolid(scene: BoardScene, areas: Areas): Polygon[] {
  const cutOuts = boardAreas(scene).flatMap(({ holes }) => holes.map(asArea))
  const holes = outlinesOf(holeShapes(scene)).map((hole) => {
    // There are thousands of small ones, and half of their corners will do.
    const { minX, maxX } = bounds([hole])
    return maxX - minX < 1.2 && hole.length > 20 ? hole.filter((_, index) => index % 2 === 0) : hole
  })
  return areas.combine(boardEdges(scene), [...cutOuts, ...holes])
}

/** Copper, print and pads on both sides, each a little above the one below it. */
async function addSurfaces(scene: BoardScene, model: Model, areas: Areas, solid: Polygon[]) {
  const { minX, minY, maxX, maxY } = scene.box
  // Viewers can't tell surfaces apart that are closer than this.
  const step = Math.max(0.02, Math.hypot(maxX - minX, maxY - minY) * 4e-4)
  const [front, back] = [scene.copper[0], scene.copper.at(-1)]
  const edge = boardEdges(scene)
  for (const [side, copper] of [
    ['F', front],
    ['B', back],
  ] as const) {
    const height = (layer: number) => (side === 'F' ? scene.thickness + layer * step : -layer * step)
    const on = (layer: string | undefined) => [
      ...scene.drawings.filter((drawn) => drawn.layer === layer),
      ...scene.texts.filter((drawn) => drawn.layer === layer),
      ...scene.parts.flatMap((part) => part.drawings.filter((drawn) => drawn.layer === layer)),
      ...scene.parts.flatMap((part) => part.texts.flatMap((text) => (text.layer === layer ? text.shapes : []))),
    ]
    const tracks = scene.tracks.filter((track) => track.layer === copper)
    const covered = [
      ...scene.zones.flatMap((zone) => zone.fills.filter((fill) => fill.layer === copper)),
      ...tracks.map((track) => ({ ...track, closed: false, filled: false })),
      ...scene.vias.map((via) => filled(circlePoints([via.x, via.y], via.size / 2))),
      ...on(copper),
    ]
    const open = scene.parts.flatMap((part) =>
      part.pads
        .filter((pad) => pad.layers.includes(`${side}.Mask`) && !isBareHole(pad))
        .flatMap((pad) => padShapes(pad)),
    )
    await setImmediate()
    const pads = areas.combine(outlinesOf(open), [], solid)
    const facing = side === 'F' ? 1 : -1
    const copperAreas = areas.combine(outlinesOf(covered), pads, solid)
    await setImmediate()
    model.node('board_copper').sheet(copperAreas, height(1), facing, COLOURS.copper)
    await setImmediate()
    // Print never covers a pad: it lies below.
    const print = areas.combine(outlinesOf(on(`${side}.SilkS`), 4), [], edge)
    await setImmediate()
    model.node('board_silkscreen').sheet(print, height(2), facing, COLOURS.print)
    model.node('board_pads').sheet(pads, height(3), facing, COLOURS.pad)
    await setImmediate()
  }
}

function bodyColour({ ref }: BoardPart) {
  return BODIES[/^[A-Z]+/i.exec(ref)?.[0].toUpperCase() ?? ''] ?? OTHER_BODY
}

/** Chips with two ends have caps over their full height; other parts have flat leads. */
const isChip = (part: BoardPart) => part.pads.length === 2 && part.pads.every((pad) => pad.type === 'smd')

const leadHeight = (part: BoardPart, height: number) => (isChip(part) ? height * 1.02 : Math.min(0.25, height / 2))

/** What solder holds: the inner part of each pad. */
function leads(part: BoardPart, body: PartBody, areas: Areas): Polygon[] {
  const soldered = part.pads.filter((pad) => pad.type === 'smd' && pad.number !== '')
  const shapes = soldered.flatMap((pad) => {
    const inset = -0.15 * Math.min(pad.width, pad.height)
    return padShapes(pad, [inset, inset])
  })
  return areas.combine(outlinesOf(shapes), [], isChip(part) ? [asArea(body.outline)] : undefined)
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
  prism(polygons: Polygon[], from: number, to: number, colour: string) {
    const [low, high] = [Math.min(from, to), Math.max(from, to)]
    const triangles = this.#areas.triangulate(polygons)
    this.sheet(polygons, high, 1, colour, triangles)
    this.sheet(polygons, low, -1, colour, triangles)
    if (polygons.length === 0) return
    const mesh = this.#mesh(colour)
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
  readonly #areas: Areas

  constructor(areas: Areas) {
    this.#areas = areas
  }

  node(name: string): ModelNode {
    const node = this.#nodes.get(name) ?? new ModelNode(this.#areas)
    this.#nodes.set(name, node)
    return node
  }

  /** Very large boards lose their finest surfaces, so that the model stays below a size. */
  async write(largest: number): Promise<Uint8Array> {
    let glb = await this.#write()
    for (const name of ['board_copper', 'board_silkscreen']) {
      if (glb.length <= largest) break
      this.#nodes.delete(name)
      glb = await this.#write()
    }
    return glb
  }

  #write(): Promise<Uint8Array> {
    const document = new Document()
    const buffer = document.createBuffer()
    const scene = document.createScene('board')
    const materials = new Map<string, Material>()
    const materialOf = (colour: string) => {
      const known = materials.get(colour)
      if (known) return known
      const material = document.createMaterial(colour).setBaseColorFactor(linear(colour)).setRoughnessFactor(0.6)
      materials.set(colour, material.setMetallicFactor(0))
      return material
    }
    for (const [name, { meshes }] of this.#nodes) {
      if (meshes.size === 0) continue
      const mesh = document.createMesh(name)
      for (const [colour, { positions, normals, indices }] of meshes) {
        const vectors = (values: number[]) =>
          document.createAccessor().setType('VEC3').setArray(new Float32Array(values)).setBuffer(buffer)
        const small = positions.length / 3 < 65_536
        const order = document.createAccessor().setBuffer(buffer)
        const primitive = document
          .createPrimitive()
          .setAttribute('POSITION', vectors(positions))
          .setAttribute('NORMAL', vectors(normals))
          .setIndices(order.setArray(small ? new Uint16Array(indices) : new Uint32Array(indices)))
          .setMaterial(materialOf(colour))
        mesh.addPrimitive(primitive)
      }
      scene.addChild(document.createNode(name).setMesh(mesh))
    }
    return new NodeIO().writeBinary(document)
  }
}

/** Models hold the amount of light, not the values of a screen. */
function linear(colour: string): [number, number, number, number] {
  const part = (from: number) => {
    const value = parseInt(colour.slice(from, from + 2), 16) / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  }
  return [part(1), part(3), part(5), 1]
}
