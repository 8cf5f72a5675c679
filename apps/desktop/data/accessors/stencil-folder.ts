import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import type { AppHost } from '../../bridge/contract/app-host.ts'
import { isLoopback } from '@orvenix/common/loopback'
import type { ToolRunState } from '../inspections/tool-reply.ts'

/**
 * Opens the folder of a stencil that has been exported, when its file lies on this computer and the platform can do it. The
 * state gets a note when that fails: the stencil itself is there.
 */
export async function openStencilFolder(
  state: ToolRunState,
  host: Pick<AppHost, 'openPath'>,
  coreUrl: string,
): Promise<ToolRunState> {
  const folder = state.status === 'done' && isLoopback(coreUrl) ? exportFolder(state.result) : null
  if (folder === null || !host.openPath) return state
  try {
    await host.openPath(folder)
    return state
  } catch (error) {
    return { ...state, note: `Stencil exported, but could not open ${folder}: ${messageOf(error)}` }
  }
}

/** The folder of the file that the tool names, if the name is absolute on any system. */
function exportFolder(result: unknown): string | null {
  const answer = record(result)
  const { path } = record(answer?.json) ?? answer ?? {}
  if (typeof path !== 'string' || !/^(?:\/|[a-z]:[\\/]|\\\\)/i.test(path)) return null
  return path.slice(0, Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'))) || '/'
}
