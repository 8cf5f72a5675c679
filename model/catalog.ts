import { DEFAULT_CATALOG_PUBLIC_ORIGIN, WEBSITE_ORIGINS } from '@orvenix/common/addresses'
import * as z from 'zod'
import { someText } from './fields.ts'
import { ProjectDetail } from './projects.ts'

export const OpenCatalogSource = z.object({
  provider: z.literal('github'),
  owner: z.string(),
  repository: z.string(),
  url: z.string(),
  license: z.string(),
})
export type OpenCatalogSource = z.infer<typeof OpenCatalogSource>

/** One project of the open-hardware catalog. */
export const OpenCatalogEntry = z.object({
  /** `ownerSlug` and `slug`, joined by "/". */
  id: someText,
  visibility: z.literal('public').optional(),
  ownerSlug: z.string(),
  slug: z.string(),
  name: z.string(),
  description: z.string().nullish(),
  defaultBranch: z.string().optional(),
  updatedAt: z.string().optional(),
  cloneUrl: z.string(),
  homepageUrl: z.string().optional(),
  /** The 3D picture on the catalog tile. */
  previewUrl: z.string(),
  /** The large picture on the project's page. */
  heroUrl: z.string().optional(),
  /** The project's own board photo or logo. */
  photoUrl: z.string().optional(),
  modelUrl: z.string().optional(),
  overview: z.string().optional(),
  /** The summary, one paragraph long. */
  lede: z.string().optional(),
  tags: z.array(z.string()).optional(),
  highlights: z.array(z.string()).optional(),
  source: OpenCatalogSource.optional(),
  gallery: z.array(z.object({ alt: z.string(), url: z.string() })).optional(),
})
export type OpenCatalogEntry = z.infer<typeof OpenCatalogEntry>

export const OpenCatalog = z.object({
  generatedAt: z.string(),
  /** How the listing was put together. */
  source: z.enum(['r2-list', 'seed', 'merge', 'api']),
  projects: z.array(OpenCatalogEntry),
})
export type OpenCatalog = z.infer<typeof OpenCatalog>

export const OpenCatalogIdInput = z.object({ id: someText })
export type OpenCatalogIdInput = z.infer<typeof OpenCatalogIdInput>

/** The answer to copying a catalog entry into a new project. */
export const OpenSourceRemixResult = z.object({
  project: ProjectDetail,
  sourceId: z.string(),
  pcbPath: z.string().optional(),
})
export type OpenSourceRemixResult = z.infer<typeof OpenSourceRemixResult>

const ORIGIN_VARIABLES = [
  'CATALOG_PUBLIC_ORIGIN',
  'IMAGES_PUBLIC_BASE',
  'ARTIFACT_PUBLIC_BASE',
  'PUBLIC_ARTIFACT_CDN_URL',
]

/** An environment variable read as an origin. The website never counts: it serves no catalog pictures. */
export function envOrigin(name: string): string | undefined {
  // A page has no process.
  const { process } = globalThis as { process?: { env: Record<string, string | undefined> } }
  let origin = process?.env[name]?.trim() ?? ''
  while (origin.endsWith('/')) origin = origin.slice(0, -1)
  return origin && !WEBSITE_ORIGINS.includes(origin) ? origin : undefined
}

/** The origin from which the pictures of the catalog are served. */
export function catalogPublicOrigin(): string {
  for (const name of ORIGIN_VARIABLES) {
    const origin = envOrigin(name)
    if (origin) return origin
  }
  return DEFAULT_CATALOG_PUBLIC_ORIGIN
}
