/*
 * Lets the user say whether sizes are assumed, taken from a drawing or measured, and note a
 * reference for the latter two. It keeps no state: a change goes up as a whole evidence record and
 * comes back as `value`.
 */
import type { DimensionEvidence } from '@orvenix/model/enclosure'
import { Field, Input, Select } from '../../kit/fields/field.tsx'

interface Props {
  /** What was measured: "J1 opening". */
  label: string
  value: DimensionEvidence | undefined
  onChange: (evidence: DimensionEvidence) => void
}

/** Where the dimensions above it come from. */
export function EnclosureDimensionEvidence({ label, value, onChange }: Props) {
  // Sizes without evidence count as assumed, so nothing looks confirmed until the user says so.
  const kind = value?.kind ?? 'estimate'
  // Changing the source keeps the reference, even for an estimate, where its field is hidden.
  // Going from measured to assumed and back therefore shows the old text again.
  return (
    <>
      <Field
        label="Where did these sizes come from?"
        hint="Changing a size marks it assumed again. A reference records your evidence; it does not certify fit."
      >
        <Select
          size="sm"
          aria-label={`${label} dimension source`}
          aria-labelledby={undefined}
          value={kind}
          onChange={({ currentTarget }) =>
            onChange({ ...value, kind: currentTarget.value as DimensionEvidence['kind'] })
          }
        >
          <option value="estimate">Assumed · needs review</option>
          <option value="datasheet">Manufacturer drawing</option>
          <option value="measured">Measured hardware</option>
        </Select>
      </Field>
      {kind !== 'estimate' && (
        <Field label="Drawing or measurement reference">
          <Input
            size="sm"
            aria-label={`${label} dimension reference`}
            aria-labelledby={undefined}
            maxLength={500}
            placeholder="Part number + drawing page, or measurement notes"
            value={value?.reference ?? ''}
            onChange={({ currentTarget }) => onChange({ kind, reference: currentTarget.value })}
          />
        </Field>
      )}
    </>
  )
}
