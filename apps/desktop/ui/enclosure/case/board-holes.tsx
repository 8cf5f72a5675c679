/*
 * Lists the drilled holes of one checked board and offers a screw post for the round ones that may
 * take a screw. The full hole list feeds the heading, the slot count and the folded drill list,
 * while the narrower candidate list feeds the rows with buttons. A row works out the post that
 * would sit at its hole, asks the design whether that post is there, and otherwise adds it through
 * the designer as one labelled edit. Nothing is stored here: once the design changes, the rows are
 * worked out again.
 */
import { mountAtHole } from '@orvenix/common/board-in-case'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { BoardHole, CheckedBoard } from '@orvenix/model/enclosure-fit'
import type { CSSProperties } from 'react'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { mm } from '../boards/lengths.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { enclosureFileLabel, mountingCandidates } from '../geometry/board-files.ts'
import { hasPost } from '../geometry/mounts.ts'
import { MOST_ENTRIES } from './entries.tsx'

/**
 * A post that would come out lower than this cannot be added, for example when the floor leaves
 * only 0.4 below the board.
 */
const LOWEST_POST = 0.5

interface Props {
  designer: EnclosureDesigner
  design: EnclosureDesign
  board: CheckedBoard
}

/** The holes of a board that may take a screw, each with the post below it. */
export function BoardHoles({ designer, design, board }: Props) {
  const { placement, features } = board
  const { holes } = features
  // Rows are numbered within this list and not within all holes, so "Hole 2" is the second
  // candidate even if slots or pin holes come before it.
  const candidates = mountingCandidates(features)
  const slots = holes.filter(({ shape }) => shape === 'slot').length
  return (
    <section aria-label={`Holes of ${enclosureFileLabel(placement.path)}`} className="grid gap-1">
      <b className="text-sm font-medium wrap-anywhere">
        {enclosureFileLabel(placement.path)} · {holes.length} detected holes
      </b>
      <p className="zq-hint">
        {candidates.length} round mounting candidates · {slots} slots. Connector/pin holes are excluded from automatic
        posts.
      </p>
      <p className="zq-hint">Green rings align with posts; amber rings have no post. Routing vias are not listed.</p>
      {candidates.length === 0 && (
        <p className="zq-hint">
          No round screw-mount holes detected. Do not drill the PCB without checking its copper and components.
        </p>
      )}
      <ul className="divide-y divide-line">
        {candidates.map((hole, index) => (
          <MountingHole
            key={hole.id ?? index}
            designer={designer}
            design={design}
            board={board}
            hole={hole}
            number={index + 1}
          />
        ))}
      </ul>
      {holes.length > 0 && (
        <Disclosure lazy variant="compact" label="All drill dimensions">
          <ul className="grid gap-1 text-sm text-muted">
            {holes.map((hole, index) => (
              <li key={hole.id ?? index} className="wrap-anywhere">
                {drillText(hole)}
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
    </section>
  )
}

/**
 * A hole with an empty or missing ref is shown under Edge.Cuts, and one without a purpose as
 * "review". Only slots use the two drill sizes, where a missing one reads as 0; other shapes go by
 * their diameter.
 */
function drillText({ ref, shape, diameterMm, drillWidthMm, drillHeightMm, purpose = 'review', x, y }: BoardHole) {
  const size =
    shape === 'slot' ? `${mm(drillWidthMm ?? 0)} × ${mm(drillHeightMm ?? 0)} mm slot` : `Ø${mm(diameterMm)} mm`
  return `${ref || 'Edge.Cuts'} · ${size} · ${purpose} · PCB X ${mm(x)}, Y ${mm(y)}`
}

function MountingHole({ designer, design, board, hole, number }: Props & { hole: BoardHole; number: number }) {
  const { mounts, space } = design
  // The same post object is tested, shown and finally added, so the coordinates in the row are the
  // ones the design receives. They are case positions, whereas the drill list gives the hole's own
  // PCB coordinates.
  const post = mountAtHole(board, hole, space.floor)
  const isThere = hasPost(design, post)
  // The cast is needed because React's style type does not know custom properties such as
  // --swatch.
  const color = { '--swatch': `var(--zq-hole-${isThere ? 'post' : 'free'})` } as CSSProperties
  return (
    <li className="flex items-center gap-2 py-1.5">
      <i className="zq-swatch rounded-2xl" style={color} />
      <span className="zq-lines">
        <b className="zq-ref">
          {hole.ref || `Hole ${number}`} · Ø{mm(hole.diameterMm)} mm
        </b>
        <small className="zq-ref whitespace-normal">
          X {post.x.toFixed(2)} · Y {post.y.toFixed(2)}
          {hole.purpose === 'unclassified' && ' · confirm this is a screw hole'}
        </small>
      </span>
      <Button
        variant="ghost"
        size="sm"
        disabled={isThere || post.height < LOWEST_POST || mounts.length >= MOST_ENTRIES}
        onClick={() => designer.edit({ ...design, mounts: [...mounts, post] }, 'Add linked screw post')}
      >
        {isThere ? 'Post added' : 'Add post'}
      </Button>
    </li>
  )
}
