import * as z from 'zod'
import { count } from './fields.ts'

export const RouterCatalogId = z.enum(['qel_router', 'freerouting', 'wirewright', 'krt', 'atlc'])
export type RouterCatalogId = z.infer<typeof RouterCatalogId>

export const RouterInstallState = z.enum(['bundled', 'not_installed', 'installing', 'installed', 'failed'])
export type RouterInstallState = z.infer<typeof RouterInstallState>

/** In the order of an install. "setup" prepares the engine's own runtime. */
export const RouterInstallPhase = z.enum(['resolving', 'downloading', 'verifying', 'extracting', 'setup'])
export type RouterInstallPhase = z.infer<typeof RouterInstallPhase>

/** Bytes of a download; `total` is 0 while the size is unknown. */
export const RouterProgress = z.object({ received: count, total: count, phase: RouterInstallPhase.optional() })
export type RouterProgress = z.infer<typeof RouterProgress>

/** One entry of the catalog of routers and board engines. */
export const RouterSnapshot = z.object({
  id: RouterCatalogId,
  displayName: z.string(),
  description: z.string(),
  /** What it is good at; the first one serves as a short hint. */
  strengths: z.array(z.string()),
  license: z.string(),
  /** The version that the catalog lists. */
  version: z.string(),
  homepage: z.string(),
  install: z.enum(['bundled', 'download']),
  /** Absent means "router". An engine is run by the board workflow and is never offered for a route run. */
  kind: z.enum(['router', 'engine']).optional(),
  state: RouterInstallState,
  /** Whether the installed package can run. */
  ready: z.boolean(),
  /** Whether the running PCB backend can use it now. */
  runtime: z.object({ ready: z.boolean(), reason: z.string().optional() }).optional(),
  installHint: z.string(),
  versionInstalled: z.string().optional(),
  progress: RouterProgress.optional(),
  error: z.string().optional(),
  /** Something to know that is no failure. */
  notice: z.string().optional(),
  path: z.string().optional(),
  /** Whether the package has to be built before anything can run. */
  sourceOnly: z.boolean().optional(),
  /** The environment variable or setting that supplies this router; it can't be uninstalled then. */
  overriddenBy: z.string().optional(),
  /** Wirewright's program for placing parts. */
  placer: z
    .object({
      ready: z.boolean(),
      path: z.string().optional(),
      overriddenBy: z.string().optional(),
      /** What is missing. */
      why: z.string().optional(),
    })
    .optional(),
})
export type RouterSnapshot = z.infer<typeof RouterSnapshot>

/** The answer of GET /routers. */
export const RouterCatalog = z.object({
  routers: z.array(RouterSnapshot),
  /** The router that the user pinned. Absent: Freerouting, else "qel_router". */
  preferredRouter: RouterCatalogId.optional(),
  /** False where no board tool needs an engine that could be installed on first use. */
  needsEngines: z.boolean().optional(),
})
export type RouterCatalog = z.infer<typeof RouterCatalog>
