/*
 * Draws one tool call as a line that unfolds. The tool's name gives the kind, the result and the
 * streaming flag give the outcome, and these two choose icon, words and colours. Images, errors
 * and found components appear below the line even while it is folded; opening adds the raw name,
 * arguments and result. Just the unfolding is state, all else follows from the props.
 */
import { record } from '@orvenix/common/record'
import { memo, useState } from 'react'
import { hasFailed } from '../../../data/inspections/tool-reply.ts'
import { cn } from '../../kit/cn.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import { useTooltip } from '../../kit/popups/tooltip.tsx'
import type { ToolCall } from './message-sections.ts'
import { RawText } from './raw-text.tsx'
import { ResultImages } from './result-images.tsx'
import { FoundComponent } from './schematic-actions.tsx'
import { commandText, imagePath, summarizeArgs } from './tool-arguments.ts'
import { isCommandTool, isImageTool, withoutServer } from './tool-names.ts'
import { resultText, stringifyPretty } from './tool-results.ts'

type Outcome = 'failed' | 'active' | 'pending' | 'done'

/**
 * Holds words for each pair of kind and outcome, so a new kind or outcome won't compile until it
 * has its texts.
 */
const WORDS: Record<'image' | 'command' | 'tool', Record<Outcome, string>> = {
  image: {
    failed: 'Could not view image',
    active: 'Viewing image',
    pending: 'Image viewing pending',
    done: 'Viewed image',
  },
  command: { failed: 'Failed', active: 'Running', pending: 'Pending', done: 'Ran' },
  tool: { failed: 'Failed', active: 'Running', pending: 'Pending', done: 'Used' },
}

const ICONS = { image: 'image', command: 'terminal', tool: 'tool' } as const

/** One call of a tool: what it did, what came of it, and all its details when it is opened. */
export const ToolCallCard = memo(function ToolCallCard({ use, result, streaming = false }: Props) {
  const [open, setOpen] = useState(false)
  // The image check comes first, so a name that passed both checks would count as an image.
  const kind = isImageTool(use.name) ? 'image' : isCommandTool(use.name) ? 'command' : 'tool'
  // A result settles the outcome even while the message is still streaming. Without one the call
  // is active during streaming and pending after it.
  const outcome: Outcome = result ? (hasFailed(result) ? 'failed' : 'done') : streaming ? 'active' : 'pending'
  // Images and commands already name their file or command in the detail, so arguments are summed
  // up just for the other tools.
  const args = kind === 'tool' ? summarizeArgs(use.input) : ''
  const detail = kind === 'image' ? imagePath(use.input) : callName(use, kind)
  // A finished command { command: 'ls' } reads 'Ran ls', a viewed a.png 'Viewed image · a.png'. An
  // empty detail is dropped, so no separator is left hanging.
  const label = [WORDS[kind][outcome], detail].filter(Boolean).join(kind === 'image' ? ' · ' : ' ')
  // Has the full tool name and the uncut label: mcp__a__b__c with ref Y1 gives 'mcp__a__b__c: Used
  // b__c · ref=Y1'.
  const [tip, tipLabel] = useTooltip({ text: `${use.name}: ${label}${args && ` · ${args}`}` })
  return (
    <div>
      <button
        {...tip}
        type="button"
        className="zq-step"
        aria-expanded={open}
        aria-busy={outcome === 'active' || undefined}
        data-tone={outcome === 'failed' ? 'danger' : undefined}
        onClick={() => setOpen(!open)}
      >
        <Icon
          name={ICONS[kind]}
          width={14}
          height={14}
          className={cn(outcome === 'failed' && 'text-danger')}
          aria-hidden
        />
        <span className="min-w-0 flex-1 truncate">
          <span className={cn(outcome === 'active' && 'zq-activity-shimmer')}>{label}</span>
          {args && <span className="text-muted"> · {args}</span>}
        </span>
        {outcome === 'failed' && <Badge tone="danger">Error</Badge>}
        <Icon name={open ? 'chevronDown' : 'chevronRight'} width={14} height={14} aria-hidden />
        {tipLabel}
      </button>
      {result && outcome === 'done' && isFocusCall(use) && <FoundComponent output={result.output} />}
      {result && outcome === 'failed' && <ErrorNotice error={resultText(result.output)} />}
      {result && <ResultImages output={result.output} inspection={open} />}
      {open && (
        <div className="flex flex-col gap-1 py-1 text-xs text-muted">
          <code>{use.name}</code>
          Arguments
          <RawText text={stringifyPretty(use.input)} className="text-fg" />
          {result && (
            <>
              Result
              <RawText text={resultText(result.output)} className={outcome === 'failed' ? 'text-danger' : 'text-fg'} />
            </>
          )}
        </div>
      )}
    </div>
  )
})

interface Props extends ToolCall {
  streaming?: boolean
}

/**
 * A command tool whose input holds no command text falls back to the tool's name, as the empty
 * string is falsy.
 */
const callName = ({ name, input }: ToolCall['use'], kind: 'command' | 'tool'): string =>
  (kind === 'command' && commandText(input)) || withoutServer(name)

/**
 * Recognises the tool called directly or by way of capability_call, which carries the inner tool's
 * name in its input. Other tools don't get the schematic buttons, even if their output looks
 * alike.
 */
function isFocusCall({ name, input }: ToolCall['use']): boolean {
  const shownName = withoutServer(name)
  return (
    shownName === 'schematic_focus' ||
    (shownName === 'capability_call' && record(input)?.['name'] === 'schematic_focus')
  )
}
