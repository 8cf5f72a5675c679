import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { BoardFeatures } from '@orvenix/model/enclosure-fit'
import { PCB_PATH } from '@orvenix/model/project-files'
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import type { DesignerState, PcbEditKind } from '../design/designer-state.ts'
import { applyEdit } from '../design/pcb-edit.ts'
import { WayBack } from '../../review/embed/way-back.tsx'
import { OpenInKicad } from '../../widgets/open-in-kicad.tsx'
import { BackendCard } from '../ports/backend-card.tsx'

interface Props {
  designer: EnclosureDesigner
  design: EnclosureDesign
  /** The project's own. */
  board: BoardFeatures
}

const KINDS: { id: PcbEditKind; label: string }[] = [
  { id: 'outline', label: 'Outline' },
  { id: 'move', label: 'Component' },
  { id: 'hole', label: 'Hole' },
]

const FORMS = { outline: OutlineForm, move: ComponentForm, hole: HoleForm }

/** Changes the project's board file as the case needs it, after a second look. */
export function PcbEditing(props: Props) {
  const { designer, design } = props
  const { boardBefore, editReview, pcbEditMode } = useStore(designer.view)
  const Form = FORMS[pcbEditMode]
  return (
    <Disclosure variant="compact" label="Edit actual project PCB">
      <p className="zq-hint">
        Changes board.kicad_pcb. Existing tracks are preserved; rerouting and electrical DRC may be needed.
      </p>
      <BackendCard designer={designer} kind="pcb" />
      {!design.confirmed && <p className="zq-hint">Check the inside size under Case before applying PCB edits.</p>}
      <div>
        <Segment
          label="PCB change"
          options={KINDS}
          value={pcbEditMode}
          onChange={(mode) => designer.set({ pcbEditMode: mode, editReview: null })}
        />
      </div>
      <Form {...props} />
      {editReview && <Confirmation designer={designer} kind={editReview} />}
      {boardBefore && <WayBack projectId={designer.projectId} path={boardBefore} />}
    </Disclosure>
  )
}

interface ReviewButtonProps {
  designer: EnclosureDesigner
  kind: PcbEditKind
  disabled: boolean
  children: string
}

const ReviewButton = ({ designer, kind, ...rest }: ReviewButtonProps) => (
  <Button {...rest} size="sm" className="justify-self-start" onClick={() => designer.set({ editReview: kind })} />
)

function OutlineForm({ designer, design }: Props) {
  const isTurned = design.boards.find(({ path }) => path === PCB_PATH)?.rotation !== 0
  return (
    <>
      <p className="zq-hint">Use the confirmed interior, minus clearance, as the new rectangular PCB boundary.</p>
      <ReviewButton designer={designer} kind="outline" disabled={isTurned}>
        Review outline change
      </ReviewButton>
      {isTurned && <p className="zq-hint">Set the project PCB placement rotation to 0° before sizing its outline.</p>}
    </>
  )
}

function ComponentForm({ designer, board: { components = [] } }: Props) {
  const { component, move } = useStore(designer.view)
  const parts = components.filter(({ ref }) => ref !== '')
  const choose = (ref: string) => {
    const { x, y } = parts.find((part) => part.ref === ref) ?? move
    designer.set({ component: ref, editReview: null, move: { ...move, x, y } })
  }
  return (
    <>
      <p className="zq-hint">Move a component using its original PCB coordinates, in millimetres.</p>
      <Field label="Component">
        <Select
          size="sm"
          className="w-full"
          value={component}
          onChange={({ currentTarget }) => choose(currentTarget.value)}
        >
          <option value="">Choose a component…</option>
          {[...new Set(parts.map(({ ref }) => ref))].map((ref) => (
            <option key={ref}>{ref}</option>
          ))}
        </Select>
      </Field>
      <div className="grid grid-cols-2 gap-2">
        {(['x', 'y'] as const).map((axis) => (
          <NumberField
            key={axis}
            label={`Component ${axis.toUpperCase()}`}
            size="sm"
            value={move[axis]}
            onChange={(value) => designer.set({ move: { ...move, [axis]: value }, editReview: null })}
          />
        ))}
      </div>
      <ReviewButton designer={designer} kind="move" disabled={component === ''}>
        Review component move
      </ReviewButton>
    </>
  )
}

const HOLE_LIMITS = { x: {}, y: {}, diameter: { min: 0.5, max: 20 } }

function HoleForm({ designer, board: { outline, warnings = [] } }: Props) {
  const { hole } = useStore(designer.view)
  const isProvable = outline.closed === true && !warnings.some((text) => text.startsWith('Non-rectangular Edge.Cuts'))
  return (
    <>
      <p className="zq-hint">Add a round board cutout using original PCB coordinates. Diameter: 0.5–20 mm.</p>
      <div className="grid grid-cols-2 gap-2">
        {(['x', 'y', 'diameter'] as const).map((key) => (
          <NumberField
            {...HOLE_LIMITS[key]}
            key={key}
            label={`PCB hole ${key}`}
            size="sm"
            value={hole[key]}
            onChange={(value) => designer.set({ hole: { ...hole, [key]: value }, editReview: null })}
          />
        ))}
      </div>
      <ReviewButton designer={designer} kind="hole" disabled={!isProvable}>
        Review mounting hole
      </ReviewButton>
      {!isProvable && (
        <p className="zq-hint">
          This outline needs the PCB editor for hole placement. The rectangular preview cannot prove a hole is inside
          the board.
        </p>
      )}
    </>
  )
}

const QUESTIONS: Record<PcbEditKind, (state: DesignerState) => string> = {
  outline: () => 'Replace the PCB outline with the interior rectangle minus clearance?',
  move: ({ component, move }) => `Move ${component} to ${move.x}, ${move.y} mm?`,
  hole: ({ hole }) => `Add a ${hole.diameter} mm board cutout at ${hole.x}, ${hole.y}?`,
}

/** Nothing is written before this. */
function Confirmation({ designer, kind }: { designer: EnclosureDesigner; kind: PcbEditKind }) {
  const state = useStore(designer.view)
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    ref.current?.scrollIntoView({ block: 'nearest' }) // its buttons lie below the form
  }, [kind])
  return (
    <div ref={ref} role="group" aria-label="Confirm PCB edit" className="grid gap-2 border-t border-line pt-3">
      <p className="font-medium wrap-anywhere">{QUESTIONS[kind](state)}</p>
      <p className="zq-hint">A recoverable native edit is saved. This does not check electrical design rules.</p>
      <OpenInKicad projectId={designer.projectId} board={undefined} />
      <div className="flex gap-2">
        <Button
          variant="primary"
          size="sm"
          disabled={!state.capabilities.pcb || !state.design?.confirmed}
          onClick={() => void designer.run('Saving PCB edit…', () => applyEdit(designer))}
        >
          Apply PCB edit
        </Button>
        <Button variant="ghost" size="sm" onClick={() => designer.set({ editReview: null })}>
          Cancel
        </Button>
      </div>
    </div>
  )
}
