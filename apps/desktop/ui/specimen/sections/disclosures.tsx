/*
 * Shows three native details elements with the kit's summary line: two framed and one compact. The
 * browser folds and unfolds them, so no React state is involved.
 */
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Section } from '../section.tsx'

/**
 * The second one starts unfolded to show its content and warning look at once. A badge may be text
 * such as 'DXF' or a number such as 2.
 */
export default function Disclosures() {
  return (
    <Section title="Disclosures" note="What is rarely needed is folded away. Compact ones sit in a line of text.">
      <details className="w-120">
        <DisclosureSummary icon="fileLayers" label="More formats" badge="DXF" />
        <p className="px-3 py-2.5 text-muted">Layers as drawings for other programs.</p>
      </details>
      <details className="w-120" open>
        <DisclosureSummary icon="warning" label="Export notes" badge={2} warning />
        <p className="px-3 py-2.5 text-muted">KiCad found no 3D model for BZ1 and J3.</p>
      </details>
      <details>
        <DisclosureSummary icon="info" label="Details" variant="compact" />
        <p className="py-1 text-muted">Checked 4 minutes ago.</p>
      </details>
    </Section>
  )
}
