/*
 * Describes with Zod the part of glTF 2.0 JSON that is accepted, with a cap on the length of every
 * list. The small schemas for nodes, primitives, accessors, views and materials come together in
 * the exported one. Unknown keys are stripped while parsing, so only the parsed result, not the
 * input, is limited to the fields named here. An index is checked for its range alone, not for
 * whether its entry exists.
 */
import * as z from 'zod'

/**
 * Also bounds the element count of an accessor: 2,000,000 passes, 2,000,001 doesn't.
 */
const index = z.int().min(0).max(2_000_000)
const indices = z.array(index).max(20_000)
/**
 * Serves offsets as well as lengths; exactly 10,485,760 still passes.
 */
const byteCount = z
  .int()
  .min(0)
  .max(10 * 1024 * 1024)
const vector = (length: number) => z.array(z.number()).length(length)

const Node = z.object({
  mesh: index.optional(),
  children: indices.optional(),
  matrix: vector(16).optional(),
  translation: vector(3).optional(),
  rotation: vector(4).optional(),
  scale: vector(3).optional(),
})

/**
 * glTF takes a primitive without a mode as triangles, so the mode may be absent, while lines (1)
 * are refused.
 */
const TRIANGLES = 4

const Primitive = z.object({
  attributes: z.object({
    POSITION: index,
    NORMAL: index.optional(),
    TEXCOORD_0: index.optional(),
    COLOR_0: index.optional(),
  }),
  indices: index.optional(),
  material: index.optional(),
  mode: z.literal(TRIANGLES).optional(),
})

/**
 * glTF lets an accessor go without a view; here it is required, so elements have to come from
 * stored bytes.
 */
const Accessor = z.object({
  bufferView: index,
  byteOffset: byteCount.optional(),
  /** Signed and unsigned byte, signed and unsigned short, unsigned int, float. */
  componentType: z.literal([5120, 5121, 5122, 5123, 5125, 5126]),
  count: index,
  type: z.enum(['SCALAR', 'VEC2', 'VEC3', 'VEC4']),
  normalized: z.boolean().optional(),
  min: z.array(z.number()).max(4).optional(),
  max: z.array(z.number()).max(4).optional(),
})

/**
 * There is exactly one buffer, so 0 is the only index that can point to it.
 */
const BufferView = z.object({
  buffer: z.literal(0),
  byteOffset: byteCount.optional(),
  byteLength: byteCount,
  byteStride: z.int().min(4).max(252).optional(),
  /** Vertex attributes or vertex indices. */
  target: z.literal([34962, 34963]).optional(),
})

/**
 * Texture references aren't listed and are stripped, which leaves plain factors.
 */
const Material = z.object({
  pbrMetallicRoughness: z
    .object({
      baseColorFactor: vector(4).optional(),
      metallicFactor: z.number().optional(),
      roughnessFactor: z.number().optional(),
    })
    .optional(),
  emissiveFactor: vector(3).optional(),
  alphaMode: z.enum(['OPAQUE', 'MASK', 'BLEND']).optional(),
  alphaCutoff: z.number().optional(),
  doubleSided: z.boolean().optional(),
})

/**
 * The JSON chunk of a GLB model that is accepted: triangle meshes in the file's own data chunk. Textures, animations,
 * extensions and whatever else glTF knows are dropped, not refused.
 */
export const GlbJsonLimits = z.object({
  asset: z.object({ version: z.literal('2.0') }),
  scene: index.optional(),
  scenes: z.array(z.object({ nodes: indices })).max(128),
  nodes: z.array(Node).max(20_000),
  meshes: z
    .array(z.object({ primitives: z.array(Primitive).min(1).max(20_000) }))
    .min(1)
    .max(20_000),
  accessors: z.array(Accessor).max(50_000),
  bufferViews: z.array(BufferView).max(50_000),
  buffers: z.array(z.object({ byteLength: byteCount })).length(1),
  materials: z.array(Material).max(2048).optional(),
})
export type GlbJsonLimits = z.infer<typeof GlbJsonLimits>
