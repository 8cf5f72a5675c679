import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import { BoardSourceSelection } from '@orvenix/model/assembly'
import type { ToolManifestEntry } from '@orvenix/model/tools'
import { useCallback, useState } from 'react'
import type { CoreClient } from '../connection/client.ts'
import { useCore, useCoreClient } from '../connection/provider.tsx'
import { useRunsStore } from '../connection/runs-store.ts'
import { useToolManifest } from './service.ts'
import { openStencilFolder } from './stencil-folder.ts'
import { runTool } from '../connection/run-tool.ts'
import { type ToolRunState } from '../inspections/tool-reply.ts'

/** For each kind of work the tool that does it, and how a core service may call it otherwise, the closest name first. */
export const TOOL_PATTERNS = {
  build: ['circuit_build', /build/],
  route: ['route_run', /^route/, /route/],
  drc: ['verify_drc', /^kicad_drc$/, /drc/],
  erc: ['verify_erc', /^kicad_erc$/, /erc/],
  render: ['render_board', /^kicad_render$/, /render(?!_glb)/],
  glb: ['render_glb', /glb/, /3d/],
  video: ['render_product_video', /product_video/],
  stencil: ['export_stencil', /stencil/],
} satisfies Record<string, [preferred: string, ...others: RegExp[]]>

export type ToolKind = keyof typeof TOOL_PATTERNS

const isToolKind = (name: string): name is ToolKind => Object.hasOwn(TOOL_PATTERNS, name)

/** The tool that the core service offers for a kind of work, or the usual one when it offers none that looks like it. */
export function resolveToolName(manifest: readonly Pick<ToolManifestEntry, 'name'>[] | undefined, kind: ToolKind) {
  const [preferred, ...others]: [string, ...RegExp[]] = TOOL_PATTERNS[kind]
  const names = manifest?.map(({ name }) => name) ?? []
  if (names.includes(preferred)) return preferred
  for (const pattern of others) {
    const name = names.find((candidate) => pattern.test(candidate))
    if (name) return name
  }
  return preferred
}

const STENCIL_EXPORTS = ['export_stencil', 'export_laser_stencil']

/**
 * Runs the core service's tools for a screen. `run` takes a kind of work or the name of a tool and resolves to how it ended,
 * also after a failure. A tool that refuses has still run: its reasons stand in the result. `state` follows the runs.
 */
export function useRunTool() {
  const client = useCoreClient()
  const { host } = useCore()
  const { data: manifest } = useToolManifest()
  const [state, setState] = useState<ToolRunState>({ status: 'idle' })
  const run = useCallback(
    async (kind: string, args: object): Promise<ToolRunState> => {
      const tool = isToolKind(kind) ? resolveToolName(manifest, kind) : kind
      setState({ status: 'running' })
      const ended = await followTool(client, tool, args, (jobId) => setState({ status: 'running', jobId }))
      const isStencil = kind === 'stencil' || STENCIL_EXPORTS.includes(tool)
      const outcome = isStencil ? await openStencilFolder(ended, host, client.baseUrl) : ended
      setState(outcome)
      return outcome
    },
    [client, host, manifest],
  )
  return { run, state, manifest }
}

async function followTool(
  client: CoreClient,
  tool: string,
  args: object,
  onJob: (jobId: string) => void,
): Promise<ToolRunState> {
  let job: { jobId?: string } = {}
  try {
    const result = await runTool(
      client,
      tool,
      args,
      (status) => status,
      (jobId) => {
        job = { jobId }
        showJob(client.baseUrl, jobId, tool, args)
        onJob(jobId)
      },
    )
    return { status: 'done', ...job, result }
  } catch (error) {
    return { status: 'failed', ...job, error: messageOf(error) }
  }
}

/** Lists of running jobs have it at once, before any event tells of it. */
function showJob(endpoint: string, jobId: string, kind: string, args: object): void {
  const { projectId, board: given } = record(args) ?? {}
  const board = BoardSourceSelection.safeParse(given).data
  useRunsStore.getState().upsertJob({
    jobId,
    endpoint,
    kind,
    status: 'running',
    startedAt: Date.now(),
    ...(typeof projectId === 'string' && { projectId }),
    ...(board && { board }),
  })
}
