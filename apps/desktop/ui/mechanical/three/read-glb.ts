import { base64ToBytes } from '@orvenix/common/base64'
import { TextureLoader } from 'three'
import { type GLTF, GLTFLoader, type GLTFParser } from 'three/addons/loaders/GLTFLoader.js'

const MAGIC = 0x46546c67 // "glTF"

/** What the library reads only with further decoders. */
const COMPRESSED = new Set(['KHR_draco_mesh_compression', 'EXT_meshopt_compression', 'KHR_texture_basisu'])

/** Three corners for each of so many triangles that can be shown. */
const MOST_VALUES = 18_000_000
/** Large assemblies have some thousand. */
const MOST_NODES = 40_000

const DEEPEST = 1000

interface GltfNode {
  children?: number[]
}

/** The library would follow a ring for ever, and nodes that share others to millions of copies. */
function areTrees(nodes: GltfNode[]): boolean {
  const below = new Set(nodes.flatMap(({ children = [] }) => children))
  let level = [...nodes.keys()].filter((index) => !below.has(index))
  let found = 0
  for (let depth = 0; level.length > 0 && depth < DEEPEST && found <= nodes.length; depth++) {
    found += level.length
    level = level.flatMap((index) => nodes[index]?.children ?? [])
  }
  return found === nodes.length
}

/** Reads a model that holds all its buffers and pictures; `refusal` is said of others. */
export async function readGlb(bytes: ArrayBuffer, refusal: string): Promise<GLTF> {
  checkHeader(bytes)
  try {
    const model = await new GLTFLoader().register((parser) => embeddedOnly(parser, refusal)).parseAsync(bytes, '')
    const { scene } = model as Partial<GLTF>
    if (!scene) throw new Error('The model has no usable geometry.') // a file may hold materials alone
    return model
  } catch (error) {
    // What the browser says of broken numbers and texts is none for users.
    const isSentence = error instanceof Error && error.name === 'Error'
    throw isSentence ? error : new Error('This GLB model is damaged. Export or copy it again.', { cause: error })
  }
}

/** The library would tell of unexpected tokens and offsets instead. */
function checkHeader(bytes: ArrayBuffer) {
  const header = new DataView(bytes)
  const isGlb = bytes.byteLength >= 20 && header.getUint32(0, true) === MAGIC
  if (!isGlb) throw new Error('This file is not a GLB model. Choose another file, or export it again.')
  if (header.getUint32(8, true) > bytes.byteLength) {
    throw new Error('This GLB model is incomplete. Export or copy it again.')
  }
}

/**
 * The page may fetch nothing but what the core service answers, and the library would quietly leave out what it can't
 * fetch. So its own way to what lies within the file is replaced, and everything else is refused beforehand.
 */
function embeddedOnly(parser: GLTFParser, refusal: string) {
  const { extensionsRequired = [] } = parser.json as { extensionsRequired?: string[] }
  if (extensionsRequired.some((name) => COMPRESSED.has(name))) {
    throw new Error('This GLB model is compressed. Export it without compression.')
  }
  const { accessors = [], nodes = [] } = parser.json as { accessors?: { count?: number }[]; nodes?: GltfNode[] }
  // What isn't in the file counts as zeros, for which the library makes room.
  if (accessors.some(({ count = 0 }) => count > MOST_VALUES) || nodes.length > MOST_NODES || !areTrees(nodes)) {
    throw new Error('This GLB model is too complex to display. Simplify it, or choose another file.')
  }
  const { buffers = [], images = [] } = parser.json as Partial<Record<string, { uri?: string }[]>>
  const isElsewhere = ({ uri }: { uri?: string }) => uri !== undefined && !/^(data|blob):/.test(uri)
  if ([...buffers, ...images].some(isElsewhere)) throw new Error(refusal)
  Object.assign(parser, {
    textureLoader: new TextureLoader(),
    fileLoader: {
      load: (uri: string, done: (data: ArrayBuffer) => void) =>
        done(base64ToBytes(uri.slice(uri.indexOf(',') + 1)).buffer),
    },
  })
  return { name: 'embedded-only' }
}
