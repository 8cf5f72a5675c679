/*
 * Works out, for each way a board may be turned, the figures that its best place depends on: its
 * extent along x and y, what its ports need and where its cables end. Options that fail wherever
 * the board lies go first, the others are measured, and repeats are dropped last. Boards keep the
 * order of the input throughout, because a cable end names the board at its other end by its
 * index.
 */
import { FIT_SLACK } from '@orvenix/common/board-in-case'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { accessPoint } from '@orvenix/model/enclosure-cables'
import { portVerticalBounds, runsAlongY } from '@orvenix/model/enclosure-ports'
import { staysInPlace } from '../design-boards.ts'
import type { Extent, PortFront } from './axis-places.ts'
import type { LayoutOption, LayoutPort } from './layout-records.ts'
import { hasPinnedOpening, widestGap } from './placed-boards.ts'
import type { Spacing } from './spacing.ts'

/** One way to turn a board, and all that its best place depends on. */
export interface Turned {
  option: LayoutOption
  along: [x: Extent, y: Extent]
  cables: CableEnd[]
}

interface CableEnd {
  /** The cable's number, and that of the board at its other end. */
  cable: number
  other: number
  /** From the corner of the turned board. */
  x: number
  y: number
  z: number
  /** The farthest that the other end may be. */
  longest: number
}

/** The ways to turn each board that are worth a try. */
export function turnedBoards(design: EnclosureDesign, boards: LayoutOption[][], spacing: Spacing): Turned[][] {
  // Read from the first option of each board before the filter runs, so the indexes hold even when
  // none of a board's turns is usable.
  const paths = boards.map(([option]) => option?.board.placement.path ?? '')
  return boards.map((board) => {
    const usable = board.filter((option) => isUsable(option, design, spacing))
    const turned = usable.map((option) => turnedBoard(option, design, spacing, paths))
    // Turns of equal size count as alike only when there are no obstacles. With obstacles, all
    // usable turns stay.
    return design.obstacles.length > 0 ? turned : withoutTwins(turned)
  })
}

/** Whether a board may be turned like this at all, wherever it lies. */
function isUsable({ board, z, top, ports }: LayoutOption, design: EnclosureDesign, spacing: Spacing): boolean {
  // How far the board reaches below its own z. With a 1.8 mm part on the bottom and a model down
  // to -2.5, this is 2.5; with neither it is 0.
  const { components = [] } = board.features
  const below = Math.max(
    0,
    ...components.flatMap(({ bottom, heightMm }) => (bottom ? heightMm : [])),
    -(board.modelBounds?.minZ ?? 0),
  )
  const { floor, height } = design.space
  const pinned = design.openings.filter(staysInPlace)
  const isWithinWalls = (opening: (typeof pinned)[number]) => isInside(design, opening.z, opening.z + opening.height)
  // Room above the floor and ports facing their chosen wall are needed in every case. The lid and
  // the pinned openings count only when the case keeps its size.
  return (
    z - below >= floor + spacing.clearance - FIT_SLACK &&
    ports.every(({ wall, edge }) => !wall || wall === edge) &&
    (!spacing.fixedCase || (top + spacing.margin <= floor + height && pinned.every(isWithinWalls)))
  )
}

function turnedBoard(option: LayoutOption, design: EnclosureDesign, spacing: Spacing, paths: string[]): Turned {
  const { fixed, board, rect, wallRect, ports, rotation, z } = option
  const { placement, features } = board
  const { space, connections = [] } = design
  const fronts = (alongY: boolean) =>
    ports.filter(({ edge }) => runsAlongY(edge) === !alongY).map((port) => portFront(port, option, design, spacing))
  const cables = connections.flatMap(({ from, to, length, slack }, cable): CableEnd | [] => {
    // Puts the end on this board first, whichever way the cable was drawn. The next line drops
    // cables of other boards and those with both ends here, whose length no move of the board
    // changes.
    const [here, there] = from.boardPath === placement.path ? [from, to] : [to, from]
    if (here.boardPath !== placement.path || there.boardPath === placement.path) return []
    // Shifting by the rectangle's minimum puts its corner at 0: with minX at -40 the board is
    // placed at x = 40. The end is thus measured from that corner.
    const end = accessPoint(
      { placement: { ...placement, x: -rect.minX, y: -rect.minY, z, rotation }, features },
      here.ref,
    )
    const other = paths.indexOf(there.boardPath)
    // A 120 mm cable with 15 mm of slack may span 105 mm, plus the tolerance for rounding.
    return end ? { cable, other, ...end, longest: length - slack + FIT_SLACK } : []
  })
  // A port counts on the axis at right angles to its edge, so minX and maxX go with x. Only fixed
  // boards get a `place`, measured from the corner of the case's space.
  return {
    option,
    along: [
      {
        length: rect.maxX - rect.minX,
        before: rect.minX - wallRect.minX,
        behind: wallRect.maxX - rect.maxX,
        ports: fronts(false),
        ...(fixed && { place: placement.x - space.x + rect.minX }),
      },
      {
        length: rect.maxY - rect.minY,
        before: rect.minY - wallRect.minY,
        behind: wallRect.maxY - rect.maxY,
        ports: fronts(true),
        ...(fixed && { place: placement.y - space.y + rect.minY }),
      },
    ],
    cables,
  }
}

function portFront(
  port: LayoutPort,
  { board, rect, z }: LayoutOption,
  design: EnclosureDesign,
  spacing: Spacing,
): PortFront {
  const { edge, bounds, ref } = port
  // Depth is measured inwards on either side: a board edge at 50 and a port edge at 48 give 2 for
  // maxX. A port that sticks out gets a negative depth.
  const isFar = edge === 'maxX' || edge === 'maxY'
  const { min, max } = portVerticalBounds(design, port, z, board.features.thicknessMm)
  const isPinned = hasPinnedOpening(design, board.placement.path, ref)
  return {
    isFar,
    depth: isFar ? rect[edge] - bounds[edge] : bounds[edge] - rect[edge],
    widestGap: widestGap(port, design, spacing.margin),
    isMisplaced: spacing.fixedCase && !isPinned && !isInside(design, min, max),
  }
}

/** Whether an opening ends before the floor and the lid. */
function isInside({ space: { floor, height } }: EnclosureDesign, low: number, high: number): boolean {
  return low >= floor - FIT_SLACK && high <= floor + height + FIT_SLACK
}

/** Without those turns that can't be better than an earlier one, as nothing on the board tells them apart. */
function withoutTwins(board: Turned[]): Turned[] {
  // Rounded so that tiny differences from turning don't make equal sizes look different. Order
  // matters: 40 by 20 isn't 20 by 40.
  const sizes = ({ along }: Turned) => along.map(({ length }) => length.toFixed(6)).join()
  return board.filter((turned, index) => {
    const { option, cables } = turned
    // Ports and cables make turns differ even at equal size, so these are kept without a
    // comparison.
    if (option.ports.length > 0 || cables.length > 0) return true
    return board.findIndex((other) => sizes(other) === sizes(turned)) === index
  })
}
