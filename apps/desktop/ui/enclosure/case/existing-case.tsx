/*
 * Lets the user pick the file of an existing case and set its scale and position. The select
 * offers files the designer already knows, while the button leaves importing another to the
 * caller. Picking, scaling and moving go through the designer, and the result comes back as the
 * design's source. Units and position appear only once that source has a path.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import { isStepPath } from '../../kit/file-kinds.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { chooseCase, moveCase, scaleCase } from '../design/existing-case.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { BackendCard } from '../ports/backend-card.tsx'

/**
 * Matches the ending in either case, so "Box.STL" is offered and "box.stl.bak" is not.
 */
const CASE_FILE = /\.(stl|step|stp)$/i

interface Props {
  designer: EnclosureDesigner
  design: EnclosureDesign
  /**
   * Called by the import button alone; picking a listed file does not go through it.
   */
  onChooseCase: () => void
}

/** The file of a case that is there already, and how it is to be read. */
export function ExistingCase({ designer, design, onChooseCase }: Props) {
  // The selector keeps this to the file list, while the design arrives as a prop.
  const files = useStore(designer.view, (state) => state.files)
  // Without a source the select falls back to the empty value and shows its prompt. Choosing that
  // prompt again hands an empty path to chooseCase.
  const { source } = design
  return (
    <>
      <div className="grid gap-2">
        <Field label="Enclosure file">
          <Select
            size="sm"
            className="w-full"
            value={source?.path ?? ''}
            onChange={({ currentTarget }) => chooseCase(designer, currentTarget.value)}
          >
            <option value="">Choose STL or STEP…</option>
            {files
              .filter((path) => CASE_FILE.test(path))
              .map((path) => (
                <option key={path} value={path} title={path}>
                  {enclosureFileLabel(path)}
                </option>
              ))}
          </Select>
        </Field>
        <Button size="sm" className="justify-self-start" onClick={onChooseCase}>
          Import enclosure file
        </Button>
        <p className="zq-hint">STL must be closed. Your original file stays intact.</p>
        <p className="zq-hint">
          A copy of it gets the openings and screw posts. Its lid stays as it is, without holes for screws, buttons or
          lights.
        </p>
      </div>
      <BackendCard designer={designer} kind="cad" />
      {source && isStepPath(source.path) && (
        <p role="status" className="zq-hint">
          STEP files appear after generating a preview with the CAD backend. Import an STL copy for immediate visual
          positioning.
        </p>
      )}
      {source?.path && <UnitsAndPosition designer={designer} source={source} />}
    </>
  )
}

interface UnitsProps {
  designer: EnclosureDesigner
  /**
   * The caller renders this only when a source exists, so the fields need no fallback for a
   * missing one.
   */
  source: NonNullable<EnclosureDesign['source']>
}

function UnitsAndPosition({ designer, source }: UnitsProps) {
  // A move always passes all three coordinates, so each field replaces its own and repeats the
  // other two. With a position of 1, 2, 3, entering 5 for Y passes 1, 5, 3.
  const [x, y, z] = source.position
  return (
    <Disclosure label="Import units and position">
      <NumberField
        label="Unit scale (1 = mm)"
        size="sm"
        unit="×"
        min={0.001}
        max={10_000}
        value={source.scale}
        onChange={(scale) => scaleCase(designer, scale)}
      />
      <div className="grid grid-cols-3 gap-2">
        <NumberField label="Import X" size="sm" value={x} onChange={(value) => moveCase(designer, [value, y, z])} />
        <NumberField label="Import Y" size="sm" value={y} onChange={(value) => moveCase(designer, [x, value, z])} />
        <NumberField label="Import Z" size="sm" value={z} onChange={(value) => moveCase(designer, [x, y, value])} />
      </div>
    </Disclosure>
  )
}
