/*
 * Renders the menu in which a chat's agent, model and effort are picked. A single expanded value,
 * an agent's id or 'effort', decides which section is open, so opening one closes the other. A
 * picked model goes to onSelect and the menu closes at once, without waiting for the save. An
 * effort is saved from within its own section, which folds up afterwards and leaves the menu open.
 */
import type { AgentId, AgentInfo } from '@orvenix/model/agents'
import { type RefObject, useState } from 'react'
import { agentNames } from '../../../data/connection/error-help.ts'
import { AnchoredMenu } from '../../kit/popups/anchored-menu.tsx'
import { Icon } from '../../kit/icon.tsx'
import { AgentLogo } from './agent-logo.tsx'
import { type EffortProps, EffortSection } from './effort-section.tsx'
import { expansionKeys, Item, MenuChevron } from './menu-parts.tsx'
import { agentsInOrder, modelChoices } from './model-choices.ts'

interface Props {
  anchorRef: RefObject<HTMLButtonElement | null>
  agents: readonly AgentInfo[]
  /** Those of the chat; the model is empty when none is chosen. */
  agentId: AgentId
  model: string
  /** The model that the user has set for an agent; empty without one. */
  defaultModel: (id: AgentId) => string
  /** The models that the user wants in the menu. */
  configuredModels: (id: AgentId) => readonly string[]
  /**
   * The model is empty when the default row of an agent without a known model is picked;
   * useAgentChoice then saves null.
   */
  onSelect: (id: AgentId, model: string) => void
  onOpenSettings: () => void
  onClose: () => void
  effort: EffortProps
}

/** Which agent answers, with which model, and how hard it thinks. One section is open at a time. */
export function AgentModelMenu({ anchorRef, agents, effort, onOpenSettings, onClose, ...chat }: Props) {
  // Null while all sections are closed. Agent ids share this state with 'effort', so no agent may
  // have that word as its id.
  const [expanded, setExpanded] = useState<AgentId | 'effort' | null>(null)
  // Serves both the settings row at the bottom and the install row inside an agent's section.
  const openSettings = () => {
    onClose()
    onOpenSettings()
  }
  return (
    <AnchoredMenu
      anchorRef={anchorRef}
      label="Agent and model"
      className="w-[310px]"
      align="end"
      reserve={12}
      maxHeight={expanded === 'effort' ? 760 : 440}
      onClose={onClose}
    >
      <p className="zq-menu-caption">Agent &amp; model</p>
      {agentsInOrder(agents).map((agent) => (
        <AgentSection
          key={agent.id}
          agent={agent}
          {...chat}
          open={expanded === agent.id}
          disabled={effort.saving}
          onToggle={(open) => setExpanded(open ? agent.id : null)}
          onInstall={openSettings}
          onSelect={(id, model) => {
            // Saving an effort disables the agents' own rows, but not the model rows of a section
            // that is already open. Without this check the menu would close over a pick that
            // useAgentChoice refuses.
            if (effort.saving) return
            chat.onSelect(id, model)
            onClose()
          }}
        />
      ))}
      <EffortSection
        {...effort}
        open={expanded === 'effort'}
        onToggle={(open) => setExpanded(open ? 'effort' : null)}
      />
      <div className="zq-menu-divider" />
      <Item onClick={openSettings}>
        <span className="flex items-center gap-2.5">
          <Icon name="settings" width={16} height={16} aria-hidden />
          Model settings
        </span>
      </Item>
    </AnchoredMenu>
  )
}

/** Whether an agent answers for one that isn't installed. */
const standsIn = ({ installed, path, installHint }: AgentInfo) => installed && !path && installHint !== ''

type SectionProps = Pick<Props, 'agentId' | 'model' | 'defaultModel' | 'configuredModels' | 'onSelect'> & {
  agent: AgentInfo
  open: boolean
  /**
   * Blocks the row that opens and closes the section, not the models listed in it.
   */
  disabled: boolean
  onToggle: (open: boolean) => void
  /** Leads to where it is said how. */
  onInstall: () => void
}

/**
 * What is left in saved are the two lookups into the user's settings. They are asked with this
 * section's agent, which needn't be the chat's.
 */
function AgentSection({
  agent,
  agentId,
  model,
  open,
  disabled,
  onToggle,
  onInstall,
  onSelect,
  ...saved
}: SectionProps) {
  const isCurrent = agent.id === agentId
  // Called only when the section is open. The current model is null for an agent that isn't the
  // chat's, which marks no row; an empty string means the chat's agent without a chosen model,
  // which marks the default row.
  const choices = () =>
    modelChoices({
      agent,
      current: isCurrent ? model : null,
      configured: saved.defaultModel(agent.id),
      pickerModels: saved.configuredModels(agent.id),
    })
  // A click toggles the section, while the right arrow opens and the left arrow closes it whatever
  // its state. The first model row has a fixed key, as its model may be empty and changes with the
  // configured one.
  return (
    <>
      <button
        type="button"
        role="menuitem"
        className="zq-menu-item"
        aria-current={isCurrent || undefined}
        aria-expanded={open}
        disabled={disabled}
        onClick={() => onToggle(!open)}
        onKeyDown={(event) => expansionKeys(event, onToggle)}
      >
        <AgentLogo agentId={agent.id} />
        <span className="truncate">{agent.displayName}</span>
        {isCurrent && <i className="zq-dot" data-tone="accent" role="img" aria-label="Selected agent" />}
        <span className="ms-auto flex-none text-sm font-normal text-muted">{!agent.installed && 'Not installed'}</span>
        <MenuChevron open={open} />
      </button>
      {open && (
        <div role="group" aria-label={`${agent.displayName} models`} className="ps-5">
          {choices().map((choice, index) => (
            <Item
              key={index === 0 ? 'default' : choice.model}
              selected={choice.isChosen}
              title={choice.title}
              onClick={() => onSelect(agent.id, choice.model)}
            >
              {choice.label}
              {choice.detail && <span className="zq-hint block font-normal">{choice.detail}</span>}
            </Item>
          ))}
          {standsIn(agent) && (
            <Item onClick={onInstall}>
              Install {agentNames[agent.id]}
              <span className="zq-hint block font-normal">It answers in this place then.</span>
            </Item>
          )}
        </div>
      )}
    </>
  )
}
