/*
 * Draws three fixed example boards as inline SVG, without props or state. Each passes its own
 * marks as children to a common board, which sets the fill and stroke they inherit; the halftone
 * turns the stroke off, as it would thicken its dots.
 */
import type { ReactNode } from 'react'
import { HALFTONE_DOTS } from './halftone-dots.ts'

/**
 * Used twice, as the visible text and as the name of the group, so the two cannot drift apart.
 */
const CAPTION = 'Artwork inspiration · illustrative examples'
/**
 * Centres in the 160 × 108 viewBox, each 15 from its nearest edges: 160 - 15 = 145 and 108 - 15 =
 * 93.
 */
const HOLES = [
  [15, 15],
  [145, 15],
  [15, 93],
  [145, 93],
] as const
/**
 * Angles from 0 to 330 degrees. One short stroke above the circle is turned about its centre at
 * 80, 54, so at 90 degrees the tip at 80, 18 lands on 116, 54.
 */
const RAYS = Array.from({ length: 12 }, (_, index) => index * 30)

/** Three small boards that show what artwork can look like. */
export const ArtworkInspiration = () => (
  <div role="group" aria-label={CAPTION} className="grid gap-2">
    <p className="text-xs text-muted">{CAPTION}</p>
    <div className="grid grid-cols-3 gap-3">
      <Example label="Bold marks" color="#175c49">
        <circle cx={80} cy={54} r={16} />
        {RAYS.map((angle) => (
          <path key={angle} d="M80 26V18" strokeWidth={4} transform={`rotate(${angle} 80 54)`} />
        ))}
      </Example>
      <Example label="Line art" color="#294a68">
        <path d="M29 70 59 35 83 62 99 45 131 76M41 76H121M50 81H112" fill="none" />
        <path d="M51 45 59 52 67 45M92 53 99 59 105 54" fill="none" />
        <circle cx={111} cy={31} r={7} />
      </Example>
      <Example label="Halftone" color="#624b75">
        <g stroke="none">
          {HALFTONE_DOTS.map(({ x, y, radius }) => (
            <circle key={`${x} ${y}`} cx={x} cy={y} r={radius} />
          ))}
        </g>
      </Example>
    </div>
  </div>
)

/** A board in its colour, with an inner outline and four mounting holes, under its artwork. */
const Example = ({ label, color, children }: { label: string; color: string; children: ReactNode }) => (
  <figure className="grid gap-1 text-center text-xs text-muted">
    <svg viewBox="0 0 160 108" role="img" aria-label={`${label} artwork illustration`} className="w-full">
      <rect x={3} y={3} width={154} height={102} rx={13} fill={color} />
      <rect x={8} y={8} width={144} height={92} rx={9} fill="none" stroke="#e4cf92" strokeOpacity={0.5} />
      {HOLES.map(([x, y]) => (
        <g key={`${x} ${y}`}>
          <circle cx={x} cy={y} r={4} fill="#d6bc78" />
          <circle cx={x} cy={y} r={2} fill={color} />
        </g>
      ))}
      <g fill="#f6eace" stroke="#f6eace" strokeWidth={2} strokeLinecap="round" strokeLinejoin="round">
        {children}
      </g>
    </svg>
    <figcaption>{label}</figcaption>
  </figure>
)
