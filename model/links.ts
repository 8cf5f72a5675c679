import * as z from 'zod'
import { uuid } from './fields.ts'

/** Owner and slug of an entry of the open-hardware catalog. */
export const CATALOG_ID_RE = /^[a-z0-9][a-z0-9-]{0,62}\/[a-z0-9][a-z0-9-]{0,62}$/

/** Asks to open a published project, or a team project to which the user contributes. */
export const OpenSharedProjectIntent = z.union([
  z.strictObject({ shareId: z.string().regex(/^[A-Za-z0-9_-]{16,80}$/) }),
  z.strictObject({ projectId: uuid }),
])
export type OpenSharedProjectIntent = z.infer<typeof OpenSharedProjectIntent>

/** Asks to open a catalog entry, or to copy it into a new project. */
export const OpenCatalogIntent = z.object({ catalogId: z.string().regex(CATALOG_ID_RE), remix: z.boolean() })
export type OpenCatalogIntent = z.infer<typeof OpenCatalogIntent>
