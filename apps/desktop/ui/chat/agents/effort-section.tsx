/*
 * Renders the menu's effort row and, when open, the levels under it, with the agent's own default
 * on top. Whether it is open belongs to the parent menu. A pick waits for onChange: once the level
 * is saved the section folds up and its row gets the focus, and otherwise it stays open for
 * another try.
 */
import type { ReasoningEffort } from '@orvenix/model/agents'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { EFFORT_DETAILS, EFFORT_LABELS, reasoningEffortLabel } from './effort-labels.ts'
import { expansionKeys, Item, MenuChevron } from './menu-parts.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

export interface EffortProps {
  /** Those that the model offers. */
  levels: readonly ReasoningEffort[]
  /** Null leaves it to the agent. */
  value: ReasoningEffort | null
  agentName: string
  disabled: boolean
  saving: boolean
  /** Tells whether the level was saved. */
  onChange: (level: ReasoningEffort | null) => Promise<boolean>
}

interface Props extends EffortProps {
  open: boolean
  onToggle: (open: boolean) => void
}

/** How hard the agent thinks, as a part of its menu. */
export function EffortSection({ levels, value, agentName, disabled, saving, onChange, open, onToggle }: Props) {
  const rowRef = useRef<HTMLButtonElement>(null)
  // Set only by a pick that was saved, and cleared when the focus is taken. Closing the section by
  // click or arrow key therefore moves no focus.
  const hasChosen = useRef(false)
  const label = saving ? 'Saving…' : reasoningEffortLabel(value)

  // Watches both flags, since the section may close while saving is still true; the focus then
  // follows when saving ends.
  useEffect(() => {
    // Not before: the row takes no focus while a level is being saved.
    if (open || saving || !hasChosen.current) return
    hasChosen.current = false
    rowRef.current?.focus()
  }, [open, saving])

  async function choose(level: ReasoningEffort | null) {
    if (saving || disabled) return
    // False covers a refused change as well as a failed one.
    if (!(await onChange(level))) return
    // Has to come before onToggle, because the effect that runs after closing reads it.
    hasChosen.current = true
    onToggle(false)
  }

  // The name can serve as the key because "Agent default" is no level's label.
  const choice = (level: ReasoningEffort | null, name: string, detail: string) => (
    <Item key={name} selected={value === level} disabled={saving || disabled} onClick={() => void choose(level)}>
      {name}
      <span className="zq-hint block font-normal">{detail}</span>
    </Item>
  )
  return (
    <>
      <Tooltip
        className="flex"
        text={
          levels.length > 0
            ? `Remembered for ${agentName} across chats`
            : 'This agent or model has not reported effort controls'
        }
      >
        <button
          ref={rowRef}
          type="button"
          role="menuitem"
          className="zq-menu-item"
          aria-label={`Reasoning effort: ${label}`}
          aria-expanded={open}
          disabled={disabled || saving || levels.length === 0}
          onClick={() => onToggle(!open)}
          onKeyDown={(event: KeyboardEvent) => expansionKeys(event, onToggle)}
        >
          <span className="flex-1">Reasoning effort</span> <span className="text-muted">{label}</span>
          <MenuChevron open={open} />
        </button>
      </Tooltip>
      {open && (
        <div role="group" aria-label="Agent effort" aria-busy={saving} className="ps-5">
          <p className="zq-menu-caption">
            Saved for {agentName} across chats. Higher effort can take more time and tokens.
          </p>
          {choice(null, 'Agent default', 'Let the agent use its own effort setting.')}
          {levels.map((level) => choice(level, EFFORT_LABELS[level], EFFORT_DETAILS[level]))}
        </div>
      )}
    </>
  )
}
