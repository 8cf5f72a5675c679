import { sha256 as digestInScript } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'

/** The SHA-256 digest of the bytes, or of the text's UTF-8 bytes, in lower-case hexadecimal digits. */
export async function sha256(data: Uint8Array<ArrayBuffer> | string): Promise<string> {
  const bytes = typeof data === 'string' ? new TextEncoder().encode(data) : data
  // Browsers keep their own digest from pages that another computer serves over plain HTTP.
  const platform = crypto.subtle as typeof crypto.subtle | undefined
  return bytesToHex(platform ? new Uint8Array(await platform.digest('SHA-256', bytes)) : digestInScript(bytes))
}
