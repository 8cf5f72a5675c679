const SLICE = 8192 // a function takes only so many arguments

export function bytesToBase64(bytes: Uint8Array): string {
  let binary = ''
  for (let at = 0; at < bytes.length; at += SLICE) binary += String.fromCharCode(...bytes.subarray(at, at + SLICE))
  return btoa(binary)
}

/** Decodes the files that travel inside JSON, such as pictures and the meshes of enclosures. Throws on other text. */
export function base64ToBytes(base64: string): Uint8Array<ArrayBuffer> {
  const binary = atob(base64)
  const bytes = new Uint8Array(binary.length)
  for (let i = 0; i < bytes.length; i++) bytes[i] = binary.charCodeAt(i)
  return bytes
}

const PIECE = 65_536 // characters that are decoded at once
const room = new Uint8Array((PIECE / 4) * 3) as Uint8Array & {
  /** Node 20 has no such function. */
  setFromBase64?: (base64: string) => { written: number }
}

/**
 * Whether a text, which may be many megabytes long, is Base64 and nothing else. Decoding it piece by piece, always into
 * the same room, takes a tenth of the time of the regular expression.
 */
export function isBase64(text: string): boolean {
  if (text.length % 4 !== 0) return false
  if (!room.setFromBase64) return /^[A-Za-z0-9+/]*={0,2}$/.test(text)
  const padding = text.endsWith('==') ? 2 : Number(text.endsWith('='))
  let bytes = 0
  try {
    for (let at = 0; at < text.length; at += PIECE) bytes += room.setFromBase64(text.slice(at, at + PIECE)).written
  } catch {
    return false
  }
  return bytes === (text.length / 4) * 3 - padding // white space is decoded to nothing
}
