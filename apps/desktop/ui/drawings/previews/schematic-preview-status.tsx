/*
 * Puts the schematic's status line above its drawing, with a retry after a failure and a menu of
 * further actions. `schematicPreviewStatus` turns the facts into label and tone; the error takes
 * no part in that and is shown beside and below the label.
 */
import { livenessOf } from '../../kit/feedback/spoken.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { type SchematicPreviewFacts, schematicPreviewStatus } from './preview-status.ts'
import { PreviewFailure, StripRecovery } from './preview-strip.tsx'

interface Props extends Omit<SchematicPreviewFacts, 'state'> {
  /**
   * Renamed from `state`; it is handed back under its old name when the status is worked out.
   */
  sourceState: SchematicPreviewFacts['state']
  /** Why the drawing could not be made anew. */
  error: Error | null
  onUpdate: () => void
  /** Shows the sheet's file among the project's files. */
  onOpenSource: () => void
  /**
   * Its menu entry appears whenever this is given, whatever `scopeReady` says.
   */
  onRetryScope?: (() => void) | undefined
}

/** Whether the schematic drawing on show is that of the sheets as they are saved, and what else can be done with it. */
export function SchematicPreviewStatus({ sourceState, error, onUpdate, onOpenSource, onRetryScope, ...facts }: Props) {
  // Without a schematic but with `busy` and `scopeReady`, the label reads "Updating schematic
  // drawing…" and the tone is 'changed', so the warning colour stays during the update.
  const { label, tone } = schematicPreviewStatus({ ...facts, state: sourceState })
  // The retry waits for these: it is disabled during an update or while the board is uncertain.
  // Without a source, the menu can't lead to one.
  const { scopeReady, busy, hasSource } = facts
  return (
    <div className="grid min-w-0">
      <div className="zq-status max-w-full" data-state={tone} data-tone={tone === 'changed' ? 'warning' : undefined}>
        <Tooltip cut text={label} className="min-w-0">
          <span role="status" aria-live={livenessOf(label)} className="block truncate">
            {label}
          </span>
        </Tooltip>
        {error && <StripRecovery error={error} disabled={busy || !scopeReady} retry={onUpdate} />}
        <WorkspaceMenu
          ariaLabel="Schematic drawing tools"
          align="end"
          label={<Icon name="more" width={16} height={16} aria-hidden />}
        >
          <p className="zq-menu-caption">Preview updates automatically from saved sheets.</p>
          <button type="button" disabled={!hasSource} onClick={onOpenSource}>
            Show schematic source
          </button>
          {onRetryScope && (
            <button type="button" onClick={onRetryScope}>
              Retry source check
            </button>
          )}
          <p className="zq-menu-caption">
            Recorded native source bytes are compared for circuit previews. External libraries, ERC and PCB parity
            remain separate checks.
          </p>
        </WorkspaceMenu>
      </div>
      <PreviewFailure error={error} />
    </div>
  )
}
