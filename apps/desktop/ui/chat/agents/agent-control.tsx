/*
 * Renders a chat's agent controls from one AgentChoice: the button that names agent, model and
 * effort and opens the menu, a hint for an agent that isn't installed, and a notice for a choice
 * that wasn't saved. The components keep no state of their own: whether the menu is open sits in
 * the UI store, and the rest comes with the choice. Picks go back through its selectAgent and
 * changeEffort, and their outcome arrives with the next render. A retry from the notice takes the
 * same path as a pick in the menu.
 */
import { useRef } from 'react'
import { modKey } from '../../../bridge/adapters.ts'
import { isMissing } from '../../../data/connection/http-error.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import type { AgentChoice } from './agent-choice.ts'
import { AgentLogo } from './agent-logo.tsx'
import { AgentModelMenu } from './agent-model-menu.tsx'
import { reasoningEffortLabel } from './effort-labels.ts'
import { InstallHint } from '../embed/install-hint.tsx'
import { useFocusAfter } from './focus-after.ts'
import { modelDisplayName } from './model-names.ts'

/** Shows who gets the next message, and opens the choice. */
export function AgentButton({ choice }: { choice: AgentChoice }) {
  const { platform } = useCore().host
  // Kept in the store and not here, where the automation snapshot reads it too.
  const isOpen = useUiStore((state) => state.agentPickerOpen)
  const buttonRef = useRef<HTMLButtonElement>(null)
  const { agentId, displayedModel, effortLevels, effort, loadingThread, isSwitching, isSavingEffort } = choice

  // Stays empty without a model: the label then says "Choose model", and the button shows the
  // agent's name instead.
  const model = displayedModel && modelDisplayName(displayedModel, choice.agent?.modelAliases)
  // Empty for a model without effort levels. With levels, a null effort reads "Auto"; a model
  // shown as Opus 5.2 at xhigh gives "Claude: Opus 5.2 Extra high".
  const effortLabel = effortLevels.length > 0 ? ` ${reasoningEffortLabel(effort)}` : ''
  const pickerLabel = `${choice.agentName}: ${model || 'Choose model'}${effortLabel}`
  const { setAgentPickerOpen, setSettingsOpen } = useUiStore.getState()

  // The button is disabled during a switch, because isSettled is false then. When isSwitching
  // turns false, the hook hands the focus back to it.
  useFocusAfter(isSwitching, buttonRef)

  return (
    <>
      <Tooltip text={loadingThread ? 'Loading chat…' : `${pickerLabel} (${modKey(platform)} + /)`}>
        <Button
          ref={buttonRef}
          size="sm"
          variant="ghost"
          className="min-w-0 shrink px-2 text-muted"
          data-testid="agent-model"
          aria-label={loadingThread ? 'Loading chat agent and model' : `Agent and model: ${pickerLabel}`}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          disabled={!choice.isSettled || choice.isAnswering || isSavingEffort}
          onClick={() => setAgentPickerOpen(!isOpen)}
        >
          {!loadingThread && <AgentLogo agentId={agentId} width={16} height={16} />}
          <span className="truncate">
            {loadingThread ? 'Loading chat…' : isSwitching ? 'Switching…' : model || choice.agentName}
            {!loadingThread && !isSwitching && <span className="zq-composer-label">{effortLabel}</span>}
          </span>
          <Icon name="chevronDown" width={14} height={14} className="flex-none @max-sm:hidden" aria-hidden />
        </Button>
      </Tooltip>
      {isOpen && (
        <AgentModelMenu
          anchorRef={buttonRef}
          agents={choice.agents}
          agentId={agentId}
          model={choice.model}
          defaultModel={choice.configuredModel}
          configuredModels={choice.pickerModels}
          onSelect={(id, model) => void choice.selectAgent(id, model)}
          onOpenSettings={() => setSettingsOpen(true, 'agents')}
          onClose={() => setAgentPickerOpen(false)}
          effort={{
            levels: effortLevels,
            value: effort,
            agentName: choice.agent?.displayName ?? agentId,
            disabled: choice.isAnswering || !choice.isSettled,
            saving: isSavingEffort,
            onChange: choice.changeEffort,
          }}
        />
      )}
    </>
  )
}

/** Tells how to get an agent that isn't there. */
export function AgentSetupNotice({ choice: { agent, loadingThread } }: { choice: AgentChoice }) {
  // The agent is undefined until the core service has reported it, and for an id that it doesn't
  // list. Nothing is said about its installation then.
  if (loadingThread || !agent || agent.installed) return null
  return (
    <details className="zq-feedback text-sm" data-tone="warning">
      <summary className="flex items-center gap-2">
        <i className="zq-dot" data-tone="warning" />
        <span className="flex-1">{agent.displayName} is not installed</span>
        <span className="text-muted">Setup instructions</span>
      </summary>
      <div className="pt-2">
        <InstallHint hint={agent.installHint} />
      </div>
    </details>
  )
}

interface SelectionNoticeProps {
  choice: AgentChoice
  /**
   * Whether a message is on its way; the choice itself doesn't know this, so the caller tells it.
   */
  sending: boolean
  /**
   * Gets the error of a restart that failed.
   */
  onError: (error: unknown) => void
}

/** Tells of a choice that wasn't saved, or not for new chats. */
export function AgentSelectionNotice({ choice, sending, onError }: SelectionNoticeProps) {
  const { restartCore } = useCore().host
  const { notice, dismissNotice, agents, isAnswering, isSwitching } = choice
  if (!notice) return null
  const { agentId, model, error, savedForChat } = notice
  const name = agents.find(({ id }) => id === agentId)?.displayName ?? agentId
  // While an agent answers or a switch is being saved, selectAgent returns without doing anything,
  // so a retry button would seem dead. The restart depends on this as well, which keeps it from
  // cutting off an answer or a send.
  const canRetry = !isAnswering && !sending && !isSwitching
  // A core service that doesn't know the route is older than this page.
  const isOutdated = savedForChat && isMissing(error)
  return (
    <ErrorNotice
      error={error}
      agentId={agentId}
      title={savedForChat ? `Using ${name} · default not saved` : 'Could not switch agent'}
      description={
        savedForChat
          ? 'You can continue in this chat. Retry saving your default, or restart Tallvine if it was recently updated.'
          : 'Your previous agent is still selected. Retry the switch when the connection is ready.'
      }
      tone={savedForChat ? 'warning' : 'error'}
      onRetry={canRetry ? () => void choice.selectAgent(agentId, model) : undefined}
      onRestart={
        canRetry && isOutdated && restartCore
          ? () => {
              // Dismissed before the restart begins; if that fails, its error goes to onError and
              // this notice doesn't come back.
              dismissNotice()
              restartCore().catch(onError)
            }
          : undefined
      }
      onDismiss={dismissNotice}
    />
  )
}
