/*
 * Pins one release of the runtime and reads its manifest. The release name is derived from both
 * commits, and the asset addresses from that name, so changing a commit moves every address along.
 * `fetchCadManifest` bounds the answer in time and size before parsing it, then hands it to
 * `validateCadManifest`, which accepts only the pinned values.
 */
import { CAD_RUNTIME_REPOSITORY } from '@orvenix/common/addresses'
import { Hash } from '@orvenix/model/fields'
import * as z from 'zod'
import type { CadRuntimeManifest } from '../../bridge/contract/channels.ts'

// The one release of the CAD runtime that this application downloads: a deployment pins what it publishes.
export const CAD_FREECAD_COMMIT = '0000000000000000000000000000000000000000'
export const CAD_BRIDGE_COMMIT = '0000000000000000000000000000000000000000'
/** Whose signature the runtime carries: the team's identifier at Apple. */
export const CAD_TEAM = '0000000000'

export const CAD_RELEASE = `cad-runtime-v1-${CAD_FREECAD_COMMIT.slice(0, 7)}-${CAD_BRIDGE_COMMIT.slice(0, 7)}`
export const CAD_TARGET = 'darwin-arm64'

const MAX_MANIFEST_BYTES = 16_384
/**
 * The schema compares with these addresses literally, so a manifest can't point the download
 * elsewhere.
 */
const assetUrl = (name: string) => `${CAD_RUNTIME_REPOSITORY}/releases/download/${CAD_RELEASE}/${name}`

/** Fields that a later release adds are carried along. */
const Manifest = z
  .looseObject({
    format: z.literal(1),
    version: z.literal(CAD_RELEASE),
    target: z.literal(CAD_TARGET),
    minimumOS: z.literal('15.0'),
    freecadCommit: z.literal(CAD_FREECAD_COMMIT),
    qelCadCommit: z.literal(CAD_BRIDGE_COMMIT),
    url: z.literal(assetUrl(`cad-runtime-${CAD_TARGET}.zip`)),
    sourcesUrl: z.literal(assetUrl('cad-runtime-sources.tar.gz')),
    licensesUrl: z.literal(assetUrl('NOTICE.txt')),
    sourceUrl: z.literal(`${CAD_RUNTIME_REPOSITORY}/releases/tag/${CAD_RELEASE}`),
    sha256: Hash,
    sourcesSha256: Hash,
    licensesSha256: Hash,
    downloadBytes: z.int().min(1).max(2_000_000_000),
    installedBytes: z.int().max(3_000_000_000),
  })
  .refine(({ downloadBytes, installedBytes }) => installedBytes >= downloadBytes)

/** Reads what the release says of itself. The runtime is not downloaded. */
export async function fetchCadManifest(): Promise<CadRuntimeManifest> {
  // The 15 s cover the body too, not just the wait for the headers.
  const response = await fetch(assetUrl(`manifest-${CAD_TARGET}.json`), { signal: AbortSignal.timeout(15_000) })
  if (response.status === 404) throw new Error('The signed CAD runtime has not been published yet.')
  if (!response.ok) throw new Error(`CAD metadata download failed (${response.status}).`)
  if (!response.body) throw new Error('Empty CAD metadata')
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of response.body) {
    // Counted before the chunk is kept, so an endless body stops early: 16,384 bytes pass, 16,385
    // throw.
    size += chunk.length
    if (size > MAX_MANIFEST_BYTES) throw new Error('CAD metadata too large')
    chunks.push(chunk)
  }
  return validateCadManifest(JSON.parse(Buffer.concat(chunks).toString()))
}

export function validateCadManifest(value: unknown): CadRuntimeManifest {
  // `data` is undefined after any mismatch, so a wrong type, a foreign address and an installed
  // size below the download size all end in the same message.
  const { data } = Manifest.safeParse(value)
  if (!data) throw new Error('Invalid or incompatible CAD runtime manifest')
  return data
}
