import { buildZip } from '@orvenix/common/zip'
import { sha256Blob } from '../../apps/desktop/data/inspections/digests.ts'
import { compare, holdingUpThePage, type Peers } from '../compare.ts'

/** Digests of files, and archives of many. */
export default async function hash(peers: Peers) {
  for (const megabytes of [1, 20, 50]) {
    const bytes = someBytes(megabytes * 1_000_000)
    const file = new Blob([bytes])
    // A slice is another file to our code, which remembers the digest of each.
    const digest = () => sha256Blob(file.slice())
    await compare(`SHA-256 of ${megabytes} MB`, {
      floor: { "the platform's digest of bytes": () => crypto.subtle.digest('SHA-256', bytes) },
      ours: {
        'core/digests, reads the file': digest,
        'core/digests, holding up the page': holdingUpThePage(digest),
      },
      peers: peers['digests']?.(bytes),
      rounds: megabytes === 1 ? 9 : 5,
    })
  }

  const files = Array.from({ length: 50 }, (_, index) => ({ name: `f${index}`, data: someBytes(2_000_000) }))
  await compare('Uncompressed ZIP of 50 files, 100 MB', {
    floor: {
      'one copy of the bytes': () => {
        const copy = new Uint8Array(100_000_000)
        files.forEach(({ data }, index) => copy.set(data, index * data.length))
        return copy
      },
    },
    ours: { 'common/zip': () => buildZip(files) },
    peers: peers['archives']?.(files),
    rounds: 5,
  })
}

function someBytes(length: number) {
  const bytes = new Uint8Array(length)
  for (let i = 0; i < length; i++) bytes[i] = Math.imul(i, 2_654_435_761) >>> 13
  return bytes
}
