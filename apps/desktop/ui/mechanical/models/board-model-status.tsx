/*
 * Shows how a board's model stands to its PCB as a line that opens to more. The receipt's warnings
 * yield the number of missing component models, the revision query yields the state, and
 * `boardModelStatus` makes the texts of both. Nothing is rendered without a model.
 */
import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { BoardModelExportDetails } from '../embed/board-model-export-details.tsx'
import { boardModelStatus, missingModelReferences } from './model-notes.ts'
import { useTrustedReceipt } from './trusted-receipt.ts'

interface Props {
  projectId: string
  /** Whether there is a model on show. */
  present: boolean
  /** A new one is being made. */
  updating?: boolean
}

/** One line on how far the shown model can be trusted, which opens to what it lacks. */
export function BoardModelStatus({ projectId, present, updating = false }: Props) {
  const { revision, receipt } = useTrustedReceipt(projectId, { enabled: present })
  // React controls the opening here, so `onToggle` has to copy what the browser did; asking from
  // the export details closes the panel.
  const [isOpen, setOpen] = useState(false)
  if (!present) return null
  const { data: state, isFetching, isError: hasFailed, refetch } = revision
  const missing = missingModelReferences(receipt?.warnings ?? []).length
  // The two texts can differ: with an unchanged PCB and 2 missing models the closed line reads “3D
  // model · 2 models missing”, while the opened panel says “PCB unchanged since model export”.
  const { label, summary, isWarning } = boardModelStatus({ updating, state, isFetching, hasFailed, missing })
  return (
    <details
      aria-live="polite"
      data-warning={isWarning}
      open={isOpen}
      onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
      className="min-w-0 text-sm"
    >
      <DisclosureSummary
        icon={missing > 0 ? 'warning' : 'cube'}
        label={summary}
        warning={missing > 0}
        variant="compact"
      />
      <div className="grid gap-2 px-3 pb-3">
        <b>{label}</b>
        <p>External component models and physical fit are not verified.</p>
        <BoardModelExportDetails projectId={projectId} onAsk={() => setOpen(false)} />
        {hasFailed && (
          <Button variant="ghost" size="sm" className="justify-self-start" onClick={() => void refetch()}>
            Retry source check
          </Button>
        )}
      </div>
    </details>
  )
}
