/*
 * Lists the design's cables with a verdict on their length, and offers a form that adds another.
 * The ends and size being chosen in the form live in component state, so the design stays as it is
 * until Add connection is pressed. Edits travel up as whole new designs to `designer.edit`, and
 * the changed design comes back down through the designer's store. The list and the form's preview
 * both take their figures from `cableAssessments`, so a cable is judged by the same rule before
 * and after it is added.
 */
import type { Cable, EnclosureDesign } from '@orvenix/model/enclosure'
import { type CableAssessment, cableAssessments } from '@orvenix/model/enclosure-cables'
import type { CheckedBoard } from '@orvenix/model/enclosure-fit'
import { useId, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { Numbers } from '../case/numbers.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, mountingBoards } from '../design/designer-state.ts'
import { enclosureFileLabel, enclosureSourceBoards } from '../geometry/board-files.ts'
import { enclosureConnectionError } from './connection-error.ts'
import { LENGTH_LIMITS, type Port, SLACK_LIMITS, USUAL_CABLE, withCable, withCableChanged } from './planning.ts'

/** Joins connectors of the boards by cables, and tells at once whether these are long enough. */
export function ConnectionsPanel({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  // Without a design there is nothing to join. The form's state sits in the inner component, which
  // therefore gets a design that is never null and forgets a half-made cable when it unmounts.
  if (!state.design) return null
  // `hasOthers` goes by counts alone: three source boards in the files and two in the design make
  // it true. Closing also clears `showPlugs`, so the plug and cable guides are switched off along
  // with the panel.
  return (
    <EnclosureConnections
      design={state.design}
      boards={mountingBoards(state)}
      hasOthers={enclosureSourceBoards(state.files).length > state.design.boards.length}
      disabled={actionsDisabled(state)}
      onChange={(design) => designer.edit(design, 'Edit connections')}
      onClose={() => designer.set({ connectionsOpen: false, showPlugs: false })}
    />
  )
}

interface Props {
  design: EnclosureDesign
  boards: readonly CheckedBoard[]
  /** The project has boards that aren't in the case. */
  hasOthers: boolean
  /**
   * Takes a whole design, not a patch, so callers must build it from the `design` they were given.
   */
  onChange: (design: EnclosureDesign) => void
  onClose: () => void
  disabled: boolean
}

function EnclosureConnections({ design, boards, hasOthers, onChange, onClose, disabled }: Props) {
  // Narrows the choices of the form only; existing cables are assessed against the unfiltered
  // `boards`. A missing and an empty connector list both rule a board out, and so does a path that
  // the design doesn't hold.
  const withPorts = boards.filter(
    ({ placement, features }) =>
      features.connectors?.length && design.boards.some(({ path }) => path === placement.path),
  )
  // The `fieldset` disables the native controls inside it in one go. That covers the rows of the
  // list, which get no `disabled` of their own.
  return (
    <FloatingPanel
      title="Connections"
      label="Board connections"
      closeLabel="Close connections"
      className="zq-enclosure-connections"
      onClose={onClose}
    >
      <p className="zq-hint">Choose a board and connector at each end to add a cable guide.</p>
      {hasOthers && (
        <p className="zq-hint mt-2">
          Only boards in the case are listed. Add others with Generate enclosure › Choose multiple boards.
        </p>
      )}
      <fieldset disabled={disabled} className="mt-3 grid min-w-0 gap-3">
        {design.connections && design.connections.length > 0 && (
          <ul className="divide-y divide-line border-y border-line">
            {cableAssessments(design, boards).map((cable) => (
              <CableItem
                key={cable.id}
                cable={cable}
                onChange={(change) => {
                  // An assessed cable also carries results such as `distance` and `reachable`. The
                  // change is laid over the cable as the design holds it, which keeps those
                  // results out of what is stored.
                  const old = design.connections!.find(({ id }) => id === cable.id)!
                  // A null change passes through `&&` as null, which `withCableChanged` takes as
                  // removal. With `{ length: 200 }` the id, the ends and the slack stay and only
                  // the length is replaced.
                  onChange(withCableChanged(design, cable.id, change && { ...old, ...change }))
                }}
              />
            ))}
          </ul>
        )}
        {withPorts.length > 0 ? (
          <NewConnection design={design} boards={withPorts} disabled={disabled} onChange={onChange} />
        ) : (
          <p>Choose boards with readable connector references to add a cable.</p>
        )}
      </fieldset>
      <p className="zq-hint mt-3">
        Cable guides estimate port spacing. Check matching plugs, electrical compatibility and the actual cable path
        before making the case.
      </p>
    </FloatingPanel>
  )
}

/**
 * The extension goes whatever its case: the label "boards/sensor/board.kicad_pcb" is shown as
 * "boards/sensor/board".
 */
const boardName = (path: string) => enclosureFileLabel(path).replace(/\.kicad_pcb$/i, '')

/** To a tenth of a millimetre. */
const shownDistance = (distance: number) => `${Number(distance.toFixed(1))} mm between ports`

/** In whole millimetres; what a sum of fractions is off by doesn't make it another one. */
const shownNeed = (required: number) => `${Math.ceil(required - 1e-5)} mm`

function checkOf({ distance, required, reachable, length }: CableAssessment): { text: string; isWarning: boolean } {
  // Has to come first, as the formatters below need real numbers. Either figure missing is enough
  // to call the port unavailable.
  if (distance === null || required === null) {
    return { text: 'A port is unavailable. Remove this link or restore the board.', isWarning: true }
  }
  // The need is rounded up, since a length rounded down would still be too short: 112.3 is shown
  // as 113 mm. A sum that came out as 120.000001 stays at 120 mm, because 0.00001 is taken off
  // before rounding.
  return reachable
    ? { text: `${shownDistance(distance)} · ${length} mm cable`, isWarning: false }
    : { text: `Cable too short: at least ${shownNeed(required)} including extra room.`, isWarning: true }
}

interface CableItemProps {
  cable: CableAssessment
  /** Null removes it. */
  onChange: (change: Partial<Cable> | null) => void
}

/**
 * Keeps no state: edits and removal go up through `onChange`, and the row is drawn again from a
 * fresh assessment.
 */
function CableItem({ cable, onChange }: CableItemProps) {
  const { from, to } = cable
  const { text, isWarning } = checkOf(cable)
  // Used in accessible names, where several rows would otherwise have the same "Remove" button and
  // "Cable length" field.
  const ends = `${from.ref} to ${to.ref}`
  return (
    <li className="py-2">
      <div className="flex items-center gap-2">
        <b className="zq-ref min-w-0 flex-1 wrap-anywhere">{`${from.ref} → ${to.ref}`}</b>
        <Button
          variant="ghost"
          size="sm"
          aria-label={`Remove ${ends} connection`}
          className="-me-2"
          onClick={() => onChange(null)}
        >
          Remove
        </Button>
      </div>
      <Tooltip text={`${from.boardPath} → ${to.boardPath}`}>
        <p className="zq-hint truncate">{`${boardName(from.boardPath)} → ${boardName(to.boardPath)}`}</p>
      </Tooltip>
      <p className={isWarning ? 'text-sm text-warning' : 'text-sm'}>{text}</p>
      <CableOptions cable={cable} ends={ends} onChange={onChange} />
    </li>
  )
}

interface CableOptionsProps {
  /**
   * Just the two figures that can be edited, so the same fields serve a cable in the list and one
   * that isn't added yet.
   */
  cable: Pick<Cable, 'length' | 'slack'>
  /** What the cable joins, where there are several of them: "J1 to J2". */
  ends?: string
  /**
   * Gets only the figures that changed; the caller has to lay them over the others.
   */
  onChange: (change: Partial<Pick<Cable, 'length' | 'slack'>>) => void
  note?: string
}

/**
 * Without `ends` the spread adds no `inputLabel`, and the fields go by their plain labels. That is
 * how "Cable length" means the form's field while "Cable length for J2 to J1" means the one in the
 * list.
 */
const CableOptions = ({ cable, ends, onChange, note }: CableOptionsProps) => (
  <Disclosure variant="compact" label="Cable options">
    <Numbers
      fields={{
        length: { ...LENGTH_LIMITS, label: 'Cable length', ...(ends && { inputLabel: `Cable length for ${ends}` }) },
        slack: { ...SLACK_LIMITS, label: 'Extra room', ...(ends && { inputLabel: `Extra cable room for ${ends}` }) },
      }}
      values={cable}
      onChange={onChange}
    />
    {note && <p className="zq-hint">{note}</p>}
  </Disclosure>
)

/**
 * Stands for an end that isn't chosen yet and matches the placeholder option of both selects, so
 * setting it again brings the placeholders back.
 */
const UNSET: Port = { boardPath: '', ref: '' }

/**
 * Holds the draft of one cable. The problem, the preview and the state of the button are worked
 * out from it on every render, so they can't lag behind the fields.
 */
function NewConnection({ design, boards, disabled, onChange }: Omit<Props, 'onClose' | 'hasOthers'>) {
  const [from, setFrom] = useState(UNSET)
  const [to, setTo] = useState(UNSET)
  const [size, setSize] = useState(USUAL_CABLE)
  const problemId = useId()
  // Null means that the draft can be added. A text blocks the button, is shown below the fields
  // and suppresses the preview. A cable that is merely too short isn't a problem in this sense:
  // the preview warns, but it can still be added.
  const problem = enclosureConnectionError(design, boards, from, to, size.length, size.slack)
  // Given out only while the paragraph with this id is rendered, or `aria-describedby` would point
  // at nothing.
  const describedBy = problem === null ? undefined : problemId
  // Tells an unfinished form from a wrong one: the message is a quiet status until both connectors
  // are chosen, and an alert from then on.
  const areChosen = from.ref !== '' && to.ref !== ''
  // A throwaway design with the draft as its only cable, so the assessment is a list of one. The
  // id "new" never gets into the real design, as `withCable` makes its own.
  const next = { ...design, connections: [{ id: 'new', from, to, ...size }] }
  // `preview` is undefined when the list is empty. The loose `!= null` further down covers that
  // case as well as a distance of null.
  const [preview] = areChosen && problem === null ? cableAssessments(next, boards) : []
  const add = () => {
    // Repeats the condition of the button, so the handler holds to it by itself.
    if (disabled || problem !== null) return
    onChange(withCable(design, { from, to, ...size }))
    // Only the ends are cleared. The size stays as it was set, ready for another cable of the same
    // kind.
    setFrom(UNSET)
    setTo(UNSET)
  }
  const ends = { boards, disabled, describedBy }
  return (
    <>
      <EndPicker {...ends} label="From" value={from} onChange={setFrom} />
      <EndPicker {...ends} label="To" value={to} onChange={setTo} />
      <CableOptions
        cable={size}
        note="Extra room allows for bends and plugging in."
        onChange={(change) => setSize({ ...size, ...change })}
      />
      <p className="zq-hint">
        {size.length} mm cable · {size.slack} mm extra room. Starting estimates; adjust for your cable.
      </p>
      {problem !== null && (
        <p id={problemId} role={areChosen ? 'alert' : 'status'} className="text-sm">
          {problem}
        </p>
      )}
      {preview?.distance != null && (
        <p role="status" className="text-sm">
          {shownDistance(preview.distance)}
          {!preview.reachable && (
            <span className="text-warning">{` · needs at least ${shownNeed(preview.required!)} of cable`}</span>
          )}
        </p>
      )}
      <Button
        variant="primary"
        size="sm"
        disabled={disabled || problem !== null}
        aria-describedby={describedBy}
        onClick={add}
      >
        Add connection
      </Button>
    </>
  )
}

interface EndPickerProps {
  label: 'From' | 'To'
  boards: readonly CheckedBoard[]
  value: Port
  disabled: boolean
  describedBy: string | undefined
  onChange: (port: Port) => void
}

function EndPicker({ label, boards, value, disabled, describedBy, onChange }: EndPickerProps) {
  const { boardPath, ref } = value
  // Looked up by path on every render. With no board chosen, or one that has since left `boards`,
  // the list is empty and the port select is disabled.
  const connectors = boards.find(({ placement }) => placement.path === boardPath)?.features.connectors ?? []
  const firstEntry = connectors.length > 0 ? 'Choose connector…' : 'No ports found on this board'
  // Choosing another board clears the connector, since a ref like J1 means something only together
  // with its board. A port's option shows what follows the last colon of the footprint, with
  // spaces for underscores: J1 with "Lib:PinHeader_1x04" reads "J1 · PinHeader 1x04".
  return (
    <div role="group" aria-label={label} className="zq-labelled">
      <span className="zq-label" aria-hidden>
        {label}
      </span>
      <Select
        size="sm"
        aria-label={`${label} board`}
        value={boardPath}
        disabled={disabled}
        onChange={({ currentTarget }) => onChange({ boardPath: currentTarget.value, ref: '' })}
      >
        <option value="">Choose board…</option>
        {boards.map(({ placement: { path } }) => (
          <option key={path} value={path}>
            {boardName(path)}
          </option>
        ))}
      </Select>
      <Select
        size="sm"
        aria-label={`${label} port`}
        aria-describedby={describedBy}
        className={boardPath && !ref ? 'border-accent' : undefined}
        value={ref}
        disabled={disabled || connectors.length === 0}
        onChange={({ currentTarget }) => onChange({ boardPath, ref: currentTarget.value })}
      >
        <option value="">{boardPath ? firstEntry : 'Choose a board first'}</option>
        {connectors.map(({ ref: port, footprint }) => (
          <option key={port} value={port}>
            {footprint ? `${port} · ${footprint.split(':').at(-1)!.replaceAll('_', ' ')}` : port}
          </option>
        ))}
      </Select>
    </div>
  )
}
