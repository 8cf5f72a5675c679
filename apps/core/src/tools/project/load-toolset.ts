import * as z from 'zod'
import { defineTool, type Tool } from '../tool.ts'

/** Prompts and habits of agents name it. Here every tool is ready from the start, so it says which belong together. */
export const loadToolset = (tools: Tool[]): Tool =>
  defineTool({
    name: 'load_toolset',
    toolset: 'project',
    title: 'Look at a group of tools',
    description: 'Lists the tools of a group, such as "project". All are ready from the start.',
    args: z.object({ toolset: z.string() }),
    answer: z.object({ tools: z.array(z.object({ name: z.string(), description: z.string() })) }),
    forAgents: ({ tools: found }) => found.map(({ name, description }) => `${name}: ${description}`).join('\n'),
    readOnly: true,
    async run({ toolset: wanted }) {
      const offered = tools.filter(({ forScreens }) => !forScreens)
      const found = offered.filter(({ toolset }) => toolset === wanted)
      if (found.length === 0) {
        const groups = [...new Set(offered.map(({ toolset }) => toolset))]
        throw new Error(`There are no tools for "${wanted}" here, only for ${groups.join(', ')}.`)
      }
      return { tools: found.map(({ name, description }) => ({ name, description })) }
    },
  })
