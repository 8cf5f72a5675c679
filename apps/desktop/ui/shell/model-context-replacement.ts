import type { ModelContext, ModelContextTool } from './model-context.ts'

const tools = new Map<string, ModelContextTool>()

/** Stands in for the model-context interface of browsers. Only scripts of this page reach the tools. */
const modelContext: ModelContext & { getTools: () => ModelContextTool[] } = {
  registerTool(tool, { signal }) {
    signal.throwIfAborted()
    if (tools.has(tool.name)) throw new Error(`The tool ${tool.name} is registered already.`)
    tools.set(tool.name, tool)
    signal.addEventListener('abort', () => tools.delete(tool.name), { once: true })
  },
  getTools: () => [...tools.values()],
}

Object.defineProperty(document, 'modelContext', { value: modelContext, configurable: true })
