/*
 * Offers the board layout and the size of a case that is generated around its boards. Both parts
 * share the layout choice in the designer's store: "keep" stands for the user's own dimensions,
 * the others for an automatic size. Choosing a layout goes through update and not edit, leaves the
 * design alone and clears the preview and archive, which belong to the former layout. If the
 * design carries an outside size limit, a further button arranges the boards again without it.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { mm } from '../boards/lengths.ts'
import { autoArrange } from '../design/case-actions.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, type LayoutChoice } from '../design/designer-state.ts'
import { InsideSize, ThicknessAndOrigin } from './inside-size.tsx'

interface Props {
  designer: EnclosureDesigner
  design: EnclosureDesign
}

/**
 * The record type demands a label for each layout choice, so a new choice does not compile until
 * it has one. The order here is also the order in the menu.
 */
const LAYOUTS: Record<LayoutChoice, string> = {
  compact: 'Auto arrange · compact case',
  assembly: 'Auto arrange · more room',
  ports: 'Auto arrange · ports together',
  keep: 'Keep my board positions',
}

/**
 * Only "keep" shows the current measurements, since they are then what the case will have. The two
 * choices without a hint of their own, compact and assembly, share the last one.
 */
function layoutHint(choice: LayoutChoice, { width, depth, height }: EnclosureDesign['space']): string {
  if (choice === 'ports') return 'Group detected ports on fewer sides of the case.'
  if (choice === 'keep') return `Current inside size: ${mm(width)} × ${mm(depth)} × ${mm(height)} mm.`
  return 'No measurements needed to start. Locks, fixed parts and custom openings are respected.'
}

/** The design stays as it is; what was made of it has another layout. */
const chooseLayout = ({ update }: EnclosureDesigner, layoutChoice: LayoutChoice) =>
  update({ layoutChoice, preview: null, archive: null })

/** How the boards are laid out in a case that is made for them. */
export function BoardLayout({ designer, design }: Props) {
  // The choice lives in the designer's state and not in the design, so it is read from the store
  // while the size comes with the prop.
  const layoutChoice = useStore(designer.view, (state) => state.layoutChoice)
  return (
    <Field label="Board layout" hint={layoutHint(layoutChoice, design.space)}>
      <Select
        size="sm"
        className="w-full"
        value={layoutChoice}
        onChange={({ currentTarget }) => chooseLayout(designer, currentTarget.value as LayoutChoice)}
      >
        {Object.entries(LAYOUTS).map(([choice, label]) => (
          <option key={choice} value={choice}>
            {label}
          </option>
        ))}
      </Select>
    </Field>
  )
}

/** How large such a case gets. */
export function SizeAndThickness({ designer, design: { layoutLimit } }: Props) {
  const { customSize, layoutChoice } = useStore(designer.view)
  // Using own dimensions and keeping the board positions are the same choice. The button below
  // therefore sets "keep", is disabled once that applies, and the badge turns from Automatic to
  // Custom.
  const isCustom = layoutChoice === 'keep'
  return (
    <Disclosure
      label="Size & thickness"
      badge={isCustom ? 'Custom' : 'Automatic'}
      data-enclosure-control="dimensions"
      open={customSize}
      onToggle={(isOpen) => designer.set({ customSize: isOpen })}
    >
      <p className="zq-hint">Set an inside size, or let the case fit your boards.</p>
      <Button
        size="sm"
        className="justify-self-start"
        disabled={isCustom}
        onClick={() => chooseLayout(designer, 'keep')}
      >
        Use these dimensions
      </Button>
      {layoutLimit && <SizeLimit designer={designer} {...layoutLimit} />}
      <InsideSize designer={designer} />
      <ThicknessAndOrigin designer={designer} label="Thickness & origin" />
    </Disclosure>
  )
}

/**
 * Shown only while the design has a limit, whose width and depth are spread into the props.
 */
function SizeLimit({ designer, width, depth }: { designer: EnclosureDesigner; width: number; depth: number }) {
  // Needs the whole state, because actionsDisabled judges by more than one field.
  const state = useStore(designer.view)
  // Runs as a task of the designer with its own progress text. It asks for a preview afterwards,
  // so a single click leads from the limit to a case that can be looked at.
  const resize = () =>
    designer.run('Reading boards…', () => autoArrange(designer, { resize: true, previewAfter: true }))
  return (
    <div className="grid justify-items-start gap-1.5">
      <p className="text-sm">{`Outside size limit: ${mm(width)} × ${mm(depth)} mm.`}</p>
      <Button
        size="sm"
        disabled={actionsDisabled(state) || state.models.loading || state.design?.boards.length === 0}
        onClick={() => void resize()}
      >
        Resize case to fit
      </Button>
      <small className="text-muted">Removes this size limit. Fixed boards and obstacles stay protected.</small>
    </div>
  )
}
