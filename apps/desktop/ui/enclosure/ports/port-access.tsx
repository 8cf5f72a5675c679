/*
 * Lists the connectors of the given boards and lets the user set, for each, whether it is reached
 * from outside, which way it faces, and how large its opening and plug are. The settings live in
 * `design.portAccess`. The nested parts build a whole new `PortAccess` from the one they got and
 * pass it up to `PortBlock`, which alone puts it into the design. An optional setting is turned
 * off by leaving its key out, and a changed size makes its evidence an estimate again.
 */
import type { Edge, PortAccess } from '@orvenix/model/enclosure'
import type { BoardConnector } from '@orvenix/model/enclosure-fit'
import {
  connectorAccess,
  connectorOpening,
  DEFAULT_OPENING_CLEARANCE,
  enclosureOpeningClearance,
  portAccessOf,
} from '@orvenix/model/enclosure-ports'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import { Numbers } from '../case/numbers.tsx'
import { WALLS } from '../design/walls.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { EnclosureDimensionEvidence } from './dimension-evidence.tsx'
import { type PlanProps, samePort } from './planning.ts'
import { ShowPlugs, type ShowPlugsProps } from './show-plugs.tsx'

/** Which connectors are reached from outside, how large their openings are, and what is plugged in. */
export function PortAccessSection({ showPlugs, onShowPlugs, ...plan }: PlanProps & ShowPlugsProps) {
  const { design, boards, onChange } = plan
  // The path goes along with each connector, because a ref such as J1 can occur on several boards.
  // A board without known connectors adds nothing.
  const ports = boards.flatMap(({ placement: { path }, features: { connectors = [] } }) =>
    connectors.map((connector) => ({ path, connector })),
  )
  // Goes by `connectorAccess` and not by the stored entries, so connectors that the user hasn't
  // touched are counted too.
  const external = ports.filter(({ path, connector }) => connectorAccess(design, path, connector) === 'external')
  // The default clearance is only shown while the design has none; it is stored once the user
  // changes the field.
  return (
    <Disclosure
      variant="compact"
      label="Ports & plug access"
      badge={`${external.length} external`}
      data-enclosure-control="ports"
    >
      <p className="zq-hint">
        Confirm which connectors need outside access. Opening and plug dimensions are rectangular envelopes; verify them
        against the real parts.
      </p>
      <NumberField
        label="Opening clearance per side"
        size="sm"
        min={0}
        max={5}
        value={design.openingClearance ?? DEFAULT_OPENING_CLEARANCE}
        onChange={(openingClearance) => onChange({ ...design, openingClearance }, 'Opening tolerance')}
      />
      <p className="zq-hint">Independent of board clearance. Recalculate layouts after changing dimensions.</p>
      <div>
        {ports.map(({ path, connector }) => (
          <PortBlock key={`${path} ${connector.ref}`} {...plan} path={path} connector={connector} />
        ))}
      </div>
      <ShowPlugs label="Show plug & cable guides in 3D" showPlugs={showPlugs} onShowPlugs={onShowPlugs} />
    </Disclosure>
  )
}

interface PortBlockProps extends PlanProps {
  path: string
  connector: BoardConnector
}

function PortBlock({ design, onChange, path, connector }: PortBlockProps) {
  const { ref } = connector
  // A connector without an entry gets a provisional one. It isn't stored before the first `write`,
  // so merely looking at a port doesn't change the design.
  const port = portAccessOf(design, path, ref) ?? {
    boardPath: path,
    ref,
    access: connectorAccess(design, path, connector),
  }
  const write = (next: PortAccess) => {
    // Taking the old entry out before adding the new one keeps a port to one entry. The edited one
    // moves to the end: J1, J2 becomes J2, J1 after a change to J1. The order on screen doesn't
    // follow, as it comes from the boards' connectors.
    const others = (design.portAccess ?? []).filter((other) => !samePort(other, port))
    onChange({ ...design, portAccess: [...others, next] }, 'Connector requirements')
  }
  // Unticking outside access changes `access` alone. The facing edge, wall, opening and plug stay
  // in the entry and are back when it is ticked again.
  return (
    <Disclosure
      variant="compact"
      label={<span className="zq-ref">{ref}</span>}
      badge={`${port.access} · ${enclosureFileLabel(path)}`}
      lazy
      className="pb-3"
    >
      <CheckLine
        label="Needs outside access"
        checked={port.access === 'external'}
        onChange={(isOn) => write({ ...port, access: isOn ? 'external' : 'internal' })}
      />
      {port.access === 'external' && (
        <ExternalPort
          connector={connector}
          port={port}
          clearance={enclosureOpeningClearance(design)}
          onChange={write}
        />
      )}
    </Disclosure>
  )
}

