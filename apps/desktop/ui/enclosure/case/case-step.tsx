/*
 * Puts together the settings of the case step and picks the parts that suit the design's mode. A
 * generated case gets a board layout and a size section, an imported one a file picker and
 * measured inside dimensions; hardware, supports, openings and ports are there for both. The parts
 * receive the current design and send changes back through the designer, whose store then renders
 * this step again.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { withItsOwnLid } from '../design/existing-case.ts'
import { PlanningPanel } from '../ports/planning-panel.tsx'
import { ExistingCase } from './existing-case.tsx'
import { EnclosureHardwarePanel } from './hardware-panel.tsx'
import { InsideOfExistingCase } from './inside-size.tsx'
import { BoardLayout, SizeAndThickness } from './new-case.tsx'
import { SupportsAndOpenings } from './supports-and-openings.tsx'

interface Props {
  designer: EnclosureDesigner
  /** Asks for a case file. */
  onChooseCase: () => void
}

/** What the case is like: new or existing, how large, how it closes, what holds the boards and where plugs go in. */
export function CaseStep({ designer, onChooseCase }: Props) {
  // Without a selector this follows the whole store, so each change of state renders the step
  // anew. The parts below can therefore rely on a current design.
  const { design, layoutDetails } = useStore(designer.view)
  if (!design) return null
  const isNew = design.mode === 'generated'
  const props = { designer, design }
  return (
    <>
      <CaseType {...props} />
      {isNew ? <BoardLayout {...props} /> : <ExistingCase {...props} onChooseCase={onChooseCase} />}
      <div className="grid gap-2">
        {isNew && <SizeAndThickness {...props} />}
        <EnclosureHardwarePanel design={design} onChange={designer.edit} />
        {!isNew && <InsideOfExistingCase {...props} />}
        <SupportsAndOpenings {...props} />
        <Disclosure
          label="Ports & cables"
          open={layoutDetails}
          onToggle={(isOpen) => designer.set({ layoutDetails: isOpen })}
        >
          <PlanningPanel designer={designer} />
        </Disclosure>
      </div>
    </>
  )
}

function CaseType({ designer, design }: { designer: EnclosureDesigner; design: EnclosureDesign }) {
  const change = (mode: string) => {
    // The comparison also narrows the plain string from the select to the literal that the
    // design's mode accepts.
    if (mode === 'generated') {
      // A new case starts from the compact layout whatever was chosen before, and a confirmation
      // given for an existing case's measurements does not carry over.
      designer.set({ layoutChoice: 'compact' })
      return designer.edit({ ...design, mode, confirmed: false })
    }
    // The select has just two options, so this is the way to an existing case.
    designer.edit(withItsOwnLid(design))
  }
  return (
    <Field label="Case type">
      <Select
        size="sm"
        className="w-full"
        value={design.mode}
        onChange={({ currentTarget }) => change(currentTarget.value)}
      >
        <option value="generated">New case</option>
        <option value="imported">Existing case</option>
      </Select>
    </Field>
  )
}
