/*
 * Provides the short route to a case: pick a board, set clearance and wall, and ask for a preview.
 * The card subscribes to the whole designer state and hands it with the design to its settings,
 * which write back through edit, set and the preview flow. Until a design is loaded it shows a
 * loading line, or the error if there is one. Choosing several boards and the further options
 * happen in other panels that it opens.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { Button, IconButton } from '../../kit/button.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, type DesignerState, workflowOf } from '../design/designer-state.ts'
import { enclosureFileLabel, enclosureSourceBoards } from '../geometry/board-files.ts'
import { chooseBoards, openOptions, preview } from './preview-flow.ts'
import { StopSearch } from './stop-search.tsx'

/** The shortest way to a case: for which board, with how much room, and a look at it. */
export function GeneratorCard({ designer }: { designer: EnclosureDesigner }) {
  const { set, view } = designer
  const state = useStore(view)
  // The collapsed flag lives in the shared store because the compact view's notice bar reads it
  // too, to show the error while the card's body is hidden.
  const { design, generatorCollapsed: collapsed, viewMenu, error, recoveryWarning } = state
  // The preview button needs more than this: the models must have loaded and the workflow must be
  // able to continue. Collapsing the card and the view menu don't depend on it.
  const isOff = actionsDisabled(state)
  const toggle = collapsed ? 'Expand enclosure controls' : 'Collapse enclosure controls'
  return (
    <aside aria-label="Generate enclosure" data-collapsed={collapsed} className="zq-enclosure-card zq-panel zq-float">
      <header className="zq-head">
        <h2>{design?.mode === 'imported' ? 'Fit existing case' : 'Generate enclosure'}</h2>
        <IconButton
          title={toggle}
          size="sm"
          aria-expanded={!collapsed}
          onClick={() => set({ generatorCollapsed: !collapsed })}
        >
          <Icon name={collapsed ? 'plus' : 'minus'} width={16} height={16} aria-hidden />
        </IconButton>
        <IconButton
          title="View options"
          size="sm"
          aria-expanded={viewMenu}
          onClick={() => set({ viewMenu: !viewMenu })}
        >
          <Icon name="more" width={16} height={16} aria-hidden />
        </IconButton>
      </header>
      {!collapsed && (
        <div className="zq-body grid gap-3">
          {design ? (
            <Settings designer={designer} state={state} design={design} />
          ) : (
            !error && (
              <p role="status" className="text-muted">
                Loading boards…
              </p>
            )
          )}
          {error && (
            <p role="alert" className="zq-hint wrap-anywhere whitespace-pre-line">
              {error}
            </p>
          )}
          {recoveryWarning && (
            <p role="status" className="zq-hint text-warning">
              {recoveryWarning}
            </p>
          )}
          <Button
            variant={state.preview ? 'secondary' : 'primary'} // then the main thing is what becomes of it
            size="sm"
            disabled={isOff || state.models.loading || !workflowOf(state).canContinue}
            onClick={() => preview(designer)}
          >
            {previewLabel(state)}
          </Button>
          {state.searching && <StopSearch designer={designer} />}
        </div>
      )}
    </aside>
  )
}

/**
 * Work in progress wins over loading, and loading over the two resting labels. The text of busy
 * itself isn't shown here: whatever it says, the button reads "Creating preview…".
 */
function previewLabel({ busy, models, preview: shown }: DesignerState): string {
  if (busy) return 'Creating preview…'
  if (models.loading) return 'Loading boards…'
  return shown ? 'Update preview' : 'Preview'
}

/**
 * The design is passed apart from the state so that its type leaves out null; the card renders
 * these settings once a design exists.
 */
interface SettingsProps {
  designer: EnclosureDesigner
  state: DesignerState
  design: EnclosureDesign
}

function Settings({ designer, state, design }: SettingsProps) {
  const { edit, set } = designer
  const isOff = actionsDisabled(state)
  const chosen = design.boards.map(({ path }) => path)
  const boards = enclosureSourceBoards(state.files, chosen)
  // Set just when exactly one board is chosen: ["a"] gives "a", while [] and ["a", "b"] give
  // undefined. The select then falls back to a disabled placeholder, which for two boards reads "2
  // selected boards".
  const [only] = chosen.length === 1 ? chosen : []
  // Writes one measurement into a copy of the design. With clearance 2 and wall 3, change("wall",
  // 4) gives clearance 2 and wall 4, and the rest of space is kept. The ranges, 0 to 20 and 0.5 to
  // 20, are left to the number fields; nothing is clamped here.
  const change = (key: 'clearance' | 'wall', value: number) => {
    // The confirmation is withdrawn in the same edit, so one given for the old measurements can't
    // stand for the new ones.
    edit({ ...design, confirmed: false, space: { ...design.space, [key]: value } }, 'Case clearance and wall')
    // A layout choice of "keep" doesn't outlast a new measurement of a generated case; for an
    // imported case the choice is left alone.
    if (design.mode === 'generated') set({ layoutChoice: 'compact' })
  }
  return (
    <>
      <Field label="Around">
        <Select
          size="sm"
          aria-label="Boards for enclosure"
          value={only ?? ''}
          disabled={isOff}
          onChange={({ currentTarget }) => {
            // Hands over a list of one, so the pick stands for the whole selection even when
            // several boards were chosen before. Choosing more goes through the board chooser.
            chooseBoards(designer, [currentTarget.value], 'Choose board')
            // Set whatever the mode of the design, unlike after a change of measurement.
            set({ layoutChoice: 'compact' })
          }}
        >
          {only === undefined && (
            <option value="" disabled>
              {chosen.length > 1 ? `${chosen.length} selected boards` : 'Choose boards…'}
            </option>
          )}
          {boards.map((path) => (
            <option key={path} value={path}>
              {enclosureFileLabel(path)}
            </option>
          ))}
        </Select>
      </Field>
      <div className="grid grid-cols-2 gap-2">
        <NumberField
          label="Clearance"
          size="sm"
          min={0}
          max={20}
          value={design.space.clearance}
          disabled={isOff}
          onChange={(value) => change('clearance', value)}
        />
        <NumberField
          label="Wall"
          size="sm"
          min={0.5}
          max={20}
          value={design.space.wall}
          disabled={isOff}
          onChange={(value) => change('wall', value)}
        />
      </div>
      <div className="-mx-2 grid justify-items-start">
        {boards.length > 1 && (
          <Button variant="ghost" size="sm" disabled={isOff} onClick={() => set({ choosingBoards: true })}>
            Choose multiple boards…
          </Button>
        )}
        <Button variant="ghost" size="sm" disabled={isOff} onClick={() => openOptions(designer)}>
          <Icon name="chevronRight" width={14} height={14} aria-hidden />
          More options
        </Button>
      </div>
    </>
  )
}
