/*
 * Draws the settings of a laser-cut stencil as a controlled form: it keeps no state, and an edit
 * goes out through `onChange` as a whole new form. Number fields are described as rows of data and
 * drawn by one helper, so the `name` of a row is both the key it reads and the key it writes.
 * Values stay text on the way, and only the combined offset is worked out from them here.
 */
import { LASER_STENCIL_PRESET_IDS, LASER_STENCIL_PRESETS } from '@orvenix/model/laser-stencils'
import { Field, FieldGroup, Input, Select } from '../../kit/fields/field.tsx'
import {
  combinedOffset,
  type LaserNumber,
  type LaserStencilForm,
  laserStencilFormDefaults,
  laserStencilFormFromPreset,
} from './laser-stencil.ts'

interface NumberRow {
  label: string
  name: LaserNumber
  step: number
  /**
   * Handed on to the number input as they are. Nothing here clamps, so a typed value beyond the
   * bounds still reaches the form.
   */
  min?: number
  max?: number
  unit: string
}

/**
 * The two values that `combinedOffset` adds up. The shrink may be negative and then takes away
 * from the kerf: -0.01 and 0.015 give 0.005 mm/side.
 */
const OFFSETS: NumberRow[] = [
  { label: 'Paste-release shrink', name: 'apertureOffsetMm', step: 0.005, min: -1, max: 2, unit: 'mm/side' },
  { label: 'Kerf compensation', name: 'kerfMm', step: 0.005, min: 0, max: 1, unit: 'mm/side' },
]
/**
 * `pulseNs` has no row: it is shown as plain text below, yet stays in the form and goes to the
 * tool.
 */
const LASER: NumberRow[] = [
  { label: 'Power', name: 'powerPct', step: 1, min: 0, max: 100, unit: '%' },
  { label: 'Speed', name: 'speedMmPerS', step: 10, min: 1, unit: 'mm/s' },
  { label: 'Frequency', name: 'frequencyKhz', step: 1, min: 1, unit: 'kHz' },
  { label: 'Passes', name: 'passes', step: 1, min: 1, unit: 'passes' },
]
const HOLE: NumberRow = { label: 'Hole diameter', name: 'alignmentHoleMm', step: 0.1, min: 0.5, unit: 'mm' }

interface Props {
  form: LaserStencilForm
  onChange: (form: LaserStencilForm) => void
}

/** The settings of a stencil that a laser cuts. */
export function LaserStencilPresetPanel({ form, onChange }: Props) {
  // Thickness and material are not part of the form, so the hint reads them from the preset; edits
  // to the numbers do not change it.
  const preset = laserStencilFormDefaults(form.preset)
  const offset = combinedOffset(form)
  const number = (row: NumberRow) => (
    <LaserField
      key={row.name}
      {...row}
      value={form[row.name]}
      onChange={(text) => onChange({ ...form, [row.name]: text })}
    />
  )
  return (
    <div className="flex flex-col gap-4">
      <Field label="Material preset" hint={`${preset.thicknessMm.toFixed(3)} mm · ${preset.material}`}>
        <Select
          aria-label="Laser stencil material preset"
          aria-labelledby={undefined}
          value={form.preset}
          onChange={({ target }) => {
            // The DOM gives a plain string. Looking it up narrows it to a preset id, and an
            // unknown value changes nothing.
            const chosen = LASER_STENCIL_PRESET_IDS.find((id) => id === target.value)
            // Replaces the whole form, so numbers edited by hand and the fiducials choice go back
            // to those of the chosen preset.
            if (chosen) onChange(laserStencilFormFromPreset(chosen))
          }}
        >
          {LASER_STENCIL_PRESET_IDS.map((id) => (
            <option key={id} value={id}>
              {LASER_STENCIL_PRESETS[id].label}
            </option>
          ))}
        </Select>
      </Field>
      <FieldGroup label="Kerf / aperture shrink">
        <div className="grid grid-cols-2 gap-3">{OFFSETS.map(number)}</div>
        <p className="zq-hint">
          Combined inward offset{offset === undefined ? '' : `: ${offset} mm/side`}. Both values are starting points —
          measure a coupon and edit.
        </p>
      </FieldGroup>
      <FieldGroup label="Starting-point laser settings">
        <p className="zq-hint">
          Editable starting points for a ComMarker Omni X 355 nm UV, not certified recipes. Written into the LightBurn
          .lbrn2 job.
        </p>
        <div className="grid grid-cols-2 gap-3 @min-[640px]:grid-cols-4">{LASER.map(number)}</div>
        <p className="zq-hint">
          Pulse {form.pulseNs} ns · 150 mm lens table. Confirm pulse width in LightBurn device settings after a coupon.
        </p>
      </FieldGroup>
      <FieldGroup label="Fiducials / registration">
        <label className="flex items-center gap-2">
          <input
            type="checkbox"
            checked={form.includeFiducials}
            onChange={({ target }) => onChange({ ...form, includeFiducials: target.checked })}
          />
          Frame-corner holes plus board NPTH
        </label>
        <div className="grid grid-cols-2 gap-3">{number(HOLE)}</div>
      </FieldGroup>
      <p className="zq-hint">
        Export writes a LightBurn .lbrn2 job (layers + starting-point cut settings) and layered SVG/DXF for EZCAD /
        ComMarker Studio.
      </p>
    </div>
  )
}

interface LaserFieldProps extends NumberRow {
  value: string
  onChange: (text: string) => void
}

/** Hands on what is typed as it is: the tool judges it. */
const LaserField = ({ label, unit, onChange, ...input }: LaserFieldProps) => (
  <Field label={label}>
    <Input {...input} type="number" after={<small>{unit}</small>} onChange={({ target }) => onChange(target.value)} />
  </Field>
)
