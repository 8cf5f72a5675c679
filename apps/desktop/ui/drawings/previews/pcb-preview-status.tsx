/*
 * Tells whether the PCB drawing matches the saved board, and offers the retries that fit what went
 * wrong. The revision query's state and the caller's facts go through `pcbPreviewStatus`, whose
 * tone then picks the icon and colour. Three failures have separate ways on: making the drawing,
 * settling the board's scope, and the comparison itself.
 */
import { usePcbPreviewRevision } from '../../../data/inspections/inspections.ts'
import { livenessOf } from '../../kit/feedback/spoken.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { pcbPreviewStatus } from './preview-status.ts'
import { PreviewFailure, StripButton, StripRecovery } from './preview-strip.tsx'

interface Props {
  projectId: string
  /** The drawing is being made, or its board changed. */
  busy: boolean
  /** Why the drawing could not be made anew. */
  error: Error | null
  onUpdate: () => void
  coordinatesVerified: boolean
  /**
   * Counts as true when left out, so a caller that can be unsure of the board must pass it.
   */
  scopeReady?: boolean
  onRetryScope?: (() => void) | undefined
}

/**
 * Keyed by the tones that `pcbPreviewStatus` returns; a new tone there needs an entry here.
 */
const FACES = {
  matches: { icon: 'check', tone: 'success' },
  changed: { icon: 'warning', tone: 'warning' },
  unverified: { icon: 'pcb', tone: undefined },
} as const

const COMPARED =
  'Compares this SVG and board.kicad_pcb against the recorded export hashes. It does not check schematic synchronization, other outputs or electrical compatibility.'

/** Whether the PCB drawing on show is that of the board as it is saved. */
export function PcbPreviewStatus(props: Props) {
  const { projectId, busy, error, onUpdate, coordinatesVerified, scopeReady = true, onRetryScope } = props
  const { data: state, isFetching, isPending, isError, refetch } = usePcbPreviewRevision(projectId)
  // A repeated check counts too, so an earlier "matches" is withdrawn until the new answer is in.
  const checking = isPending || isFetching
  // With `busy` and a state of 'source-changed', the label is "Updating preview…" while the tone
  // stays 'changed', so the warning icon remains during the work.
  const { label, tone } = pcbPreviewStatus({ busy, scopeReady, coordinatesVerified, state, checking, failed: isError })
  const face = FACES[tone]
  return (
    <div className="grid">
      <div className="zq-status" data-state={tone} data-tone={face.tone}>
        <Icon name={face.icon} width={14} height={14} aria-hidden />
        <Tooltip text={COMPARED}>
          <span role="status" aria-live={livenessOf(label)}>
            {label}
          </span>
        </Tooltip>
        {error && <StripRecovery error={error} disabled={busy || !scopeReady} retry={onUpdate} />}
        {!scopeReady && onRetryScope && <StripButton label="Retry source check" onClick={onRetryScope} />}
        {isError && <StripButton label="Retry check" onClick={() => void refetch()} />}
      </div>
      <PreviewFailure error={error} />
    </div>
  )
}
