/*
 * Turns plain arrays of triangles into glTF meshes within one document. Each surface becomes a
 * primitive with its own positions, normals and indices, while materials and the buffer are shared
 * by all meshes that one builder adds. Use one builder per document, since its material cache
 * belongs to that document.
 */
import type { Accessor, Document, Material, Mesh } from '@gltf-transform/core'

/** Triangles of one material. */
export interface MeshSurface {
  /** In metres. */
  positions: number[]
  /**
   * Three numbers for each position, in the same order.
   */
  normals: number[]
  /**
   * Three per triangle, counted from 0 within this surface.
   */
  indices: number[]
  /** Red, green, blue and how opaque it is, as amounts of light. */
  colour: number[]
  roughness: number
  /** 1 for metal, else 0. */
  metallic: number
}

/** Adds meshes to a model file; equal materials are there once. */
export class MeshBuilder {
  readonly #document: Document
  readonly #materials = new Map<string, Material>()

  constructor(document: Document) {
    this.#document = document
  }

  mesh(name: string, surfaces: readonly MeshSurface[]): Mesh {
    const mesh = this.#document.createMesh(name)
    for (const { positions, normals, indices, ...look } of surfaces) {
      // 16 bits suffice for up to 65,535 vertices: the highest index is then 65,534, and glTF
      // reserves 65,535 in this width.
      const order = positions.length / 3 < 65_536 ? new Uint16Array(indices) : new Uint32Array(indices)
      mesh.addPrimitive(
        this.#document
          .createPrimitive()
          .setAttribute('POSITION', this.#accessor(new Float32Array(positions)).setType('VEC3'))
          .setAttribute('NORMAL', this.#accessor(new Float32Array(normals)).setType('VEC3'))
          .setIndices(this.#accessor(order))
          .setMaterial(this.#material(look)),
      )
    }
    return mesh
  }

  #accessor(array: Float32Array<ArrayBuffer> | Uint16Array<ArrayBuffer> | Uint32Array<ArrayBuffer>): Accessor {
    // A buffer is created only when the document has none, so all data lands in the first one; a
    // binary glTF file holds just one.
    const [buffer = this.#document.createBuffer()] = this.#document.getRoot().listBuffers()
    return this.#document.createAccessor().setArray(array).setBuffer(buffer)
  }

  #material({ colour, roughness, metallic }: Pick<MeshSurface, 'colour' | 'roughness' | 'metallic'>): Material {
    // Every value that shapes the material must be part of this key, or surfaces that differ in it
    // would share the first one's look.
    const key = [...colour, roughness, metallic].join()
    const [r = 0, g = 0, b = 0, a = 1] = colour
    const material =
      this.#materials.get(key) ??
      this.#document
        .createMaterial()
        .setBaseColorFactor([r, g, b, a])
        .setAlphaMode(a < 1 ? 'BLEND' : 'OPAQUE')
        .setRoughnessFactor(roughness)
        .setMetallicFactor(metallic)
    this.#materials.set(key, material)
    return material
  }
}
