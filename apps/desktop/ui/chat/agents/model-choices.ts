import type { AgentId, AgentInfo } from '@orvenix/model/agents'
import { modelDisplayName, resolvedModel } from './model-names.ts'

/** One model that the menu offers for an agent. */
export interface ModelChoice {
  /** Empty: whatever the agent itself takes. */
  model: string
  label: string
  detail?: string
  title: string
  isChosen: boolean
}

interface Given {
  agent: AgentInfo
  /** The chat's model, if this is the chat's agent; empty when it has none. */
  current: string | null
  /** The model that the user has set for this agent; empty without one. */
  configured: string
  /** Further ones that the user wants in the menu. */
  pickerModels: readonly string[]
}

/** The agent's default first, then every model once. */
export function modelChoices({ agent, current, configured, pickerModels }: Given): ModelChoice[] {
  const { modelAliases: aliases, models, defaultModel } = agent
  const byDefault = configured || defaultModel || ''
  const defaultChoice = {
    model: configured,
    label: byDefault ? modelDisplayName(byDefault, aliases) : 'Agent setting',
    detail: byDefault ? 'Default' : 'Model not reported; choose one below',
    title: byDefault || "Use the agent's default model",
    isChosen: current !== null && (!current || current === configured),
  }
  const others = new Set([...pickerModels, ...models, current ?? ''].filter((id) => id && id !== configured))
  return [
    defaultChoice,
    ...[...others].map((id) => {
      const title = resolvedModel(id, aliases)
      const hasNoVersion = title === id && /^(fable|opus|sonnet|haiku)(\[1m\])?$/.test(id)
      return {
        model: id,
        label: modelDisplayName(id, aliases),
        detail: hasNoVersion ? 'Version not reported by agent' : undefined,
        title,
        isChosen: current === id,
      }
    }),
  ]
}

const PLACES: Record<AgentId, number> = { codex: 0, claude: 1, grok: 2, cursor: 3 }

export const agentsInOrder = (agents: readonly AgentInfo[]): AgentInfo[] =>
  agents.toSorted((a, b) => PLACES[a.id] - PLACES[b.id])