interface PortProps {
  connector: BoardConnector
  port: PortAccess
  onChange: (port: PortAccess) => void
}

function ExternalPort({ connector, port, clearance, onChange }: PortProps & { clearance: number }) {
  const { ref } = connector
  const opening = connectorOpening(connector, port.face, port.aperture)
  const shape = opening.shape === 'rounded' ? 'Rounded ends' : 'Rectangle'
  // The clearance is per side and so counts twice: a width of 9 with a clearance of 0.3 is shown
  // as 9.60. This is for display only; a custom opening is stored without clearance.
  const [width, height] = [opening.width, opening.height].map((size) => (size + 2 * clearance).toFixed(2))
  // Only names the connector's own edge in the option for "not set". `port.face` stays out of the
  // entry until the user picks a side.
  const inferred = WALLS.find(({ id }) => id === connector.edge)
  return (
    <>
      <p className="zq-hint">
        {shape} · Opening {width} × {height} mm · {clearance.toFixed(2)} mm clearance per side.
        <br />
        {opening.source === 'fabrication-outline' ? 'Body outline from PCB; height estimated.' : opening.source}
      </p>
      <div className="grid grid-cols-2 items-end gap-2">
        <SideField
          label="Connector faces (on PCB)"
          name={`${ref} facing edge`}
          unset={`Inferred: ${inferred?.name} · ${inferred?.axis}`}
          value={port.face}
          onChange={(face) => {
            // Takes the key out first, so that going back to the inferred edge leaves an entry
            // without `face` and not one with an empty value.
            const { face: _face, ...rest } = port
            onChange(face ? { ...rest, face } : rest)
          }}
        />
        <SideField
          label="Preferred case wall"
          name={`${ref} preferred wall`}
          unset="Any wall"
          value={port.wall}
          onChange={(wall) => {
            // Works as for `face`: "Any wall" arrives as null and drops the key.
            const { wall: _wall, ...rest } = port
            onChange(wall ? { ...rest, wall } : rest)
          }}
        />
      </div>
      <CustomOpening connector={connector} port={port} onChange={onChange} />
      <PlugCheck connector={connector} port={port} onChange={onChange} />
    </>
  )
}

interface SideFieldProps {
  label: string
  name: string
  /** What it says while no side is chosen. */
  unset: string
  /**
   * An unset side comes in as undefined and goes out as null.
   */
  value: Edge | undefined
  onChange: (side: Edge | null) => void
}

/**
 * The cast of the default only satisfies the type, so that the select can match its first option.
 * On the way out `|| null` turns that option into null, and callers never receive it as an edge.
 */
const SideField = ({ label, name, unset, value = '' as Edge, onChange }: SideFieldProps) => (
  <Field label={label}>
    <Select
      size="sm"
      aria-label={name}
      aria-labelledby={undefined}
      value={value}
      onChange={({ currentTarget }) => onChange((currentTarget.value || null) as Edge | null)}
    >
      <option value="">{unset}</option>
      {WALLS.map((wall) => (
        <option key={wall.id} value={wall.id}>{`${wall.name} · ${wall.axis}`}</option>
      ))}
    </Select>
  </Field>
)

/**
 * In millimetres. The minimum lies above zero, as an opening or a plug body needs some extent.
 */
const SIZE_LIMITS = { min: 0.1, max: 2000 }

/**
 * Spread last by both `resize` functions, so that it wins over the evidence already there. A
 * source noted for the old size doesn't vouch for the new one; its reference goes too, as the
 * whole record is replaced.
 */
const ASSUMED = { evidence: { kind: 'estimate' } } as const

