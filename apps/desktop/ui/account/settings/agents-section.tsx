import type { AgentId, AgentInfo } from '@orvenix/model/agents'
import { AgentPermissionMode, AgentSettings } from '@orvenix/model/settings'
import { useState } from 'react'
import { useDoctor } from '../../../data/accessors/service.ts'
import { agentNames } from '../../../data/connection/error-help.ts'
import { InstallHint } from '../../chat/embed/install-hint.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Input, Select } from '../../kit/fields/field.tsx'
import { Badge, Spinner } from '../../kit/marks.tsx'
import type { SectionProps } from './sections.ts'
import { modelsIn } from './settings-draft.ts'
import { Row, RowGroup } from './widgets.tsx'

export function AgentsSection({ draft, onChange, resets }: SectionProps) {
  const { data: status, isError, refetch } = useDoctor()
  const agents = status?.agents ?? []
  return (
    <>
      <Row label="Default agent" hint="New chats remember the agent and model you select in the composer.">
        <Select
          value={draft.defaultAgent}
          onChange={({ target }) => onChange({ defaultAgent: target.value as AgentId })}
        >
          {agents.map(({ id, displayName }) => (
            <option key={id} value={id}>
              {displayName}
            </option>
          ))}
        </Select>
      </Row>
      <div className="flex flex-col gap-3 pt-3">
        {!status && isError && <LoadError title="Could not look for agents" onRetry={() => void refetch()} />}
        {!status && !isError && <Spinner className="mx-auto my-6" />}
        {agents.map((agent) => (
          <AgentCard
            key={`${agent.id} ${resets}`}
            agent={agent}
            settings={{ ...AgentSettings.parse({}), ...draft.agents[agent.id] }}
            onChange={(change) => onChange({ agents: { [agent.id]: change } })}
          />
        ))}
      </div>
    </>
  )
}

interface CardProps {
  agent: AgentInfo
  settings: AgentSettings
  onChange: (change: Partial<AgentSettings>) => void
}

function AgentCard({ agent, settings, onChange }: CardProps) {
  const { id, displayName, installed, version, path, installHint, models } = agent
  const standsIn = installed && !path && installHint !== '' // for one that isn't installed
  const [typed, setTyped] = useState('')
  const pickerModels = settings.pickerModels.join(', ')
  const pickerText = modelsIn(typed).join(', ') === pickerModels ? typed : pickerModels // another window may have saved others
  return (
    <section aria-label={displayName} className="zq-card px-4 pt-3">
      <header className="flex items-center gap-2">
        <h3>{displayName}</h3>
        {installed ? (
          <Badge tone="success">{version ? `installed ${version}` : 'installed'}</Badge>
        ) : (
          <Badge tone="warning">not found</Badge>
        )}
        {path && <span className="zq-ref min-w-0 truncate text-muted">{path}</span>}
      </header>
      {standsIn && <p className="pt-1">{agentNames[id]} answers in its place once it is installed.</p>}
      {(!installed || standsIn) && <InstallHint hint={installHint} />}
      <Row label="Binary path" hint="Leave empty to use PATH">
        <Input
          mono
          value={settings.binaryPath ?? ''}
          placeholder={path ?? 'auto-detect'}
          onChange={({ target }) => onChange({ binaryPath: target.value || null })}
        />
      </Row>
      <RowGroup label="Model">
        <AgentModelSetting
          name={displayName}
          models={models}
          value={settings.model}
          onChange={(model) => onChange({ model })}
        />
      </RowGroup>
      <Row label="Models in picker" hint="Comma-separated. They stand first in the menu of models.">
        <Input
          value={pickerText}
          placeholder={models.slice(0, 3).join(', ')}
          onChange={({ target }) => {
            setTyped(target.value)
            onChange({ pickerModels: modelsIn(target.value) })
          }}
        />
      </Row>
      <Row label="Permission mode" hint="How much the agent may do without asking">
        <Select
          value={settings.permissionMode}
          onChange={({ target }) => onChange({ permissionMode: target.value as AgentPermissionMode })}
        >
          {AgentPermissionMode.options.map((mode) => (
            <option key={mode}>{mode}</option>
          ))}
        </Select>
      </Row>
    </section>
  )
}

const CUSTOM = '__custom_model__'

interface ModelProps {
  /** Of the agent. */
  name: string
  models: readonly string[]
  /** Null: the agent's own default. */
  value: string | null
  onChange: (model: string | null) => void
}

/** One of the models that the agent has told, or any other by its id. */
export function AgentModelSetting({ name, models, value, onChange }: ModelProps) {
  const [wantsCustom, setWantsCustom] = useState(false)
  const isCustom = wantsCustom || (value !== null && value !== '' && !models.includes(value))
  return (
    <span className="flex w-full flex-col gap-2">
      <Select
        aria-label={`${name} model`}
        value={isCustom ? CUSTOM : (value ?? '')}
        onChange={({ target }) => {
          setWantsCustom(target.value === CUSTOM)
          if (target.value !== CUSTOM) onChange(target.value || null)
        }}
      >
        <option value="">Agent default</option>
        {models.map((model) => (
          <option key={model}>{model}</option>
        ))}
        <option value={CUSTOM}>Custom model ID…</option>
      </Select>
      {isCustom && (
        <Input
          mono
          aria-label={`${name} custom model ID`}
          autoComplete="off"
          placeholder="Enter a model ID"
          value={value ?? ''}
          onChange={({ target }) => onChange(target.value || null)}
        />
      )}
    </span>
  )
}
