/*
 * Edits the measures of the room inside a case and of its walls, floor and lid. The fields are
 * shared: a new case and an existing one arrange the same groups under their own headings. A field
 * reads its value straight from the designer's store and writes it back under the same key, so the
 * groups need only the designer and no design. The section for an existing case adds the owner's
 * confirmation.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'

/**
 * The names of the measures, used both to read a value and to write it back.
 */
type SpaceKey = keyof EnclosureDesign['space']

const FURTHEST = 10_000
/**
 * Measures not listed here, such as wall, floor and lid, are limited to 20.
 */
const LARGEST: Partial<Record<SpaceKey, number>> = { x: FURTHEST, y: FURTHEST, width: 2000, depth: 2000, height: 2000 }

interface SizeFieldProps {
  designer: EnclosureDesigner
  label: string
  of: SpaceKey
  /**
   * Defaults to 0.1, so a measure that may be zero or negative has to pass its own.
   */
  min?: number
}

/** One measure of the room in the case and of the shell around it. */
export function SizeField({ designer, label, of, min = 0.1 }: SizeFieldProps) {
  // Selects a single number, so a field renders again only when its own measure changes or its
  // props do. Without a design it shows 0.
  const value = useStore(designer.view, ({ design }) => design?.space[of] ?? 0)
  return (
    <NumberField
      label={label}
      size="sm"
      min={min}
      max={LARGEST[of] ?? 20}
      value={value}
      onChange={(size) => designer.space(of, size)}
    />
  )
}

export const InsideSize = ({ designer }: { designer: EnclosureDesigner }) => (
  <div className="grid grid-cols-3 items-end gap-2">
    <SizeField designer={designer} label="Inside width" of="width" />
    <SizeField designer={designer} label="Inside depth" of="depth" />
    <SizeField designer={designer} label="Inside height" of="height" />
  </div>
)

/**
 * Interior X and Y are positions and not sizes, so they may run from -10000 to 10000. Thicknesses
 * stay between 0.5 and 20.
 */
export const ThicknessAndOrigin = ({ designer, label }: { designer: EnclosureDesigner; label: string }) => (
  <Disclosure variant="compact" label={label} className="gap-2">
    <div className="grid grid-cols-3 items-end gap-2">
      <SizeField designer={designer} label="Wall thickness" of="wall" min={0.5} />
      <SizeField designer={designer} label="Floor thickness" of="floor" min={0.5} />
      <SizeField designer={designer} label="Lid thickness" of="lid" min={0.5} />
      <SizeField designer={designer} label="Interior X" of="x" min={-FURTHEST} />
      <SizeField designer={designer} label="Interior Y" of="y" min={-FURTHEST} />
    </div>
    <p className="zq-hint">XY uses the PCB coordinate system. The floor starts at Z = 0.</p>
  </Disclosure>
)

/** Nobody but its owner knows how much room there is in a case. */
export function InsideOfExistingCase({ designer, design }: { designer: EnclosureDesigner; design: EnclosureDesign }) {
  // The confirmation comes after all the measurements because changing one of them withdraws it.
  return (
    <section aria-label="Inside size" className="grid gap-2 py-2">
      <div>
        <h3 className="text-sm">Inside size</h3>
        <p className="zq-hint">For an existing case, measure the empty space inside. Sizes are in millimetres.</p>
      </div>
      <div data-enclosure-control="dimensions">
        <InsideSize designer={designer} />
      </div>
      <ThicknessAndOrigin designer={designer} label="Wall thickness and origin" />
      <CheckLine
        label="I checked these measurements against my case"
        checked={design.confirmed}
        onChange={(confirmed) => designer.edit({ ...design, confirmed })}
      />
    </section>
  )
}
