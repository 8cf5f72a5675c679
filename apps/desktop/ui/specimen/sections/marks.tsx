/*
 * Shows the small signs that go beside text: badges, waiting marks, a legend, status dots, keys, a
 * spinner and a shimmer. It holds no state; the looks come from props, data attributes and class
 * names.
 */
import { Legend } from '../../kit/legend.tsx'
import { Badge, Kbd, Spinner } from '../../kit/marks.tsx'
import { Waits } from '../../kit/feedback/waits.tsx'
import { Section } from '../section.tsx'

/**
 * An entry takes its colour either from a named tone or, like 'F.Cu', from a colour value of its
 * own; the line style and the hint are optional. With as const the tones keep their literal types
 * instead of widening to string.
 */
const TONES = [
  { label: 'Connector', tone: 'connector', line: 'dashed' },
  { label: 'Candidate', tone: 'candidate' },
  { label: 'Linked', tone: 'linked', hint: 'Joined pin by pin' },
  { label: 'Needs review', tone: 'review' },
  { label: 'Part missing', tone: 'missing' },
  { label: 'F.Cu', color: '#c83434' },
] as const

/**
 * Badge and waiting mark both appear with and without their optional prop, so the plain form can
 * be compared with the others. The dots are empty elements that get their tone from data-tone, and
 * the words beside them carry the meaning.
 */
export default function Marks() {
  return (
    <Section
      title="Small marks"
      note="Colour never speaks alone: a word stands beside it. Only what waits for the user is filled."
    >
      <div className="flex gap-2">
        <Badge>Draft</Badge>
        <Badge tone="accent">Shared</Badge>
        <Badge tone="success">Passed</Badge>
        <Badge tone="warning">Needs review</Badge>
        <Badge tone="danger">Error</Badge>
      </div>
      <div className="flex items-center gap-5">
        <Waits count={1} />
        <Waits />
      </div>
      <Legend items={TONES} />
      <div className="flex items-center gap-5 text-sm">
        <span className="flex items-center gap-1.5">
          <i className="zq-dot" data-tone="success" />
          Local workspace
        </span>
        <span className="flex items-center gap-1.5">
          <i className="zq-dot" data-tone="warning" />
          Reconnecting…
        </span>
        <span className="flex items-center gap-1">
          <Kbd>Ctrl</Kbd>
          <Kbd>Shift</Kbd>
          <Kbd>B</Kbd>
        </span>
        <span className="flex items-center gap-2">
          <Spinner />
          Loading projects…
        </span>
        <span className="zq-activity-shimmer">Working…</span>
        <span className="zq-ref">U12 · USB_DP · 12.50 × 48.00 mm</span>
      </div>
    </Section>
  )
}
