/*
 * Edits the cutouts in `design.openings`. `Entries` supplies the rows, `OpeningFields` turns input
 * into partial openings, and the merged list goes back through `designer.edit`. Changes to shape,
 * wall, position or size also take the opening off its board, while a new name leaves that link
 * alone. An opening that knows its board and port can be matched to the port again, which runs as
 * a job of the designer.
 */
import type { Edge, EnclosureDesign } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, Input, Select } from '../../kit/fields/field.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled } from '../design/designer-state.ts'
import { WALLS } from '../design/walls.ts'
import { Entries } from './entries.tsx'
import { matchOpening } from './match-opening.ts'
import { Numbers } from './numbers.tsx'

/**
 * Taken from the design's own list, so it follows the model when that gains or loses a field.
 */
type Opening = EnclosureDesign['openings'][number]

/**
 * Bounds for width and height; `offset` and `z` are given none here.
 */
const SIZE = { min: 0.1, max: 2000 }

/** Where plugs go through the walls. */
export function Openings({ designer, design }: { designer: EnclosureDesigner; design: EnclosureDesign }) {
  const { openings, space } = design
  // Needed for the match button alone, as that starts a job through `designer.run`; the fields
  // edit the design directly.
  const isOff = useStore(designer.view, actionsDisabled)
  // Begins halfway along the `minY` wall and 3 above the floor: with `space.x` 0 and a width of
  // 80, `offset` is 40. `shape` is left out, which the fields show as a rectangle.
  const fresh = (): Opening => ({
    name: `Opening ${openings.length + 1}`,
    wall: 'minY',
    offset: space.x + space.width / 2,
    z: space.floor + 3,
    width: 10,
    height: 5,
  })
  // Rows are numbered from one but `matchOpening` takes an index, hence `number - 1`. Its button
  // appears once both `boardPath` and `ref` are set, so a fresh opening doesn't have it.
  return (
    <Disclosure
      lazy
      variant="compact"
      label={`Connector openings · ${openings.length}`}
      data-enclosure-control="openings"
    >
      <p className="zq-hint">
        Automatic openings follow their boards. Custom openings keep their board in place during auto arrange.
      </p>
      <Entries
        entries={openings}
        add="Add connector opening"
        remove="Remove opening"
        fresh={fresh}
        onChange={(next) => designer.edit({ ...design, openings: next })}
      >
        {(opening, { number, change, removeButton }) => (
          <div key={number} role="group" aria-label={opening.name} className="grid gap-2 border-b border-line pb-2">
            <OpeningFields opening={opening} onChange={change} />
            <div className="flex flex-wrap gap-2">
              {opening.boardPath && opening.ref && (
                <Button
                  size="sm"
                  disabled={isOff}
                  onClick={() => void designer.run('Updating port opening…', () => matchOpening(designer, number - 1))}
                >
                  Match opening to port
                </Button>
              )}
              {removeButton}
            </div>
          </div>
        )}
      </Entries>
    </Disclosure>
  )
}

/** An opening that was moved by hand stays where it is. */
function OpeningFields({ opening, onChange }: { opening: Opening; onChange: (part: Partial<Opening>) => void }) {
  // An opening without a shape counts as a rectangle, so the select has a value to show.
  const { name, shape = 'rectangle', wall } = opening
  // `followBoard` comes after the spread so that it wins over whatever `part` holds. Typing a
  // width of 12 sends `{ width: 12, followBoard: false }`; the name goes through plain `onChange`
  // and doesn't pin.
  const pin = (part: Partial<Opening>) => onChange({ ...part, followBoard: false })
  return (
    <>
      <Field label="Opening name">
        <Input
          size="sm"
          maxLength={80}
          value={name}
          onChange={({ currentTarget }) => onChange({ name: currentTarget.value })}
        />
      </Field>
      <div className="grid grid-cols-[172px_minmax(0,1fr)] gap-2">
        <Field label="Opening shape">
          <Select
            size="sm"
            className="w-full"
            aria-label={`${name} opening shape`}
            aria-labelledby={undefined}
            value={shape}
            onChange={({ currentTarget }) => pin({ shape: currentTarget.value as 'rectangle' | 'rounded' })}
          >
            <option value="rounded">Rounded ends · USB-C</option>
            <option value="rectangle">Rectangle</option>
          </Select>
        </Field>
        <Field label="Wall">
          <Select
            size="sm"
            className="w-full"
            value={wall}
            onChange={({ currentTarget }) => pin({ wall: currentTarget.value as Edge })}
          >
            {WALLS.map(({ id, name: side, axis }) => (
              <option key={id} value={id}>{`${side} (${axis})`}</option>
            ))}
          </Select>
        </Field>
      </div>
      <Numbers of={name} values={opening} fields={{ offset: {}, z: {}, width: SIZE, height: SIZE }} onChange={pin} />
    </>
  )
}
