/*
 * Draws one toggle button for each swatch inside a labelled group. It keeps no choice of its own:
 * the caller passes `value`, hears of a click through `onChoose` and passes the new value back.
 */
import { type CSSProperties, useRef } from 'react'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

/**
 * `name` is the key, the tooltip and what `value` is compared with, so it must be unique within a
 * row. `label` is what screen readers say.
 */
interface Swatch {
  name: string
  label: string
  color: string
}

interface Props {
  label: string
  swatches: readonly Swatch[]
  /** The name of the one that is on. */
  value: string | undefined
  onChoose: (swatch: Swatch) => void
}

/** A row of colours to choose from. */
export function Swatches({ label, swatches, value, onChoose }: Props) {
  const boxRef = useRef<HTMLDivElement>(null)
  // The handler sits on the box, where key presses from the buttons bubble up to it.
  const onKeyDown = useRovingFocus(boxRef)
  return (
    <div ref={boxRef} role="group" aria-label={label} className="-mx-1 flex flex-wrap" onKeyDown={onKeyDown}>
      {swatches.map((swatch) => (
        <Tooltip key={swatch.name} text={swatch.name}>
          <button
            type="button"
            aria-label={swatch.label}
            aria-pressed={swatch.name === value}
            className="zq-artwork-swatch"
            onClick={() => onChoose(swatch)}
          >
            <i className="zq-swatch" style={{ '--swatch': swatch.color } as CSSProperties} />
          </button>
        </Tooltip>
      ))}
    </div>
  )
}
