import type { RunRecord } from '@orvenix/model/threads'
import { type MouseEvent, type ReactNode, useState } from 'react'
import { Icon } from '../../kit/icon.tsx'
import { elapsedText } from '../../kit/times.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

interface Props {
  /** Null when the core service doesn't know the run any more. */
  run: RunRecord | null
  /** The steps, drawn once somebody opens them. */
  children?: ReactNode
  hasError?: boolean
  /** It has asked something and got no answer. */
  unanswered?: boolean
  /** A message among the steps is to be shown. */
  revealed?: boolean
}

const ENDINGS: Partial<Record<RunRecord['status'], string>> = { failed: ' · Failed', aborted: ' · Stopped' }

/** How long a finished run has worked, over the steps that it took. */
export function WorkedActivity({ run, children, hasError = false, unanswered = false, revealed = false }: Props) {
  const ending = run && ENDINGS[run.status]
  const [chosen, setChosen] = useState<boolean | null>(null)
  // How the run has ended may be known only a moment after it is drawn as finished.
  const open = chosen ?? (Boolean(ending) || hasError || unanswered)
  if (revealed && !open) setChosen(true)
  if (run?.status === 'running') return null

  const duration = run?.endedAt ? Date.parse(run.endedAt) - Date.parse(run.startedAt) - (run.waitedMs ?? 0) : NaN
  const label = (
    <>
      {duration >= 0 ? `Worked for ${elapsedText(duration)}` : 'Worked'}
      {ending}
      {hasError && (
        <Tooltip text="Expand to inspect the error">
          <span role="img" aria-label="Activity contains an error" className="text-warning">
            <Icon name="warning" width={14} height={14} />
          </span>
        </Tooltip>
      )}
    </>
  )
  const toggle = (event: MouseEvent) => {
    event.preventDefault() // the element would open itself, and stay as it is when the steps are opened from elsewhere
    setChosen(!open)
  }
  if (!children) return <p className="zq-worked">{label}</p>
  return (
    <details open={open}>
      <summary className="zq-worked" onClick={toggle}>
        {label}
        <Icon name={open ? 'chevronDown' : 'chevronRight'} width={14} height={14} aria-hidden />
      </summary>
      {open && <div className="flex flex-col gap-2 pt-1 pb-2">{children}</div>}
    </details>
  )
}
