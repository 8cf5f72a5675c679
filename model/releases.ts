import * as z from 'zod'
import { Hash, someText, url } from './fields.ts'

export const ReleasePlatform = z.enum(['darwin', 'linux', 'win32'])
export type ReleasePlatform = z.infer<typeof ReleasePlatform>

export const ReleaseArch = z.enum(['arm64', 'x64'])
export type ReleaseArch = z.infer<typeof ReleaseArch>

/** The form of an installer. */
export const ReleaseKind = z.enum(['dmg', 'zip', 'AppImage', 'deb', 'exe', 'portable'])
export type ReleaseKind = z.infer<typeof ReleaseKind>

/** One installer that can be downloaded. */
export const ReleaseAsset = z.object({
  filename: z.string(),
  platform: ReleasePlatform,
  arch: ReleaseArch,
  kind: ReleaseKind,
  url,
  sha256: Hash,
  size: z.int().min(0),
})
export type ReleaseAsset = z.infer<typeof ReleaseAsset>

/** The update feed's "latest.json" when there is a release. */
export const ReleaseManifest = z.object({
  schema: z.literal(1),
  version: z.string().regex(/^\d+\.\d+\.\d+$/),
  tag: z.string(),
  channel: z.literal('public'),
  commit: z.string(),
  publishedAt: z.string(),
  releaseUrl: url,
  notes: z.string().optional(),
  assets: z.array(ReleaseAsset),
})
export type ReleaseManifest = z.infer<typeof ReleaseManifest>

/** What the update feed may answer; `version` is null while nothing has been released. */
export const LatestRelease = z.union([
  ReleaseManifest,
  z.object({ schema: z.literal(1), version: z.null(), assets: z.array(z.never()).optional() }),
])
export type LatestRelease = z.infer<typeof LatestRelease>

export const UpdateCheckResult = z.object({
  checkedAt: z.string(),
  currentVersion: z.string(),
  latest: ReleaseManifest.nullable(),
  updateAvailable: z.boolean(),
  /** The installer for this platform and architecture. */
  asset: ReleaseAsset.nullable(),
  /** Where the user can download by hand. */
  downloadPageUrl: z.string(),
  error: z.string().optional(),
})
export type UpdateCheckResult = z.infer<typeof UpdateCheckResult>

const named = { version: z.string(), filename: z.string() }

/** How far the download of the installer is. */
export const UpdateDownloadState = z.discriminatedUnion('state', [
  z.object({ state: z.literal('idle') }),
  z.object({
    state: z.literal('downloading'),
    ...named,
    received: z.int().min(0),
    total: z.int().min(0),
    /** From 0 to 1; null when the total size is unknown. */
    percent: z.number().min(0).max(1).nullable(),
    bytesPerSecond: z.number().min(0).nullable(),
  }),
  z.object({ state: z.literal('verifying'), ...named }),
  z.object({ state: z.literal('done'), ...named, path: z.string(), sha256: z.string() }),
  z.object({ state: z.literal('error'), version: z.string().optional(), message: z.string() }),
])
export type UpdateDownloadState = z.infer<typeof UpdateDownloadState>

/** One entry of hand-written release notes. */
export const WhatsNewEntry = z.object({
  id: someText,
  new: z.array(z.string()).optional(),
  improved: z.array(z.string()).optional(),
  fixed: z.array(z.string()).optional(),
})
export type WhatsNewEntry = z.infer<typeof WhatsNewEntry>

/** The notes of the release that a build carries. */
export const ReleaseNotes = z.object({
  /** Changes whenever the notes change. */
  id: z.string(),
  /** Null for local builds. */
  version: z.string().nullable(),
  date: z.string(),
  previousTag: z.string().nullable(),
  source: z.enum(['hand', 'commits']),
  sections: z.array(z.object({ title: z.string(), items: z.array(z.string()) })),
})
export type ReleaseNotes = z.infer<typeof ReleaseNotes>
