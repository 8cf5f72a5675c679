import * as z from 'zod'
import { AssemblyRelativePath } from './paths.ts'

/** One tool of the core service. */
export const ToolManifestEntry = z.object({
  name: z.string(),
  toolset: z.string(),
  title: z.string(),
  description: z.string(),
  /** The JSON Schema of the arguments. */
  inputSchema: z.record(z.string(), z.unknown()),
  /** With the meanings of the Model Context Protocol. */
  annotations: z.object({
    readOnlyHint: z.boolean().optional(),
    destructiveHint: z.boolean().optional(),
    idempotentHint: z.boolean().optional(),
    openWorldHint: z.boolean().optional(),
  }),
  longRunning: z.boolean(),
})
export type ToolManifestEntry = z.infer<typeof ToolManifestEntry>

/** The answer of tools that only make files: the paths in the project. */
export const WrittenFiles = z.object({ files: z.array(AssemblyRelativePath) })
export type WrittenFiles = z.infer<typeof WrittenFiles>

/** What tools answer that replace a board. */
export const ReplacedBoard = z.object({
  /** Where it lies as it was before. To work on this one takes back all that has changed with it. */
  kept: AssemblyRelativePath.optional(),
})
