import type { Box } from '@orvenix/common/polygons'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { Manifold, Vec3 } from 'manifold-3d'
import type { Builder } from '../case/case-solids.ts'
import { type Post, type Rest, restsFor } from '../case/supports.ts'
import { uncarried } from '../case/unsound.ts'
import type { CaseRoom } from './case-room.ts'
import { connectorBehind, openingsOf, postsOf } from './design-plan.ts'
import { type FitQuestion, issue, mm } from './issues.ts'

/** What is thicker is no wall any more. */
const THICKEST_WALL = 12
/** How far ribs may stand out of a wall. */
const RIB = 2
/** How deep posts reach into the floor on which they stand, so that both become one. */
const ROOTED = 0.3
/** How far the holes of posts may reach into the floor, and what has to stay of it. */
const [DRILLED, LEAST_FLOOR] = [0.8, 1.2]
/** In cubic millimetres: what falls off when a wall is cut. */
const SPLINTER = 10

export interface EditedCase {
  solid: Manifold
  /** What carries the boards, whether it was there before or not. */
  posts: Post[]
  rests: Rest[]
  /** How much was added and cut. */
  added: { openings: number; posts: number; pillars: number }
  issues: EnclosureFitIssue[]
}

/** Gives somebody's own case the openings and posts of a design. What it has already stays as it is. */
export function editCase(build: Builder, whole: Manifold, question: FitQuestion, room: CaseRoom): EditedCase {
  const { cuts, issues } = openingCuts(build, whole, question, room)
  const posts = postsOf(
    question.design,
    question.boards.map(({ placed }) => placed),
  )
  const isThere = posts.map((post) => carriesAlready(build, whole, post))
  const added = posts.flatMap((post, index) => {
    if (isThere[index]) return []
    const floor = floorBelow(whole, [post.x, post.y, post.top])
    if (floor) return { post, floor }
    issues.push(issue('error', 'mount-support', `Post ${index + 1} has nothing below it on which it could stand.`))
    return []
  })
  const { rests, pillars } = restsIn(build, whole, question, posts)
  const bodies = [
    ...added.map(({ post: { x, y, diameter, top }, floor }) =>
      build.rod([x, y, floor.top - ROOTED], diameter, top - floor.top + ROOTED),
    ),
    ...pillars.map(({ rest, floor }) => build.block(rest, floor.top - ROOTED, rest.top)),
  ]
  const holes = added.map(({ post: { x, y, hole, top }, floor }) => {
    const end = floor.top - Math.max(0, Math.min(DRILLED, floor.thickness - LEAST_FLOOR))
    return build.rod([x, y, end], hole, top - end + 1)
  })
  const open = cuts.length > 0 ? withoutSplinters(build, build.without(whole, cuts)) : whole
  const solid = bodies.length > 0 ? build.without(build.joined([open, ...bodies]), holes) : open
  return {
    solid,
    posts,
    rests,
    added: { openings: cuts.length, posts: added.length, pillars: pillars.length },
    issues,
  }
}

/** Openings go through all that lies between what is behind them and the outside. */
function openingCuts(build: Builder, whole: Manifold, { design, boards, inner }: FitQuestion, room: CaseRoom) {
  const { min, max } = whole.boundingBox()
  const outer: Box = { minX: min[0], minY: min[1], maxX: max[0], maxY: max[1] }
  const issues: EnclosureFitIssue[] = []
  const cuts = openingsOf(design, boards, inner).flatMap((opening, index): Manifold[] => {
    const { ref, edge, from, to, low } = opening
    // What reaches into a wall only gets there from above.
    const toRim = opening.toRim && room.isOpen
    const high = toRim ? max[2] + 1 : opening.high
    const depth = Math.abs(outer[edge] - inner[edge]) + 1
    if (high <= low || to <= from) return []
    const connector = connectorBehind(design.openings[index]!, boards)
    const gap = connector?.edge === edge ? Math.abs(connector.way[edge] - inner[edge]) : 0
    const start = Math.min(THICKEST_WALL, Math.max(RIB, gap))
    const cut = build.inWall(inner, edge, build.opening({ ...opening, toRim }, high), [-start, depth])
    const removed = build.common(whole, cut).volume()
    const thickness = (removed / cut.volume()) * (depth + start)
    if (thickness <= THICKEST_WALL) return removed > 0 ? [cut] : []
    const message = `The opening ${ref} wasn't cut: ${mm(thickness)} mm of material lie there, which is no wall.`
    issues.push(issue('error', 'opening-bounds', message))
    return []
  })
  return { cuts, issues }
}

function withoutSplinters(build: Builder, solid: Manifold): Manifold {
  const pieces = build.pieces(solid)
  // Hollows within the material are pieces of their own, less than nothing.
  const splinters = pieces.filter((piece) => Math.abs(piece.volume()) < SPLINTER)
  return splinters.length > 0 && splinters.length < pieces.length ? build.without(solid, splinters) : solid
}

/** Whether the case has a post of its own there, whose hole suits the owner's screw. */
function carriesAlready(build: Builder, whole: Manifold, { x, y, hole, diameter, top }: Post): boolean {
  const [low, height] = [top - 0.5, 0.3]
  const ring = build.without(build.rod([x, y, low], diameter, height), [build.rod([x, y, low - 1], hole, height + 2)])
  return build.common(whole, ring).volume() > ring.volume() / 2
}

/** The next floor below a place, and how thick it is. */
function floorBelow(whole: Manifold, [x, y, z]: Vec3): { top: number; thickness: number } | undefined {
  const hits = whole.rayCast([x, y, z], [x, y, whole.boundingBox().min[2] - 1])
  const first = hits.findIndex(({ crossing }) => crossing > 0)
  const [top, bottom] = hits.slice(first, first + 2).map(({ position }) => position[2])
  return first < 0 || top === undefined || bottom === undefined ? undefined : { top, thickness: top - bottom }
}

/** What carries the boards besides posts. Those that would tip get pillars. */
function restsIn(build: Builder, whole: Manifold, { boards }: FitQuestion, posts: Post[]) {
  const all = boards.map(({ placed }) => placed)
  const pillars: { rest: Rest; floor: { top: number } }[] = []
  const rests = all.flatMap((board) => {
    const own = build.islands(whole, board.z - 0.2, board.loops).map((box): Rest => ({ ...box, top: board.z }))
    if (uncarried(board, { posts, rests: own }).length === 0) return own
    const carried = [
      ...posts,
      ...own.map(({ minX, minY, maxX, maxY }) => ({ x: (minX + maxX) / 2, y: (minY + maxY) / 2 })),
    ]
    const more = restsFor(board, carried, all).flatMap(({ hold: _hold, ...rest }) => {
      const floor = floorBelow(whole, [(rest.minX + rest.maxX) / 2, (rest.minY + rest.maxY) / 2, board.z])
      return floor ? { rest, floor } : []
    })
    pillars.push(...more)
    return [...own, ...more.map(({ rest }) => rest)]
  })
  return { rests, pillars }
}
