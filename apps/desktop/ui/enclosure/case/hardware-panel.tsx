/*
 * Edits how closely the fit is checked, how the lid is fastened and what holds each board. It
 * keeps no state: each control builds a whole new design from the one it was given and passes it
 * to onChange, so the owner must feed that design back before the next change. Some fields of the
 * design are optional, and their absence has a meaning here: no allowance, a lift-off lid, boards
 * held by posts. Allowance, lid and holders are offered for generated cases only.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import { enclosureFileLabel } from '../geometry/board-files.ts'

interface Props {
  design: EnclosureDesign
  onChange: (design: EnclosureDesign) => void
}

/**
 * The design may lack a closure; this is its type once there is one.
 */
type Closure = NonNullable<EnclosureDesign['closure']>

/** For M3 screws. */
const USUAL_SCREWS = { screwDiameter: 3, screwLength: 8, pilotDiameter: 2.5, clearanceDiameter: 3.4, bossDiameter: 8 }

/** How closely the fit is checked, how the lid is held, and what holds the boards. */
export function EnclosureHardwarePanel({ design, onChange }: Props) {
  // The two checks depend on each other: assembly needs the detailed fit. Turning assembly on
  // therefore turns both on, and turning the detailed fit off turns both off, while the other two
  // switches change only their own flag.
  const { assemblyCheck = false, detailedFit = false, mode } = design
  const isNew = mode === 'generated'
  return (
    <Disclosure label={isNew ? 'Lid, holders & detailed fit' : 'Detailed fit'} data-enclosure-control="hardware">
      <div data-enclosure-control="model-checks">
        <CheckLine
          label="Check actual 3D models"
          hint="Slower, more detailed collision checks using KiCad models. Missing models stay flagged for review."
          checked={detailedFit}
          onChange={(isOn) => onChange({ ...design, detailedFit: isOn, ...(!isOn && { assemblyCheck: false }) })}
        />
      </div>
      <div data-enclosure-control="assembly-checks">
        <CheckLine
          label="Check straight-down assembly"
          hint="Samples board and lid movement and checks an assumed 6 mm screwdriver corridor (or the larger screw head). Slower; angled assembly, flexible cables and physical strength still need review."
          checked={assemblyCheck}
          onChange={(isOn) => onChange({ ...design, assemblyCheck: isOn, ...(isOn && { detailedFit: true }) })}
        />
      </div>
      {isNew && (
        <>
          <Allowance design={design} onChange={onChange} />
          <LidFastening design={design} onChange={onChange} />
          <BoardRetention design={design} onChange={onChange} />
        </>
      )}
    </Disclosure>
  )
}

/**
 * The usual choices in millimetres. A design may hold another value, which is then listed along
 * with them.
 */
const ALLOWANCES = [0.1, 0.15, 0.2]

function Allowance({ design, onChange }: Props) {
  // A missing allowance counts as 0, which is also what switching it off stores. Switching it on
  // again starts at 0.1 and does not bring back an earlier choice.
  const { fitAllowance = 0 } = design
  // The current value has to be among the options, or the select could not show it. With 0.3 the
  // list becomes 0.1, 0.15, 0.2, 0.3; with 0.15 the set drops the duplicate and three remain. The
  // 0 of a disabled allowance gets in too, but the select is not rendered then.
  const choices = [...new Set([...ALLOWANCES, fitAllowance])].toSorted((a, b) => a - b)
  return (
    <>
      <div data-enclosure-control="allowance">
        <CheckLine
          label="Allow for small sizing differences"
          hint="Adds room at the lid and edge holders, and checks screws and port clearance. Preview again; existing openings may need resizing. This is an assumption about your printer, not a measured result."
          checked={fitAllowance > 0}
          onChange={(isOn) => onChange({ ...design, fitAllowance: isOn ? 0.1 : 0 })}
        />
      </div>
      {fitAllowance > 0 && (
        <Field label="Assumed error per surface">
          <Select
            size="sm"
            className="w-full"
            value={fitAllowance}
            onChange={({ currentTarget }) => onChange({ ...design, fitAllowance: Number(currentTarget.value) })}
          >
            {choices.map((error) => (
              <option key={error} value={error}>{`±${error.toFixed(2)} mm`}</option>
            ))}
          </Select>
        </Field>
      )}
    </>
  )
}

/**
 * Limits and labels of the screw fields, in the order they appear. The const assertion keeps each
 * key a literal, so that it can index the closure and yield a number. The key is taken out before
 * the rest is spread, as React wants it passed on its own.
 */
