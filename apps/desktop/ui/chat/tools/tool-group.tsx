/*
 * Draws a run of tool calls with a header that folds them. Each call is sorted by its result, its
 * tool and whether the message still streams: some count towards the header, some get a card, and
 * an image call gets its card in any case. Folded calls still show the images in their output.
 * Opening the header gives every call a card.
 */
import { memo, useState } from 'react'
import { hasFailed } from '../../../data/inspections/tool-reply.ts'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip, useTooltip } from '../../kit/popups/tooltip.tsx'
import type { ToolCall } from './message-sections.ts'
import { ResultImages } from './result-images.tsx'
import { ToolCallCard } from './tool-call-card.tsx'
import { isCommandTool, isImageTool } from './tool-names.ts'

interface Props {
  calls: readonly ToolCall[]
  streaming: boolean
}

/** Calls that an agent made one after another. What has ended is folded; what runs, and every image, stays in sight. */
export const ToolGroup = memo(function ToolGroup({ calls, streaming }: Props) {
  const [open, setOpen] = useState(false)
  // Once streaming has ended, calls without a result count here too, since nothing marks them as
  // running any more.
  const finished = calls.filter(({ use, result }) => !isImageTool(use.name) && (result || !streaming))
  // While streaming and folded, a finished bash, a running bash and a view_image give one call in
  // the header and two cards. These are the same objects as in calls, which the includes check
  // below relies on.
  const shown = calls.filter(({ use, result }) => open || isImageTool(use.name) || (streaming && !result))
  return (
    <div className="zq-trace">
      {finished.length > 0 && <Header calls={finished} open={open} onToggle={() => setOpen(!open)} />}
      {calls.map(
        (call) =>
          call.result && !shown.includes(call) && <ResultImages key={call.use.id} output={call.result.output} />,
      )}
      {shown.map(({ use, result }) => (
        <ToolCallCard key={use.id} use={use} result={result} streaming={streaming} />
      ))}
    </div>
  )
}, isSameGroup)

/**
 * Compares use and result one by one, because messageSections builds new call objects each time
 * and comparing those would redraw the group on every update.
 */
function isSameGroup(a: Props, b: Props): boolean {
  return (
    a.streaming === b.streaming &&
    a.calls.length === b.calls.length &&
    a.calls.every(({ use, result }, index) => use === b.calls[index]?.use && result === b.calls[index].result)
  )
}

function Header({ calls, open, onToggle }: { calls: ToolCall[]; open: boolean; onToggle: () => void }) {
  const onlyCommands = calls.every(({ use }) => isCommandTool(use.name))
  // The header gets no running calls, so a missing result here means that the stream ended without
  // one. The label then avoids saying that the tools ran.
  const isPending = calls.some(({ result }) => !result)
  const [tip, tipLabel] = useTooltip({ text: open ? 'Hide tool calls' : 'Show tool calls' })
  const labels = isPending ? ['Commands', 'Tool activity'] : ['Ran commands', 'Used tools']
  return (
    <button {...tip} type="button" className="zq-step" aria-expanded={open} onClick={onToggle}>
      <Icon name={onlyCommands ? 'terminal' : 'tool'} width={14} height={14} aria-hidden />
      <span className="flex-1">{labels[onlyCommands ? 0 : 1]}</span>
      {calls.some(({ result }) => result && hasFailed(result)) && (
        <Tooltip text="A tool failed. Expand to see details.">
          <span role="img" aria-label="Tool error" className="text-warning">
            <Icon name="warning" width={14} height={14} />
          </span>
        </Tooltip>
      )}
      <Icon name={open ? 'chevronDown' : 'chevronRight'} width={14} height={14} aria-hidden />
      {tipLabel}
    </button>
  )
}
