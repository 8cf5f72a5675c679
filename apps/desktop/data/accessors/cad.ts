import { record } from '@orvenix/common/record'
import { CadKernelTree } from '@orvenix/model/cad-bridge'
import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import { useCoreClient } from '../connection/provider.tsx'
import type { Id } from '../connection/query-keys.ts'
import { immediateToolResult } from '../connection/run-tool.ts'
import { acceptedResult, pcbToolJson } from '../inspections/tool-reply.ts'

/** Asks for the project's session on the CAD bridge, which begins with it. The answer isn't checked yet. */
export function useCadViewLoader(projectId: Id): () => Promise<unknown> {
  const client = useCoreClient()
  return useCallback(async () => pcbToolJson(await client.callTool('cad_view', { projectId })), [client, projectId])
}

/** What builds the project's mechanical parts; null while nobody tells. `every` is in milliseconds. */
export function useCadKernels(projectId: Id, every: number): CadKernelTree | null {
  const client = useCoreClient()
  const cache = useQueryClient()
  const queryKey = ['cad-kernels', projectId] as const
  const { data, isError } = useQuery({
    queryKey,
    queryFn: projectId
      ? async () => {
          const reply = await client.callTool('cad_kernels', { projectId })
          const answer = record(acceptedResult(immediateToolResult(reply), 'The kernels are unknown.'))
          if (answer && 'json' in answer) return CadKernelTree.parse(answer.json)
          return cache.getQueryData<CadKernelTree | null>(queryKey) ?? null
        }
      : skipToken,
    refetchInterval: every,
  })
  return isError ? null : (data ?? null)
}
