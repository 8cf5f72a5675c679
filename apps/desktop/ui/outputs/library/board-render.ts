import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'

/** Has pictures of boards made, one at a time. `render` tells whether there is a new one. */
export function useBoardRender() {
  const { run, state } = useRunTool()
  return {
    busy: state.status === 'running',
    failure: toolFailure(state),
    render: async (kind: string, args: object): Promise<boolean> => {
      const ended = await run(kind, args)
      return ended.status === 'done' && toolFailure(ended) === null
    },
  }
}
