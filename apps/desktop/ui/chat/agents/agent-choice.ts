import type { AgentId, AgentInfo, ReasoningEffort } from '@orvenix/model/agents'
import type { ThreadRecord } from '@orvenix/model/threads'
import { useRef, useState } from 'react'
import { useSaveAgentEffort, useSaveAgentPreference } from '../../../data/accessors/agent-choice.ts'
import { useDoctor, useSettings } from '../../../data/accessors/service.ts'
import { setComposerError } from '../composer/outbox.ts'

/** Offered while the core service hasn't told of any agent. */
export const FALLBACK_AGENTS: readonly AgentInfo[] = [
  { id: 'claude', displayName: 'Claude', installed: true, installHint: '', models: [] },
]

/** A choice that wasn't saved, or not everywhere. */
export interface SelectionNotice {
  agentId: AgentId
  model: string
  error: unknown
  /** The chat has the agent, but new chats won't. */
  savedForChat: boolean
}

interface Chat {
  draftKey: string
  thread: ThreadRecord | null
  loadingThread: boolean
  /** Whether an agent is at work or a message waits: both keep to the agent that they have. */
  isAnswering: boolean
}

export type AgentChoice = ReturnType<typeof useAgentChoice>

/** Who answers the next message, with which model and effort, and how that is changed. */
export function useAgentChoice({ draftKey, thread, loadingThread, isAnswering }: Chat) {
  const { data: settings } = useSettings()
  const { data: doctor } = useDoctor()
  const { mutateAsync: savePreference, isPending: isSwitching } = useSaveAgentPreference()
  const { mutateAsync: saveEffort, isPending: isSavingEffort } = useSaveAgentEffort()
  /** Outside the rendered state, so that a send or a choice in the same instant sees it. */
  const effortInFlight = useRef(false)
  const [chosen, setChosen] = useState<{ agentId: AgentId; model: string } | null>(null)
  const [notice, setNotice] = useState<SelectionNotice | null>(null)

  const configuredModel = (id: AgentId) => settings?.agents[id]?.model ?? ''
  const defaultAgent = settings?.defaultAgent ?? 'claude'
  const forNewChat = chosen ?? { agentId: defaultAgent, model: configuredModel(defaultAgent) }
  const { agentId, model } = thread ? { agentId: thread.agentId, model: thread.model ?? '' } : forNewChat

  const agents = doctor?.agents.length ? doctor.agents : FALLBACK_AGENTS
  const agent = doctor?.agents.find(({ id }) => id === agentId)
  const displayedModel = model || configuredModel(agentId) || agent?.defaultModel || ''
  const effortLevels = agent?.modelEfforts?.[displayedModel] ?? []
  const savedEffort = settings?.agents[agentId]?.effort

  const isSettled = settings !== undefined && !loadingThread && !isSwitching
  const canSelect = () => isSettled && !isAnswering && !effortInFlight.current

  async function selectAgent(id: AgentId, chosenModel: string): Promise<void> {
    if (!canSelect()) return
    setComposerError(draftKey, null)
    setNotice(null)
    const choice = { agentId: id, model: chosenModel }
    try {
      const { preferenceError } = await savePreference({ ...choice, model: chosenModel || null, threadId: thread?.id })
      setChosen(choice)
      if (preferenceError) setNotice({ ...choice, error: preferenceError, savedForChat: true })
    } catch (error) {
      setNotice({ ...choice, error, savedForChat: false })
    }
  }

  /** For other programs. Tells whether the agent was taken, before it is saved. */
  function setAgent(id: string, asked?: string): boolean {
    const offered = (doctor?.agents ?? FALLBACK_AGENTS).find((candidate) => candidate.id === id)
    if (!offered || !canSelect()) return false
    void selectAgent(offered.id, asked ?? configuredModel(offered.id))
    return true
  }

  /** Tells whether the effort was saved. */
  async function changeEffort(effort: ReasoningEffort | null): Promise<boolean> {
    if (!canSelect()) return false
    effortInFlight.current = true
    setComposerError(draftKey, null)
    try {
      await saveEffort({ agentId, effort })
      return true
    } catch (error) {
      setComposerError(draftKey, error)
      return false
    } finally {
      effortInFlight.current = false
    }
  }

  return {
    agentId,
    model,
    agents,
    /** As the core service has found it; undefined while that isn't known. */
    agent,
    /** Only the core service knows who answers in an agent's place. */
    agentName: doctor ? (agents.find(({ id }) => id === agentId)?.displayName ?? agentId) : 'Agent',
    displayedModel,
    configuredModel,
    pickerModels: (id: AgentId) => settings?.agents[id]?.pickerModels ?? [],
    effortLevels,
    effort: effortLevels.find((level) => level === savedEffort) ?? null,
    loadingThread,
    isAnswering,
    isSwitching,
    isSavingEffort,
    /** Whether everything is known and saved that a message depends on. */
    isSettled,
    isReady: () => isSettled && !isSavingEffort && !effortInFlight.current,
    canSelect,
    selectAgent,
    notice,
    dismissNotice: () => setNotice(null),
    setAgent,
    changeEffort,
  }
}
