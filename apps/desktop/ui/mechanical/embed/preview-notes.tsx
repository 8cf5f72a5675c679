/*
 * Folds a model's warnings into a small panel, with the missing part models gathered into one
 * entry and other warnings listed one by one.
 */
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { missingModelReferences, missingModelsText } from '../models/model-notes.ts'

/** What was noticed while a board's model was made, folded up beside its picture. */
export function PreviewNotes({ warnings }: { warnings: string[] }) {
  const missing = missingModelReferences(warnings)
  // Each warning is tested alone, so one that names a missing model isn't listed twice. Of three
  // warnings where one names U1, two are listed here and U1 goes into the joint entry. The badge
  // then speaks of the missing model; without any it shows the number of these others.
  const others = warnings.filter((warning) => missingModelReferences([warning]).length === 0)
  return (
    <details className="zq-float absolute right-(--zq-canvas-gutter) bottom-[var(--zq-foot-room,5rem)] max-h-1/2 max-w-sm overflow-auto [&[open]>summary]:w-auto [&[open]>summary]:border-transparent">
      <DisclosureSummary
        label="Model export notes"
        icon={missing.length > 0 ? 'warning' : 'info'}
        badge={missing.length > 0 ? missingModelsText(missing.length) : others.length}
        variant="compact"
      />
      <div className="grid gap-2 px-3 pb-3 text-sm">
        <p>The following was noticed while preparing this preview.</p>
        <ul className="grid gap-1 text-muted">
          {others.map((warning, index) => (
            <li key={index}>{warning}</li>
          ))}
          {missing.length > 0 && (
            <li>
              No 3D model was found for these parts. Where the preview shows them, it is with a plain shape:{' '}
              <span className="zq-ref">{missing.join(', ')}</span>
            </li>
          )}
        </ul>
      </div>
    </details>
  )
}
