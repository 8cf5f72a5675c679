import type { CoreClient } from '../apps/desktop/data/connection/client.ts'
import { runTool } from '../apps/desktop/data/connection/run-tool.ts'

/** What a tool answers in the end. On a busy computer it goes on as a job, whose failure is the refusal that it gives at once otherwise. */
export const toolAnswer = (client: CoreClient, name: string, args: object): Promise<unknown> =>
  runTool(client, name, args, 'unfinished').catch((error: Error) => ({ isError: true, text: error.message }))
