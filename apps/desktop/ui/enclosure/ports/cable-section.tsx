/*
 * Lists the design's cables for editing and has a form for adding one. Existing cables are read
 * from the design alone: a block hands its change up, `withCableChanged` makes a new design of it,
 * and `plan.onChange` receives that with a label. The form instead keeps both ends and the size in
 * local state until they are added through `withCable`. Both use the same fields for length and
 * slack.
 */
import type { Cable } from '@orvenix/model/enclosure'
import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { Numbers } from '../case/numbers.tsx'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import {
  LENGTH_LIMITS,
  MOST_CABLES,
  type PlanProps,
  type Port,
  SLACK_LIMITS,
  USUAL_CABLE,
  withCable,
  withCableChanged,
} from './planning.ts'
import { ShowPlugs, type ShowPlugsProps } from './show-plugs.tsx'

/** Which connectors are joined by cables, and how these may run. */
export function CableSection({ showPlugs, onShowPlugs, ...plan }: PlanProps & ShowPlugsProps) {
  const { connections = [] } = plan.design
  return (
    <Disclosure
      variant="compact"
      label="Cable connections"
      badge={`${connections.length} defined`}
      data-enclosure-control="cables"
    >
      <p className="zq-hint">
        Choose the connectors and usable cable length. Turn on route planning to reserve space around other parts and
        bends. Cable dimensions come from your cable drawing.
      </p>
      <ShowPlugs
        label="Show cable guides in 3D · planned corridors or direct distance"
        showPlugs={showPlugs}
        onShowPlugs={onShowPlugs}
      />
      {connections.length > 0 && (
        <ul className="divide-y divide-line">
          {connections.map((cable) => (
            <CableBlock
              key={cable.id}
              cable={cable}
              onChange={(next, label) => plan.onChange(withCableChanged(plan.design, cable.id, next), label)}
            />
          ))}
        </ul>
      )}
      <NewCable {...plan} />
    </Disclosure>
  )
}

/**
 * The callback takes the whole cable, not just the changed fields, so a block has to merge its
 * edits first.
 */
interface CableBlockProps {
  cable: Cable
  /** Null removes it. */
  onChange: (cable: Cable | null, label: string) => void
}

function CableBlock({ cable, onChange }: CableBlockProps) {
  // Routing is split off so that `rest` can build a cable without that key. Unticking the box
  // removes the route's dimensions, and ticking it again starts from 2 and 5, not from what was
  // entered before.
  const { from, to, routing, ...rest } = cable
  return (
    <li className="grid gap-3 py-3">
      <p className="zq-lines">
        <b className="zq-ref">{`${from.ref} → ${to.ref}`}</b>
        <small className="wrap-anywhere whitespace-normal">
          {`${enclosureFileLabel(from.boardPath)} → ${enclosureFileLabel(to.boardPath)}`}
        </small>
      </p>
      <CableLength cable={cable} onChange={(change) => onChange({ ...cable, ...change }, 'Cable allowance')} />
      <CheckLine
        label="Plan a clear cable route"
        checked={routing !== undefined}
        onChange={(isOn) =>
          onChange(
            { ...rest, from, to, ...(isOn && { routing: { diameter: 2, bendRadius: 5 } }) },
            'Cable route planning',
          )
        }
      />
      {routing && (
        <>
          <p className="zq-hint">
            Starting estimates — confirm for your cable. For ribbon cables, use the full width as the reserved diameter.
          </p>
          <Numbers
            fields={{
              diameter: { label: 'Cable space / width', min: 0.1, max: 50 },
              bendRadius: { label: 'Minimum bend radius', min: 0.1, max: 100 },
            }}
            values={routing}
            onChange={(change) => onChange({ ...cable, routing: { ...routing, ...change } }, 'Cable dimensions')}
          />
        </>
      )}
      <Button
        variant="ghost"
        size="sm"
        className="-ms-2 justify-self-start"
        onClick={() => onChange(null, 'Remove cable')}
      >
        Remove connection
      </Button>
    </li>
  )
}

