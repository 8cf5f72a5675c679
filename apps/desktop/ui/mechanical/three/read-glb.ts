import { base64ToBytes } from '@orvenix/common/base64'
import { TextureLoader } from 'three'
import { type GLTF, GLTFLoader, type GLTFParser } from 'three/addons/loaders/GLTFLoader.js'

const MAGIC = 0x46546c67 // "glTF"

/** Reads a model that holds all its buffers and pictures; `refusal` is said of others. */
export async function readGlb(bytes: ArrayBuffer, refusal: string): Promise<GLTF> {
  checkHeader(bytes)
  try {
    return await new GLTFLoader().register((parser) => embeddedOnly(parser, refusal)).parseAsync(bytes, '')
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
