import { sha256 } from '@noble/hashes/sha2.js'
import { zipSync } from 'fflate'

/** @param {Uint8Array} bytes */
export const digests = (bytes) => ({ '@noble/hashes': () => sha256(bytes) })

/** @param {{ name: string, data: Uint8Array }[]} files */
export function archives(files) {
  const byName = Object.fromEntries(files.map(({ name, data }) => [name, data]))
  return { fflate: () => zipSync(byName, { level: 0 }) }
}