/**
 * Changes may hold just one of the two fields; whoever uses this merges them into its own cable or
 * size.
 */
interface CableLengthProps {
  cable: Pick<Cable, 'length' | 'slack'>
  onChange: (change: Partial<Pick<Cable, 'length' | 'slack'>>) => void
}

/**
 * The limits apply to each field by itself. Nothing here compares slack with length, so the form
 * for a new cable does that before it can be added.
 */
const CableLength = ({ cable, onChange }: CableLengthProps) => (
  <Numbers
    fields={{
      length: { ...LENGTH_LIMITS, label: 'Cable length' },
      slack: { ...SLACK_LIMITS, label: 'Bend / slack allowance' },
    }}
    values={cable}
    onChange={onChange}
  />
)

/** How a port stands in a list of choices. */
const keyOf = ({ boardPath, ref }: Port) => JSON.stringify({ boardPath, ref })

function NewCable({ design, boards, onChange }: PlanProps) {
  // Both ends are kept as the strings from `keyOf`, since a select's value is a string. Empty
  // means that nothing is chosen yet.
  const [from, setFrom] = useState('')
  const [to, setTo] = useState('')
  // Stays as it is after adding, so the next cable starts with the size of the last one.
  const [size, setSize] = useState(USUAL_CABLE)
  // Boards without connectors add no choices. The path is part of the key because two boards can
  // both have a J1.
  const ports = boards.flatMap(({ placement: { path }, features: { connectors = [] } }) =>
    connectors.map(({ ref }) => ({
      key: keyOf({ boardPath: path, ref }),
      label: `${enclosureFileLabel(path)} · ${ref}`,
    })),
  )
  // The second list leaves out the first port, but the ends can still become equal: choose J1 and
  // J2, then change the first to J2. A length of 50 with a slack of 50 is refused too.
  const isComplete = from !== '' && to !== '' && from !== to && size.length > size.slack
  // Needs both ends chosen, as `JSON.parse` throws on an empty string. The disabled button sees to
  // that. Clearing the ends afterwards keeps a second click from adding the same cable again.
  const add = () => {
    const ends = { from: JSON.parse(from) as Port, to: JSON.parse(to) as Port }
    onChange(withCable(design, { ...ends, ...size }), 'Add cable connection')
    setFrom('')
    setTo('')
  }
  // Once the design has `MOST_CABLES` connections, the button stays disabled even if the form is
  // complete.
  return (
    <div className="grid gap-3 border-t border-line pt-3">
      <PortField label="From connector" name="Cable from connector" ports={ports} value={from} onChange={setFrom} />
      <PortField
        label="To connector"
        name="Cable to connector"
        ports={ports.filter(({ key }) => key !== from)}
        value={to}
        onChange={setTo}
      />
      <CableLength cable={size} onChange={(change) => setSize({ ...size, ...change })} />
      <Button
        size="sm"
        className="justify-self-start"
        disabled={!isComplete || (design.connections ?? []).length >= MOST_CABLES}
        onClick={add}
      >
        Add connection
      </Button>
    </div>
  )
}

/**
 * `value` is the key of one of `ports`, or empty for the choice at the top.
 */
interface PortFieldProps {
  label: string
  name: string
  ports: { key: string; label: string }[]
  value: string
  onChange: (key: string) => void
}

/**
 * `aria-labelledby` would win over `aria-label`, so it is set to undefined to let the longer
 * `name` be what screen readers announce.
 */
const PortField = ({ label, name, ports, value, onChange }: PortFieldProps) => (
  <Field label={label}>
    <Select
      size="sm"
      aria-label={name}
      aria-labelledby={undefined}
      value={value}
      onChange={({ currentTarget }) => onChange(currentTarget.value)}
    >
      <option value="">Choose connector…</option>
      {ports.map((port) => (
        <option key={port.key} value={port.key}>
          {port.label}
        </option>
      ))}
    </Select>
  </Field>
)
