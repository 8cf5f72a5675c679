import type { ToolManifestEntry } from '@orvenix/model/tools'
import type { CoreClient } from '../../../data/connection/client.ts'
import { runTool } from '../../../data/connection/run-tool.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** A tool as agents in the page see it. */
export interface ModelContextTool {
  name: string
  title: string
  description: string
  inputSchema: Record<string, unknown>
  annotations: { readOnlyHint: boolean }
  execute: (input: Record<string, unknown>) => Promise<unknown>
}

/** What this page uses of the browser's model-context interface. */
export interface ModelContext {
  /** Aborting the signal takes the tool back. */
  registerTool: (tool: ModelContextTool, options: { signal: AbortSignal }) => unknown
}

type Place = { modelContext?: ModelContext }

const provided = (): ModelContext | null =>
  (document as Place).modelContext ?? (navigator as Place).modelContext ?? null

let replacement: Promise<unknown> | undefined

/** The browser's interface, or ours where it has none. */
export async function getModelContext(): Promise<ModelContext | null> {
  if (provided()) return provided()
  replacement ??= import('./model-context-replacement.ts').catch((error: unknown) =>
    console.warn('[webmcp] polyfill failed to load', error),
  )
  await replacement
  return provided()
}

/** The tools to offer: those that only read, or all of them when the user has allowed changes. */
export const selectTools = (manifest: ToolManifestEntry[], writeTools: boolean): ToolManifestEntry[] =>
  manifest.filter((tool) => writeTools || tool.annotations.readOnlyHint === true)

type ToolClient = Pick<CoreClient, 'toolManifest' | 'getSettings' | 'callTool' | 'waitJob'>

/** Registers the tools for the project that is open now, and resolves to their number. */
export async function register(context: ModelContext, client: ToolClient, signal: AbortSignal): Promise<number> {
  const [manifest, { webmcpWriteTools }] = await Promise.all([client.toolManifest(), client.getSettings()])
  if (signal.aborted) return 0
  const projectId = useUiStore.getState().activeProjectId
  let registered = 0
  for (const entry of selectTools(manifest, webmcpWriteTools)) {
    try {
      await context.registerTool(offeredTool(entry, client, projectId), { signal })
      registered++
    } catch (error) {
      if (signal.aborted) break // another project was opened meanwhile, and gets them all
      console.warn(`[webmcp] could not register ${entry.name}`, error)
    }
  }
  return registered
}

function offeredTool(entry: ToolManifestEntry, client: ToolClient, projectId: string | null): ModelContextTool {
  const { name, title, description, inputSchema, annotations } = entry
  return {
    name,
    title,
    description: projectId ? `${description} (active project: ${projectId})` : description,
    inputSchema: { type: 'object', ...inputSchema },
    annotations: { readOnlyHint: annotations.readOnlyHint === true },
    execute: (input) => runTool(client, name, projectId ? { projectId, ...input } : input, (status) => `job ${status}`),
  }
}

/** Offers the tools, and offers them again for each project that is opened. The result takes them back. */
export function startWebMcp(client: ToolClient): () => void {
  const context = getModelContext()
  let pass = new AbortController()

  const start = async () => {
    pass.abort()
    pass = new AbortController()
    const { signal } = pass
    const available = await context
    if (!available || signal.aborted) return
    const registered = await register(available, client, signal)
    if (!signal.aborted) console.info(`[webmcp] registered ${registered} tools`)
  }
  // The next project, client or setting tries again.
  const restart = () => void start().catch(() => {})

  restart()
  const unsubscribe = useUiStore.subscribe((state, previous) => {
    if (state.activeProjectId !== previous.activeProjectId) restart()
  })
  return () => {
    unsubscribe()
    pass.abort()
  }
}
