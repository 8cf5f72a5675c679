import type { ModelContext, ModelContextTool } from './model-context.ts'

const tools = new Map<string, ModelContextTool>()

/** Stands in for the interface that newer browsers have, for agents in this page only. */
const modelContext = {
  async registerTool(tool, { signal }) {
    signal.throwIfAborted()
    if (tools.has(tool.name)) throw new Error(`The tool ${tool.name} is registered already.`)
    tools.set(tool.name, tool)
    signal.addEventListener('abort', () => tools.delete(tool.name), { once: true })
  },
  getTools: async () =>
    [...tools.values()].map(({ name, title, description, inputSchema, annotations }) => ({
      name,
      title,
      description,
      inputSchema,
      annotations,
    })),
  /** Resolves to the result as JSON text. */
  async executeTool({ name }: { name: string }, input: Record<string, unknown>) {
    const tool = tools.get(name)
    if (!tool) throw new Error(`There is no tool ${name}.`)
    return JSON.stringify(await tool.execute(input))
  },
} satisfies ModelContext & Record<string, unknown>

export type ModelContextReplacement = typeof modelContext

Object.defineProperty(document, 'modelContext', { value: modelContext, configurable: true })
