/*
 * Edits the posts in `design.mounts` and shows the holes of the boards that they can belong to.
 * Each post has two groups of numbers, one for the post and one for its screw, and both send
 * partial mounts to the `change` of their row. Screw changes bring their own label for Undo, which
 * travels through `Entries` to `designer.edit`. Linking and aligning works on all posts at once,
 * using the boards that `mountingBoards` finds in the state.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { mm } from '../boards/lengths.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { mountingBoards } from '../design/designer-state.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { alignEnclosureMounts, linkEnclosureMounts } from '../geometry/mounts.ts'
import { BoardHoles } from './board-holes.tsx'
import { Entries } from './entries.tsx'
import { Numbers } from './numbers.tsx'

/**
 * The screw's four measures may be missing from it, as in a fresh mount; `Numbers` then shows 0.
 */
type Mount = EnclosureDesign['mounts'][number]

/** What the screws of a post are like, with what Undo calls each change. */
const SCREW = {
  headDiameter: { name: 'screw head diameter', min: 0.5, max: 40, undo: 'Set screw head diameter' },
  headHeight: { name: 'screw head height', min: 0.1, max: 20, undo: 'Set screw head height' },
  screwDiameter: { name: 'screw shaft diameter', min: 0.5, max: 20, undo: 'Set screw shaft diameter' },
  screwLength: { name: 'screw length below head', min: 0.5, max: 100, undo: 'Set screw length' },
}

/**
 * A key without a `name` labels itself, so `height` reads "Height", while `diameter` reads "Bore
 * diameter" and, for the second post, has the input label "Mount 2 bore diameter".
 */
const POST = {
  x: { name: 'X' },
  y: { name: 'Y' },
  height: { min: 0.5, max: 100 },
  diameter: { name: 'bore diameter', min: 0.5, max: 20 },
  outer: { name: 'post diameter', min: 1, max: 40 },
}

/** Posts on the floor to which boards are screwed. */
export function ScrewPosts({ designer, design }: { designer: EnclosureDesigner; design: EnclosureDesign }) {
  const { mounts, space } = design
  // Found anew on each render from the whole state, so the rows of holes and `align` work with the
  // same boards.
  const boards = mountingBoards(useStore(designer.view), design)
  // Linking goes first, since aligning takes the design with its links. Both results land in a
  // single edit, so one Undo takes back the two together.
  const align = () =>
    designer.edit(alignEnclosureMounts(linkEnclosureMounts(design, boards), boards), 'Link and align screw posts')
  // The post's numbers go through `(part) => change(part)` because `Numbers` passes the key as a
  // second argument, where `change` expects a label; handed over directly, moving a post would be
  // labelled "x". The screw hint stays until all four measures are nonzero: a head of 5.5 by 3 and
  // a shaft of 3 still show it while the length is 0.
  return (
    <Disclosure
      lazy
      variant="compact"
      label={`PCB holes & screw posts · ${mounts.length} posts`}
      data-enclosure-control="mounts"
    >
      <p className="zq-hint">
        Posts use the saved drill centres and follow linked boards. Bores are unthreaded; set their diameter for your
        actual screw, pilot hole or insert before printing.
      </p>
      {boards.map((board) => (
        <BoardHoles key={board.placement.path} designer={designer} design={design} board={board} />
      ))}
      <Button size="sm" className="justify-self-start" disabled={mounts.length === 0} onClick={align}>
        Link & align posts to PCB holes
      </Button>
      <Entries
        entries={mounts}
        add="Add mounting point"
        remove="Remove mount"
        fresh={(): Mount => ({ x: space.x + 5, y: space.y + 5, diameter: 3, outer: 6, height: 3 })}
        onChange={(next, label) => designer.edit({ ...design, mounts: next }, label)}
      >
        {(mount, { number, change, removeButton }) => (
          <Disclosure key={number} lazy variant="compact" label={`Mount ${number} · Ø ${mm(mount.diameter)} mm bore`}>
            {mount.boardPath && (
              <small className="text-muted">
                Linked to {enclosureFileLabel(mount.boardPath)} · follows board placement
              </small>
            )}
            <Numbers of={`Mount ${number}`} values={mount} fields={POST} onChange={(part) => change(part)} />
            <Numbers
              of={`Mount ${number}`}
              values={mount}
              fields={SCREW}
              onChange={(part, key) => change(part, SCREW[key].undo)}
            />
            {!(mount.headDiameter && mount.headHeight && mount.screwDiameter && mount.screwLength) && (
              <p className="zq-hint">
                Enter measured screw/washer dimensions to check fit. Zero means not yet specified. Thread engagement and
                print tolerances still need physical verification.
              </p>
            )}
            {removeButton}
          </Disclosure>
        )}
      </Entries>
    </Disclosure>
  )
}
