/*
 * Shows the marks that are laid over boards and schematics, built from bare elements and class
 * names instead of kit components. The two style sheets imported here must therefore come along.
 * One map of tones feeds both the chips and the legend, so the two always list the same entries in
 * the same order.
 */
import { Section } from '../section.tsx'
import '../../drawings/viewer/marks.css'
import '../../overview/pairs/pairs.css'

/**
 * The keys go into data-tone, where the style sheets can pick them up, and the values are shown as
 * text. Renaming a key changes the look, renaming a value only the wording.
 */
const LEGEND = {
  connector: 'Connector',
  candidate: 'Candidate',
  linked: 'Linked',
  review: 'Needs review',
  missing: 'Part missing',
  active: 'Active pin',
}

/**
 * The four pins differ only by attribute: plain, pressed, answered and resolved. The selection's
 * drawing is stretched without keeping its proportions, so its outline fills the box whatever size
 * the box gets.
 */
export default function OnDrawings() {
  return (
    <Section
      title="On drawings"
      note="The canvas palette, never the roles. Whoever shows such marks imports their style sheet."
    >
      <div className="relative h-55 w-130 rounded-lg bg-(--zq-mask)">
        <div className="zq-selection top-12 left-12 h-16 w-24">
          <svg viewBox="0 0 6 4" preserveAspectRatio="none" aria-hidden>
            <path d="M0 0H6V4H0z" />
          </svg>
          <b>U1</b>
        </div>
        <i className="zq-finding top-20 left-60" />
        <i className="zq-target top-40 left-60 not-italic">
          <b>New pin</b>
        </i>
        <button type="button" className="zq-pin absolute top-8 right-40">
          1
        </button>
        <button type="button" className="zq-pin absolute top-8 right-28" aria-pressed>
          2
        </button>
        <button type="button" className="zq-pin absolute top-8 right-16" data-status="answered">
          3
        </button>
        <button type="button" className="zq-pin absolute top-8 right-4" data-status="resolved">
          4
        </button>
      </div>
      <div className="zq-schematic-paper flex gap-1.5 p-3">
        {Object.entries(LEGEND).map(([tone, label]) => (
          <span key={tone} className="zq-chip" data-tone={tone}>
            {label}
          </span>
        ))}
      </div>
      <ul className="zq-legend" aria-label="What the colours mean">
        {Object.entries(LEGEND).map(([tone, label]) => (
          <li key={tone}>
            <i className="zq-swatch" data-tone={tone} />
            {label}
          </li>
        ))}
      </ul>
    </Section>
  )
}