function CustomOpening({ connector, port, onChange }: PortProps) {
  const { aperture, ...rest } = port
  // Without a custom opening these are the sizes derived from the connector. They become the
  // starting values when the box is ticked, so customizing begins with the opening that was
  // already in use. The shape isn't stored until the user picks one.
  const { width, height, shape } = connectorOpening(connector, port.face, aperture)
  // Does nothing while there is no custom opening. A change of shape passes through here as well
  // and so resets the evidence like a change of size.
  const resize = (change: Partial<NonNullable<PortAccess['aperture']>>) =>
    aperture && onChange({ ...port, aperture: { ...aperture, ...change, ...ASSUMED } })
  // The evidence is written directly and not through `resize`, which would turn the source just
  // chosen back into an estimate.
  return (
    <>
      <CheckLine
        label="Customize opening"
        checked={aperture !== undefined}
        onChange={(isOn) => onChange(isOn ? { ...rest, aperture: { width, height } } : rest)}
      />
      {aperture && (
        <>
          <Field label="Opening shape">
            <Select
              size="sm"
              aria-label={`${port.ref} opening shape`}
              aria-labelledby={undefined}
              value={shape}
              onChange={({ currentTarget }) => resize({ shape: currentTarget.value as typeof shape })}
            >
              <option value="rounded">Rounded ends · USB-C</option>
              <option value="rectangle">Rectangle</option>
            </Select>
          </Field>
          <p className="zq-hint">
            Enter the opening before clearance is added. Check the actual connector and plug before printing.
          </p>
          <Numbers
            fields={{
              width: { ...SIZE_LIMITS, label: 'Opening width' },
              height: { ...SIZE_LIMITS, label: 'Opening height' },
            }}
            values={aperture}
            onChange={resize}
          />
          <EnclosureDimensionEvidence
            label={`${port.ref} opening`}
            value={aperture.evidence}
            onChange={(evidence) => onChange({ ...port, aperture: { ...aperture, evidence } })}
          />
        </>
      )}
    </>
  )
}

/** How much larger than its connector a plug is until its size is known. */
const PLUG_MARGIN = 4

/**
 * In millimetres. Zero is allowed here, unlike for a body size, and is what the reach starts from.
 */
const REACH_LIMITS = { min: 0, max: 200 }

function PlugCheck({ connector: { widthMm, heightMm }, port, onChange }: PortProps) {
  const { plug, ...rest } = port
  // The margin is for the whole width and height, not per side: a connector of 9 × 3.5 starts with
  // a plug of 13 × 7.5. These values are copied when the box is ticked, and a plug that is already
  // stored doesn't follow them.
  const usual = { width: widthMm + PLUG_MARGIN, height: heightMm + PLUG_MARGIN, depth: 20, reach: 0, travel: 10 }
  // Serves both groups of numbers below. `change` holds just what was edited, so a reach of 6.5
  // leaves the depth and travel alone, while the evidence for the whole plug becomes an estimate.
  const resize = (change: Partial<NonNullable<PortAccess['plug']>>) =>
    plug && onChange({ ...port, plug: { ...plug, ...change, ...ASSUMED } })
  // Unticking drops the plug with its sizes and evidence, and ticking again starts from `usual`.
  // As with the opening, the evidence goes around `resize` to keep the chosen source.
  return (
    <>
      <CheckLine
        label="Check plug body & reach"
        checked={plug !== undefined}
        onChange={(isOn) => onChange(isOn ? { ...rest, plug: usual } : rest)}
      />
      {plug && (
        <>
          <p className="zq-hint">
            Replace these starting dimensions with your actual plug. Reach is the usable mating length from the plug
            shoulder; zero remains blocked. Removal space reserves extra room to pull the plug or card out.
          </p>
          <Numbers
            fields={{
              width: { ...SIZE_LIMITS, label: 'Plug width' },
              height: { ...SIZE_LIMITS, label: 'Plug height' },
              depth: { ...SIZE_LIMITS, label: 'Plug depth' },
            }}
            values={plug}
            onChange={resize}
          />
          <Numbers
            fields={{
              reach: { ...REACH_LIMITS, label: 'Mating reach' },
              travel: { ...REACH_LIMITS, label: 'Removal space' },
            }}
            values={plug}
            onChange={resize}
          />
          <EnclosureDimensionEvidence
            label={`${port.ref} plug`}
            value={plug.evidence}
            onChange={(evidence) => onChange({ ...port, plug: { ...plug, evidence } })}
          />
        </>
      )}
    </>
  )
}
