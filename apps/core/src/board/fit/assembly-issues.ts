/*
 * Reports what keeps boards, lid and screwdrivers from moving straight down to their places. Each
 * part's box is stretched into a column, up to just above the base or down to z 0, and the columns
 * are held against the case, the lid, the obstacles and the other boards. Findings for boards and
 * screws come back in one list; if there are none, a single note says that only boxes were
 * compared.
 */
import { distanceToBox } from '@orvenix/common/polygons'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { Builder, CaseSolids } from '../case/case-solids.ts'
import { listed } from '../case/case-warnings.ts'
import { roomsInMaterial } from '../case/rooms-in-material.ts'
import type { Post } from '../case/supports.ts'
import { clashes, type FitQuestion, issue, type NamedRoom, roomOf, type SeenBoard } from './issues.ts'

/** Around the middle of a screw, for the screwdriver; heads may be wider. */
const SCREWDRIVER = 6
/** How high a screw's head stands above its board. What is lower lies beside the head, not beside the screwdriver. */
const HEAD = 2

/**
 * Whether the boards go straight down into their case, then the lid, and a screwdriver gets to the screws of the boards. What
 * moves straight takes all the room above or below itself on its way.
 */
export function assemblyIssues(
  build: Builder,
  { base, lid }: Pick<CaseSolids, 'base'> & Partial<CaseSolids>,
  question: FitQuestion,
  posts: Pick<Post, 'x' | 'y'>[],
): EnclosureFitIssue[] {
  const { design, boards } = question
  const end = base.boundingBox().max[2] + 1
  const obstacles = design.obstacles.map(roomOf)
  // A box that already stands higher than the base gets a column without height, since the larger
  // value keeps maxZ from falling below minZ.
  const above = (room: NamedRoom): NamedRoom => ({ ...room, minZ: room.maxZ, maxZ: Math.max(end, room.maxZ) })
  const below = (room: NamedRoom): NamedRoom => ({ ...room, minZ: 0, maxZ: room.minZ })
  // True if `board` can still be lowered once `other` lies in the case. Two boards lock each other
  // only if this fails both ways round.
  const passes = (board: SeenBoard, other: SeenBoard) =>
    clashes(board.rooms.map(above), other.rooms, 0).found.length === 0

  const found = boards.flatMap((board, index) => {
    const { path, rooms } = board
    const ways = rooms.map(above)
    const say = (what: string, at: NamedRoom[]) => {
      const names = listed(at.map(({ name }) => (name === 'Board' ? 'the board' : name)))
      // Looked up again by name, so that the issue marks the parts where they lie and not their
      // columns.
      const stuck = rooms.filter(({ name }) => at.some((one) => one.name === name))
      return issue('review', 'assembly-obstruction', `${path}: ${what} is in the way of ${names} from above.`, stuck)
    }
    const inCase = roomsInMaterial(build, base, ways)
    // One of two boards has to go in first.
    const locked = boards.slice(index + 1).filter((other) => !passes(board, other) && !passes(other, board))
    // The lid is tested where it ends up: whatever of it lies below a part must have come down
    // through that part.
    const underLid = lid ? roomsInMaterial(build, lid, rooms.map(below)) : []
    return [
      ...(inCase.length > 0 ? [say('the case', inCase)] : []),
      ...obstacles.flatMap((obstacle) => {
        const inWay = clashes(ways, [obstacle], 0).found
        return inWay.length > 0 ? [say(obstacle.name, inWay)] : []
      }),
      ...locked.map((other) => say(other.path, clashes(ways, other.rooms, 0).found)),
      ...(underLid.length > 0 ? [say('the edge of the lid', underLid)] : []),
      ...screwdriverIssues(build, base, board, { posts, obstacles, question }),
    ]
  })
  if (found.length > 0) return found
  const message = 'Boards, lid and screwdrivers were moved straight down: as boxes, they find nothing in their way.'
  return [issue('review', 'assembly-sampled', message)]
}

function screwdriverIssues(
  build: Builder,
  base: CaseSolids['base'],
  { path, placed, rooms }: SeenBoard,
  { posts, obstacles, question }: { posts: Pick<Post, 'x' | 'y'>[]; obstacles: NamedRoom[]; question: FitQuestion },
): EnclosureFitIssue[] {
  const end = base.boundingBox().max[2] + 1
  return placed.holes.flatMap(({ x, y, ref }) => {
    const isHere = (one: { x: number; y: number }) => Math.hypot(one.x - x, one.y - y) < 0.5
    const { headDiameter = 0, headHeight = HEAD } = question.design.mounts.find(isHere) ?? {}
    // Where the screwdriver starts. A board at z 5 that is 1.6 mm thick, with the usual head of 2
    // mm, gives 8.6.
    const top = placed.z + placed.thicknessMm + headHeight
    // Holes without a post are passed over, and so are heads that reach the end, where the rod
    // below would have no height.
    if (!posts.some(isHere) || end <= top) return []
    const wide = Math.max(SCREWDRIVER, headDiameter)
    const near = [...rooms.slice(1), ...obstacles].filter(
      (room) => room.maxZ > top && distanceToBox(room, x, y) < wide / 2,
    )
    // A rod that merely grazes the case isn't reported: more than one cubic millimetre has to
    // overlap.
    const isAtWall = build.common(base, build.rod([x, y, top], wide, end - top)).volume() > 1
    const names = [...near.map(({ name }) => name), ...(isAtWall ? ['the case'] : [])]
    if (names.length === 0) return []
    const screw = ref ? `the screw in ${ref}` : 'a screw'
    const message = `${path}: ${listed(names)} may keep a screwdriver of ${wide} mm from ${screw}.`
    const at = { name: ref ?? 'Screw', minX: x - wide / 2, minY: y - wide / 2, maxX: x + wide / 2, maxY: y + wide / 2 }
    return [issue('review', 'screw-tool-access', message, [{ ...at, minZ: top, maxZ: end }])]
  })
}
