/*
 * Checks which glTF JSON the schema lets through and which it refuses, starting from one minimal
 * model that passes. One test adds unknown keys and expects them gone from the result; the table
 * swaps one top-level key per row and expects a single issue, so a row must break one rule only.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { GlbJsonLimits } from './gltf.ts'

/**
 * Three vertices of three 4-byte floats make 3 × 3 × 4 = 36 bytes, the length of the view and the
 * buffer below.
 */
const accessor = { bufferView: 0, componentType: 5126, count: 3, type: 'VEC3' }
const primitive = { attributes: { POSITION: 0 } }
const triangle = {
  asset: { version: '2.0' },
  scenes: [{ nodes: [0] }],
  nodes: [{ mesh: 0 }],
  meshes: [{ primitives: [primitive] }],
  accessors: [accessor],
  bufferViews: [{ buffer: 0, byteLength: 36 }],
  buffers: [{ byteLength: 36 }],
}

test('textures and extensions are dropped', () => {
  // The skin sits inside a node, so nested objects must lose unknown keys as well.
  const textured = { ...triangle, textures: [{}], extensionsRequired: ['any'], nodes: [{ mesh: 0, skin: 1 }] }
  expect(GlbJsonLimits.parse(textured)).toEqual(triangle)
})

// The spread is shallow: a change replaces the whole list under its key. 10_485_761 is one byte
// above the limit.
test.each<[string, object]>([
  ['a second buffer', { buffers: [{ byteLength: 36 }, { byteLength: 36 }] }],
  ['a view of another buffer', { bufferViews: [{ buffer: 1, byteLength: 36 }] }],
  ['a buffer above 10 MiB', { buffers: [{ byteLength: 10_485_761 }] }],
  ['a stride of 2', { bufferViews: [{ buffer: 0, byteLength: 36, byteStride: 2 }] }],
  ['no mesh', { meshes: [] }],
  ['an empty mesh', { meshes: [{ primitives: [] }] }],
  ['lines', { meshes: [{ primitives: [{ ...primitive, mode: 1 }] }] }],
  ['signed integers', { accessors: [{ ...accessor, componentType: 5124 }] }],
  ['too many elements', { accessors: [{ ...accessor, count: 2_000_001 }] }],
  ['a matrix of 15 numbers', { nodes: [{ matrix: Array.from({ length: 15 }, () => 0) }] }],
])('%s is refused', (_case, change) => expect(issues(GlbJsonLimits, { ...triangle, ...change })).toHaveLength(1))
