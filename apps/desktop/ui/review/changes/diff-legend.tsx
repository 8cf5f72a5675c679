/*
 * Explains the colours of a comparison drawing for each mode. The full legend reuses the bare
 * swatches and adds a written note below them, so both take their colours from one table.
 */
import { Legend, type LegendItem } from '../../kit/legend.tsx'
import type { DiffMode } from './diff-report.ts'

/**
 * One shared entry, so that the selection has the same colour in each of the legends.
 */
const SELECTED: LegendItem = { label: 'Selected item', color: '#2563eb' }

/** The colours that the core service draws with, and that of the selection. */
const COLOURS: Record<DiffMode, LegendItem[]> = {
  structured: [
    { label: 'Added', color: '#16a34a' },
    { label: 'Removed', color: '#dc2626' },
    { label: 'Moved / changed', color: '#d97706' },
    { label: 'Unchanged', color: '#64748b' },
    SELECTED,
  ],
  overlay: [{ label: 'From revision', color: '#dc2626' }, { label: 'To revision', color: '#16a34a' }, SELECTED],
  'side-by-side': [{ label: 'Revision geometry', color: '#64748b' }, SELECTED],
}

/**
 * Partial because `structured` has no note; the legend then shows its swatches without a
 * paragraph.
 */
const NOTES: Partial<Record<DiffMode, string>> = {
  overlay: 'Both drawings are transparent. Matching geometry blends; separated edges show differences.',
  'side-by-side': 'From is on the left; To is on the right.',
}

/** The colours alone, for beside the drawing. */
export const DiffColours = ({ mode }: { mode: DiffMode }) => <Legend items={COLOURS[mode]} />

export function DiffLegend({ mode }: { mode: DiffMode }) {
  return (
    <section aria-label="Drawing colors" className="grid gap-2">
      <DiffColours mode={mode} />
      {NOTES[mode] && <p className="zq-hint">{NOTES[mode]}</p>}
    </section>
  )
}