const SCREW_FIELDS = [
  { label: 'Screw diameter', key: 'screwDiameter', min: 1, max: 6 },
  { label: 'Screw length', key: 'screwLength', min: 3, max: 40 },
  { label: 'Pilot hole', key: 'pilotDiameter', min: 0.5, max: 6 },
  { label: 'Lid clearance hole', key: 'clearanceDiameter', min: 1, max: 8 },
  { label: 'Lug diameter', key: 'bossDiameter', min: 5, max: 20 },
] as const

function LidFastening({ design, onChange }: Props) {
  // Missing until a fastening is first chosen, and shown as a lift-off lid until then.
  const { closure } = design
  return (
    <>
      <div data-enclosure-control="lid">
        <Field
          label="Lid fastening"
          hint="Screw lugs sit outside the case to keep the board space clear. The preview checks port access."
        >
          <Select
            size="sm"
            className="w-full"
            value={closure?.kind ?? 'lift-off'}
            onChange={({ currentTarget }) => {
              // The select yields a plain string; the cast holds as long as the option values
              // below are kinds of closure.
              const kind = currentTarget.value as Closure['kind']
              // The order of the spreads matters. The usual sizes fill the gaps, the existing
              // closure overrides them, and the new kind comes last. A length of 12 thus survives
              // a change to a lift-off lid and back, where the usual 8 would otherwise return.
              onChange({ ...design, closure: { ...USUAL_SCREWS, ...closure, kind } })
            }}
          >
            <option value="lift-off">Lift-off lid</option>
            <option value="screws">Four lid screws</option>
          </Select>
        </Field>
      </div>
      {closure?.kind === 'screws' && (
        <Disclosure variant="compact" label="Screw dimensions" data-enclosure-control="lid-screws">
          <div className="grid grid-cols-2 items-end gap-2">
            {SCREW_FIELDS.map(({ key, ...field }) => (
              <NumberField
                {...field}
                key={key}
                size="sm"
                value={closure[key]}
                onChange={(value) => onChange({ ...design, closure: { ...closure, [key]: value } })}
              />
            ))}
          </div>
          <p className="zq-hint">
            Starting dimensions for M3-sized hardware. Match your screw and printing material; test the pilot hole
            before assembly.
          </p>
        </Disclosure>
      )}
    </>
  )
}

/**
 * One entry of the holder list, which ties a kind of holder to a board by its path.
 */
type Holder = NonNullable<EnclosureDesign['holders']>[number]

/**
 * Exists only as an option of the select. It is not a kind of holder and must not be stored as
 * one.
 */
const POSTS = 'posts'

/**
 * Offers one select per board. Its accessible name is the board's full path, so that boards with
 * the same short label can be told apart; aria-labelledby is cleared because it would take
 * precedence over aria-label.
 */
function BoardRetention({ design, onChange }: Props) {
  const { boards, holders = [] } = design
  // Drops the board's old entry before adding the new one, so a board has at most one. Going from
  // edge-clamps to corner-clamps replaces the entry and moves it to the end of the list; choosing
  // posts just removes it.
  const hold = (boardPath: string, kind: string) =>
    onChange({
      ...design,
      holders: [
        ...holders.filter((holder) => holder.boardPath !== boardPath),
        ...(kind === POSTS ? [] : [{ boardPath, kind: kind as Holder['kind'] }]),
      ],
    })
  return (
    <>
      {boards.map(({ path }) => (
        <div key={path} data-enclosure-control="holders" data-board-path={path}>
          <Field label={enclosureFileLabel(path)}>
            <Select
              size="sm"
              className="w-full"
              aria-label={`${path} board retention`}
              aria-labelledby={undefined}
              value={holders.find(({ boardPath }) => boardPath === path)?.kind ?? POSTS}
              onChange={({ currentTarget }) => hold(path, currentTarget.value)}
            >
              <option value={POSTS}>Use mounting holes / custom retention</option>
              <option value="edge-clamps">Find clear edges · no PCB holes</option>
              <option value="corner-clamps">Corner holders · no PCB holes</option>
            </Select>
          </Field>
        </div>
      ))}
      <p className="zq-hint">
        Holders need a screwed lid and a rectangular PCB. Find clear edges avoids occupied corners; if no suitable
        supports fit, the preview explains what needs room.
      </p>
    </>
  )
}
