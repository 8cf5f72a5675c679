import type { CSSProperties } from 'react'
import { Tooltip } from './popups/tooltip.tsx'

export interface LegendItem {
  label: string
  /** What the marks of this colour mean on the drawing: "linked", "removed". */
  tone?: string
  /** For what has a colour of its own, such as a layer. */
  color?: string
  line?: 'solid' | 'dashed'
  hint?: string
}

export function Legend({ items }: { items: readonly LegendItem[] }) {
  return (
    <ul className="zq-legend" aria-label="What the colours mean">
      {items.map(({ label, tone, color, line, hint }) => (
        <li key={label}>
          <i
            className="zq-swatch"
            data-tone={tone}
            data-line={line}
            style={color ? ({ '--swatch': color } as CSSProperties) : undefined}
          />
          <Tooltip text={hint}>
            <span>{label}</span>
          </Tooltip>
        </li>
      ))}
    </ul>
  )
}
