/*
 * Gathers what a layout has to respect, starts the comparison and shows its results. The sections
 * share the `plan` props and pass a whole new design, with a label for Undo, to `designer.edit`.
 * Comparing leaves the design alone: its results arrive as `layoutProposals` in the designer's
 * state, and boards move only when `applyLayout` is called with one of them.
 */
import { useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Numbers } from '../case/numbers.tsx'
import { applyLayout, compareLayouts } from '../design/compare-layouts.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { mountingBoards } from '../design/designer-state.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { CableSection } from './cable-section.tsx'
import { LayoutCards } from './layout-cards.tsx'
import type { PlanProps } from './planning.ts'
import { PortAccessSection } from './port-access.tsx'
import { takeFocusBack } from './take-focus-back.ts'

/** What layouts have to respect, and the layouts that are found: nothing moves until one of them is used. */
export function PlanningPanel({ designer }: { designer: EnclosureDesigner }) {
  const compareRef = useRef<HTMLButtonElement>(null)
  const state = useStore(designer.view)
  const { design, layoutProposals, showPlugs } = state
  // Has to stay below the hooks, which React needs in the same order on every render.
  if (!design) return null
  // Models that are still loading count as busy too. This one flag locks both the requirements and
  // the buttons of the cards, so the design isn't edited from here during a run.
  const busy = state.busy !== '' || state.models.loading
  // `edit` is passed on without its object, so it must not depend on `this`.
  const plan: PlanProps = { design, boards: mountingBoards(state), onChange: designer.edit }
  const compare = async () => {
    await designer.run('Comparing enclosure layouts…', () => compareLayouts(designer))
    // The button sits in a `fieldset` that is disabled while `busy`, and a disabled button can't
    // take the focus. Waiting for a frame gives React time to enable it again.
    requestAnimationFrame(() => takeFocusBack(compareRef.current))
  }
  // Whether guides are shown is a matter of the view, so it goes through `set` and not, as a
  // change to the design would, through `edit`.
  const guides = { showPlugs, onShowPlugs: (isOn: boolean) => designer.set({ showPlugs: isOn }) }
  return (
    <section aria-label="Automatic enclosure layout" className="grid gap-3">
      <div>
        <h3 className="flex items-baseline gap-2 text-base">
          Plan your assembly
          <small className="text-sm font-normal text-muted">{design.boards.length} boards</small>
        </h3>
        <p className="zq-hint">Set the requirements that matter, then compare layouts before moving anything.</p>
      </div>
      <fieldset disabled={busy} className="grid min-w-0 gap-3">
        <div>
          <KeepInPlace {...plan} />
          <PortAccessSection {...plan} {...guides} />
          <CableSection {...plan} {...guides} />
        </div>
        <PrintArea {...plan} />
        <Button
          variant="primary"
          size="sm"
          disabled={design.boards.length === 0}
          ref={compareRef}
          onClick={() => void compare()}
        >
          Compare layouts
        </Button>
      </fieldset>
      {layoutProposals && (
        <LayoutCards
          choices={layoutProposals}
          busy={busy}
          onUse={(proposal) => applyLayout(designer, proposal)}
          onCancel={() => designer.update({ layoutProposals: null })}
        />
      )}
    </section>
  )
}

function KeepInPlace({ design, onChange }: PlanProps) {
  const { boards } = design
  // The ticked board is found by identity and replaced by a copy; the others stay the same
  // objects. Unticking stores `false`, while a board that was never ticked may have no `locked` at
  // all, and `=== true` shows both as unticked.
  return (
    <Disclosure
      variant="compact"
      label="Keep boards in place"
      badge={`${boards.filter(({ locked }) => locked).length} locked`}
    >
      <p className="zq-hint">
        Locked boards keep their position, height and rotation. The current case size stays fixed while any board is
        locked.
      </p>
      {boards.map((board) => (
        <CheckLine
          key={board.path}
          label={enclosureFileLabel(board.path)}
          checked={board.locked === true}
          onChange={(locked) =>
            onChange(
              { ...design, boards: boards.map((one) => (one === board ? { ...board, locked } : one)) },
              'Board position lock',
            )
          }
        />
      ))}
    </Disclosure>
  )
}

/** In millimetres, each way: what most printers hold. */
const USUAL_PRINT_AREA = { width: 250, depth: 250 }

function PrintArea({ design, onChange }: PlanProps) {
  // `rest` is the design without the `layoutLimit` key. It is what gets stored when the limit is
  // turned off, so no key with an undefined value is left behind.
  const { layoutLimit: limit, ...rest } = design
  // Turning the limit off forgets its numbers, and turning it on again starts from 250 × 250.
  // Editing one number keeps the other: a width of 300 then gives 300 × 250.
  const change = (layoutLimit: typeof limit) =>
    onChange(layoutLimit ? { ...design, layoutLimit } : rest, 'Print area limit')
  return (
    <div data-enclosure-control="print-area" className="grid gap-3">
      <CheckLine
        label="Keep the case within my print area"
        checked={limit !== undefined}
        onChange={(isOn) => change(isOn ? USUAL_PRINT_AREA : undefined)}
      />
      {limit && (
        <>
          <p className="zq-hint">
            Usable print area after brim and edge margin. Includes case walls and lid-screw mounts. Print the base and
            lid separately; check their placement in your slicer.
          </p>
          <Numbers
            fields={{
              width: { label: 'Print width', min: 1, max: 2000 },
              depth: { label: 'Print depth', min: 1, max: 2000 },
            }}
            values={limit}
            onChange={(size) => change({ ...limit, ...size })}
          />
        </>
      )}
    </div>
  )
}
