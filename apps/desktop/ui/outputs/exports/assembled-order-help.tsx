import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'

interface Props {
  disabled: boolean
  /** Whether the design's parts list can be saved. */
  hasPartsList: boolean
  /** Each is absent while it leads nowhere. */
  onParts?: (() => void) | undefined
  onPlacements?: (() => void) | undefined
  onAsk: () => void
}

/** Tells what a manufacturer needs who also places the parts. */
export const AssembledOrderHelp = ({ disabled, hasPartsList, onParts, onPlacements, onAsk }: Props) => (
  <details>
    <DisclosureSummary icon="info" variant="compact" label="What do I need for an assembled order?" />
    <div className="flex flex-col gap-2 py-2">
      <p>
        <b>Bare PCB:</b> the Gerber package contains copper layers and drill files.
      </p>
      <p>
        <b>Assembled PCB:</b> also prepare a bill of materials (BOM) with manufacturer part IDs and a component
        placement list (CPL / pick and place). Review polarity, rotations, stock and Basic / Extended status with your
        manufacturer.
      </p>
      <p>
        {hasPartsList
          ? 'The design BOM CSV is a reference list, not a manufacturer-specific upload. '
          : 'To see which parts the design needs, ask Tallvine to “list the parts”. '}
        A fabrication ZIP only includes saved files; it does not convert or approve them.
      </p>
      <div className="flex flex-wrap gap-2">
        {onParts && (
          <Button size="sm" disabled={disabled} onClick={onParts}>
            Parts & BOM
          </Button>
        )}
        {onPlacements && (
          <Button size="sm" disabled={disabled} onClick={onPlacements}>
            Choose placement export
          </Button>
        )}
        <Button size="sm" disabled={disabled} onClick={onAsk}>
          Ask about assembly files
        </Button>
      </div>
    </div>
  </details>
)
