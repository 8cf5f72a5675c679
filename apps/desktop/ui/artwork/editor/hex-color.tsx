/*
 * Lets the user pick one colour, typed into a custom field or taken from preset swatches, and
 * reports both through the same onChange. The chosen value stays with the caller; the only state
 * here is a counter that resets the custom field. Passing onClear turns the control into one for
 * an optional background, with a button to clear the colour and other texts.
 */
import { useId, useState } from 'react'
import { ColorField } from '../../kit/fields/color-field.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { BOARD_FINISH } from '@orvenix/model/artwork/options'
import { Swatches } from './swatches.tsx'

/**
 * The name also tells the swatches which one is chosen, so names have to stay distinct.
 */
const PRESETS = [
  { name: 'White', color: '#ffffff' },
  { name: 'Board green', color: BOARD_FINISH.green.mask },
  { name: 'Blue', color: '#1d3f7a' },
  { name: 'Black', color: '#171717' },
  { name: 'Cream', color: '#f4efd8' },
  { name: 'Coral', color: '#e76f51' },
  { name: 'Purple', color: '#6c43a6' },
]

interface Props {
  label: string
  /** Null while none is chosen. */
  value: string | null
  onChange: (color: string) => void
  /** For a colour that may stay unset. */
  onClear?: () => void
}

/** A colour of the artwork, with a few that often suit boards. */
export function HexColor({ label, value, onChange, onClear }: Props) {
  // Links the group to its visible label. useId keeps the id unique when several of these controls
  // are on one page.
  const titleId = useId()
  const [clearings, setClearings] = useState(0)
  // Compares the strings as they are written, so '#FFFFFF' would not mark the White swatch, whose
  // colour is '#ffffff'. A colour that is no preset gives undefined, and no name is passed on as
  // chosen.
  const preset = PRESETS.find(({ color }) => color === value)
  return (
    <div role="group" aria-labelledby={titleId} className="grid gap-2">
      <div className="flex items-center gap-2">
        <span id={titleId} className="zq-label">
          {label}
        </span>
        {onClear && <Badge>Optional</Badge>}
      </div>
      {onClear && (
        <>
          <p className="zq-hint">A solid base behind your artwork, independent of the source image.</p>
          <Tooltip text="Not set — use board color" className="flex">
            <button
              type="button"
              aria-label="Use board color (no printed background)"
              aria-pressed={value === null}
              className="zq-row border border-line"
              onClick={() => {
                // The counter is the key of the ColorField, so raising it makes React build the
                // field afresh and drop what was typed. The value alone could not do this:
                // clearing while it is already null changes no prop.
                setClearings(clearings + 1)
                onClear()
              }}
            >
              <NoColorIcon />
              Use board color
              <small>White{value === null && ' ✓'}</small>
            </button>
          </Tooltip>
        </>
      )}
      <ColorField
        key={clearings} // text that is no colour yet goes as well
        label={label}
        caption="Custom color"
        size="sm"
        value={value}
        onChange={onChange}
        className="zq-artwork-color"
      />
      <div className="grid gap-1">
        <span className="text-xs text-muted">{onClear ? 'Suggested backgrounds' : 'Suggested ink colors'}</span>
        <Swatches
          label={`${label} presets`}
          swatches={PRESETS.map((choice) => ({ ...choice, label: `${label}: ${choice.name}` }))}
          value={preset?.name}
          onChoose={({ color }) => onChange(color)}
        />
      </div>
    </div>
  )
}

const NoColorIcon = () => (
  <svg viewBox="0 0 24 24" width={18} height={18} fill="none" stroke="currentColor" strokeWidth={1.5} aria-hidden>
    <circle cx={12} cy={12} r={9} />
    <path d="M5.5 18.5 18.5 5.5" />
  </svg>
)
