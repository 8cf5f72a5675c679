import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { isRefusal, refusalText, type ToolRunState } from '../../../data/inspections/tool-reply.ts'

/** Has pictures of boards made, one at a time. `render` tells whether there is a new one. */
export function useBoardRender() {
  const { run, state } = useRunTool()
  return {
    busy: state.status === 'running',
    failure: failureOf(state),
    render: async (kind: string, args: object): Promise<boolean> => {
      const ended = await run(kind, args)
      return ended.status === 'done' && failureOf(ended) === null
    },
  }
}

/** Why there is no new picture: a tool that refuses has run as well. */
function failureOf({ status, error, result }: ToolRunState): string | null {
  if (status === 'failed') return error ?? REFUSED
  if (status !== 'done' || !isRefusal(result)) return null
  return refusalText(result) || REFUSED
}

const REFUSED = 'The board could not be rendered.'
