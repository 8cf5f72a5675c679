/*
 * Edits the boxes in `design.obstacles`, each a name with a position and a size. `Entries` goes
 * through the list and gives each row its number and a `change` function, to which the name input
 * and the number grid both send partial boxes. The next list goes back through `designer.edit` in
 * a copy of the design, so no state is kept here.
 */
import type { EnclosureDesign, MechanicalBox } from '@orvenix/model/enclosure'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Field, Input } from '../../kit/fields/field.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { Entries } from './entries.tsx'
import { Numbers } from './numbers.tsx'

/**
 * Limits for width, depth and height alone; x, y and z get empty options, so no bounds are set on
 * them here.
 */
const SIZE = { min: 0.1, max: 2000 }

/** Room in the case that is taken by something else than boards. */
export function Obstacles({ designer, design }: { designer: EnclosureDesigner; design: EnclosureDesign }) {
  const { obstacles, space } = design
  // Starts at the origin and floor of the inside space, not at zero. With two obstacles in the
  // list the next is called "Obstacle 3".
  const fresh = (): MechanicalBox => ({
    name: `Obstacle ${obstacles.length + 1}`,
    x: space.x,
    y: space.y,
    z: space.floor,
    width: 10,
    depth: 10,
    height: 5,
  })
  return (
    <Disclosure lazy variant="compact" label={`Obstacles · ${obstacles.length}`} data-enclosure-control="obstacles">
      <Entries
        entries={obstacles}
        add="Add obstacle"
        remove="Remove obstacle"
        fresh={fresh}
        onChange={(next) => designer.edit({ ...design, obstacles: next })}
      >
        {(obstacle, { number, change, removeButton }) => (
          <div key={number} role="group" aria-label={obstacle.name} className="grid gap-2 border-b border-line pb-2">
            <Field label="Name">
              <Input
                size="sm"
                aria-label={`Obstacle ${number} name`}
                aria-labelledby={undefined}
                maxLength={80}
                value={obstacle.name}
                onChange={({ currentTarget }) => change({ name: currentTarget.value })}
              />
            </Field>
            <Numbers
              of={obstacle.name}
              values={obstacle}
              fields={{ x: {}, y: {}, z: {}, width: SIZE, depth: SIZE, height: SIZE }}
              onChange={change}
            />
            {removeButton}
          </div>
        )}
      </Entries>
    </Disclosure>
  )
}
