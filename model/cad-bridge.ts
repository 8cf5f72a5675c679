import * as z from 'zod'

/** One FreeCAD session of the CAD bridge. */
export const QelCadSession = z.object({
  id: z.string(),
  /** "starting", "running", "exited" or "failed"; a newer bridge may know more. */
  state: z.string(),
  /** The document that was opened at the start; null for a bare server. */
  path: z.string().nullable().default(null),
  token: z.string().nullable().optional(),
  pid: z.int().nullable().optional(),
  error: z.string().nullable().optional(),
  clients: z.int().optional(),
})
export type QelCadSession = z.infer<typeof QelCadSession>

/** The answer of the CAD bridge's GET /health. */
export const QelCadHealth = z.object({
  ok: z.boolean(),
  name: z.string().optional(),
  /** How the bridge starts FreeCAD; without it every session fails. */
  serverCommand: z.array(z.string()).nullable().optional(),
  workspaceRoot: z.string().optional(),
  staticDir: z.string().nullable().optional(),
  sessions: z.array(QelCadSession).default([]),
})
export type QelCadHealth = z.infer<typeof QelCadHealth>

/** How the page attaches to the CAD session of a project. */
export const QelCadView = z.object({
  bridgeUrl: z.string(),
  session: z.string(),
  wsUrl: z.string(),
  /** Null when the bridge serves no user interface. */
  uiUrl: z.string().nullable(),
  /** The FreeCAD document that holds the project's model. */
  document: z.string(),
})
export type QelCadView = z.infer<typeof QelCadView>

/** What builds and keeps mechanical parts; the answer of "cad_kernels". */
export const CadKernelTree = z.object({
  kernels: z
    .array(
      z.object({
        id: z.string(),
        label: z.string().optional(),
        experimental: z.boolean().optional(),
        available: z.boolean().optional(),
      }),
    )
    .optional(),
  /** What has been built in this project. */
  store: z
    .object({
      parts: z
        .array(
          z.object({
            id: z.string(),
            name: z.string(),
            kernel: z.string(),
            /** Kernels that failed at it, each with the one that was tried next. */
            fallbacks: z.array(z.object({ from: z.string(), to: z.string() })).optional(),
            /** Why it was built by this kernel. */
            reason: z.string().optional(),
          }),
        )
        .optional(),
      /** The file that holds all of them in their places. */
      assembly: z.object({ step: z.string() }).optional(),
    })
    .optional(),
})
export type CadKernelTree = z.infer<typeof CadKernelTree>
