import { client, methods, type SessionConfigOption } from '@agentclientprotocol/sdk'
import { ReasoningEffort } from '@orvenix/model/agents'
import type { AgentProgram } from './agent-programs.ts'
import type { AgentProcess } from './process.ts'
import type { AgentModels } from './program-agent.ts'
import { TOOL_SERVER } from './protocol-turn.ts'
import { connect, greet } from './session.ts'

const { session } = methods.agent

/** Opens a session without a word, and tries each model in it: the efforts depend on the model. */
export async function modelsOf(process: AgentProcess, program: AgentProgram, cwd: string): Promise<AgentModels> {
  const agent = connect(process, client({ name: TOOL_SERVER }))
  const { sessionCapabilities } = await greet(agent, program)
  const { sessionId, configOptions } = await agent.request(session.new, {
    cwd,
    mcpServers: [],
    _meta: program.sessionMeta,
  })
  const option = choicesOf(configOptions, 'model')
  const models: string[] = []
  const modelAliases: Record<string, string> = {}
  const modelEfforts: Record<string, ReasoningEffort[]> = {}
  for (const { value, name, description } of option?.choices ?? []) {
    const changed = await agent.request(session.setConfigOption, { sessionId, configId: option?.id ?? '', value })
    const efforts = choicesOf(changed.configOptions, 'thought_level')?.choices.map((choice) => choice.value) ?? []
    modelEfforts[value] = ReasoningEffort.options.filter((effort) => efforts.includes(effort))
    const isDefault = value === 'default' // the menu lists it by itself
    if (!isDefault) models.push(value)
    if (!/\d/.test(value)) modelAliases[value] = (isDefault && description) || name
  }
  if (sessionCapabilities?.delete) await agent.request(session.delete, { sessionId }).catch(() => {})
  return { models, modelAliases, modelEfforts, defaultModel: option?.current }
}

function choicesOf(options: SessionConfigOption[] | null | undefined, category: string) {
  const option = options?.find((candidate) => candidate.category === category)
  if (option?.type !== 'select') return undefined
  const choices = option.options.flatMap((choice) => ('options' in choice ? choice.options : choice))
  return { id: option.id, current: option.currentValue, choices }
}
