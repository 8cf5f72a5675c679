/*
 * Shows one line that names what the agent will be told about the current page and selection. Its
 * label comes from the same captureAssistantContext call that message-sending.ts uses to build the
 * message's workspace context.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { useShallow } from 'zustand/react/shallow'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { captureAssistantContext, selectAssistantState } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  sources: ProjectBoardSources | undefined
  /** Whether the sources are being fetched or couldn't be. */
  checking: boolean
}

/** What the agent will know the user to be looking at. */
export function ContextLine({ sources, checking }: Props) {
  // useShallow compares the selected state field by field, so a store change that leaves those
  // fields alone doesn't redraw the line.
  const { label } = captureAssistantContext(useUiStore(useShallow(selectAssistantState)), sources, checking)
  return (
    <p className="flex text-xs text-muted">
      <Tooltip
        className="items-center gap-1.5 px-0.5"
        text="The agent receives the current page and selection with your message"
      >
        <Icon name="sparkles" width={12} height={12} className="flex-none" aria-hidden />
        <span className="truncate">{label}</span>
      </Tooltip>
    </p>
  )
}
