/*
 * Draws a line, a dot and a button for each callout over the 3D view. followCallouts gets the
 * layer's element and hands new callouts to the component's state; a click sends the issue back to
 * the designer.
 */
import { useEffect, useRef, useState } from 'react'
import type { EnclosureDesigner } from '../design/designer.ts'
import { showIssue } from '../fit/review-focus.ts'
import { type Callout, followCallouts } from './callouts.ts'
import './callouts.css'

/** Says beside a place in the 3D view what doesn't fit there. */
export function ReviewCallouts({ designer }: { designer: EnclosureDesigner }) {
  const layerRef = useRef<HTMLDivElement>(null)
  const [callouts, setCallouts] = useState<Callout[]>([])
  // The layer is rendered even without callouts, so its element is there when the effect first
  // runs.
  useEffect(() => followCallouts(designer, layerRef.current!, setCallouts), [designer])
  return (
    <div
      ref={layerRef}
      role="group"
      aria-label="Part reviews"
      className="zq-enclosure-callouts"
      data-empty={callouts.length === 0}
    >
      <svg aria-hidden>
        {callouts.map(({ id, target, anchor }) => (
          <g key={id}>
            <line x1={target.x} y1={target.y} x2={anchor.x} y2={anchor.y} />
            <circle cx={target.x} cy={target.y} r={4} />
          </g>
        ))}
      </svg>
      {callouts.map(({ id, item, label }) => (
        <button
          key={id}
          type="button"
          className="zq-enclosure-callout"
          data-review-id={id}
          style={{ left: label.x, top: label.y, width: label.width }}
          onClick={() => {
            // A focused issue counts as looked at only while the review is open or the designer is
            // in its advanced state.
            designer.set({ reviewOpen: true })
            showIssue(designer, item.issue, item.target)
          }}
        >
          {item.label}
        </button>
      ))}
    </div>
  )
}
