import { placePoint } from '@orvenix/common/board-in-case'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import { chooseLidScrews } from '@orvenix/model/enclosure-lid-screws'
import type { CasePlan } from '../case/case-plan.ts'
import { BELOW_SCREW, THINNEST_POST } from '../case/supports.ts'
import { uncarried } from '../case/unsound.ts'
import { accessBoxes, roomBelow } from './design-plan.ts'
import { isRectangular } from './fit-features.ts'
import { clashes, type FitQuestion, issue, mm, type NamedRoom, type SeenBoard } from './issues.ts'

type Mount = EnclosureDesign['mounts'][number]

/** A board lies on at least this much around its hole. */
const LEAST_BEARING = 0.8

type Supports = Pick<CasePlan, 'posts' | 'rests'>

/** What carries and holds the boards, and the lid. */
export function supportIssues(question: FitQuestion, plan: Supports | undefined): EnclosureFitIssue[] {
  const { design, boards } = question
  const holders = new Map(design.holders?.map(({ boardPath, kind }) => [boardPath, kind]))
  return [
    ...design.mounts.flatMap((mount, index) => mountIssues(mount, `Post ${index + 1}`, question)),
    ...overlaps(design.mounts),
    ...boards.flatMap((board) => {
      if (holders.has(board.path)) return holderIssues(board, question, plan)
      const isHeld = (plan?.posts ?? design.mounts).some(({ x, y }) => isUnder(board, x, y))
      return isHeld
        ? []
        : [issue('review', 'mount-none', `${board.path}: no screw holds this board.`, board.rooms.slice(0, 1))]
    }),
    ...(plan
      ? boards.flatMap(({ path, placed, rooms }) =>
          uncarried(placed, plan).map((why) =>
            issue('error', 'holder-space', `${path}: ${why} Or take the board out of this case.`, rooms.slice(0, 1)),
          ),
        )
      : []),
    ...closureIssues(question),
  ]
}

const isUnder = ({ placed: { outline } }: SeenBoard, x: number, y: number) =>
  x > outline.minX && x < outline.maxX && y > outline.minY && y < outline.maxY

function mountIssues(mount: Mount, name: string, { design, boards, inner }: FitQuestion): EnclosureFitIssue[] {
  const { x, y, outer, diameter, height, boardPath, holeId } = mount
  const { floor } = design.space
  const [half, top] = [outer / 2, floor + height]
  const post: NamedRoom = {
    name,
    minX: x - half,
    minY: y - half,
    maxX: x + half,
    maxY: y + half,
    minZ: floor,
    maxZ: top,
  }
  const found: EnclosureFitIssue[] = []
  const say = (severity: 'error' | 'review', code: string, text: string, path = boardPath) =>
    found.push(issue(severity, code, path ? `${path}: ${text}` : text, [post]))

  if (x < inner.minX || x > inner.maxX || y < inner.minY || y > inner.maxY) {
    say('error', 'mount-bounds', `${name} stands outside the case.`)
  }
  if ((outer - diameter) / 2 < THINNEST_POST)
    say('review', 'mount-wall', `${name} has walls of less than ${THINNEST_POST} mm.`)
  const board = boards.find((one) => (boardPath ? one.path === boardPath : isUnder(one, x, y)))
  if (!board) return found
  const { placed, placement, fit, path } = board
  const hole = fit.holes.find((one) =>
    holeId ? one.id === holeId : Math.hypot(...distance(placePoint(placement, one.x, one.y), mount)) < 0.5,
  )
  if (!hole)
    say('error', 'mount-hole', `the hole above ${name} is gone. Link the posts to the board's holes again.`, path)
  else {
    const off = Math.hypot(...distance(placePoint(placement, hole.x, hole.y), mount))
    if (off > 0.3) say('error', 'mount-support', `${name} stands ${mm(off)} mm beside its hole.`, path)
    if (outer < hole.diameterMm + 2 * LEAST_BEARING) {
      say(
        'review',
        'mount-bearing',
        `${name} carries hardly anything around its hole of ${mm(hole.diameterMm)} mm.`,
        path,
      )
    }
    found.push(...screwIssues(mount, hole.diameterMm, { name, path, post, board }))
  }
  if (top > placed.z + 0.05)
    say('error', 'mount-height', `${name} is ${mm(top - placed.z)} mm too tall for the board.`, path)
  else if (top < placed.z - 0.3) {
    say('review', 'mount-support', `${name} ends ${mm(placed.z - top)} mm below the board.`, path)
  }
  const free = roomBelow([x, y], [placed])
  if (free < diameter / 2) {
    say(
      'error',
      'mount-collision',
      `something is soldered where ${name} stands. Take this post away or move the part.`,
      path,
    )
  }
  const others = boards.flatMap((other) => (other === board ? [] : other.rooms))
  const { pair } = clashes([post], others, 0)
  if (pair) say('error', 'mount-collision', `${pair} take the same room.`, path)
  return found
}

const distance = (a: { x: number; y: number }, b: { x: number; y: number }): [number, number] => [a.x - b.x, a.y - b.y]

function screwIssues(
  mount: Mount,
  hole: number,
  { name, path, post, board }: { name: string; path: string; post: NamedRoom; board: SeenBoard },
): EnclosureFitIssue[] {
  const { screwDiameter, screwLength, headDiameter, headHeight, diameter, height } = mount
  const found: EnclosureFitIssue[] = []
  const say = (severity: 'error' | 'review', code: string, text: string) =>
    found.push(issue(severity, code, `${path}: ${text}`, [post]))
  const thickness = board.placed.thicknessMm
  if (screwDiameter === undefined && headDiameter === undefined) {
    say('review', 'screw-head-unknown', `the screw of ${name} has no size yet.`)
  }
  if (screwDiameter !== undefined) {
    if (screwDiameter > hole)
      say('error', 'screw-shaft', `the screw of ${name} doesn't pass its hole of ${mm(hole)} mm.`)
    if (diameter >= screwDiameter) {
      say(
        'review',
        'screw-engagement',
        `${name} has a hole of ${mm(diameter)} mm, in which a screw of ${mm(screwDiameter)} mm finds no hold.`,
      )
    }
  }
  if (screwLength !== undefined && (screwLength <= thickness + 1 || screwLength > thickness + height + 0.8)) {
    say(
      'error',
      'screw-length',
      `a screw of ${mm(screwLength)} mm is too ${screwLength > thickness + 1 ? 'long' : 'short'} for ${name}.`,
    )
  }
  if (headDiameter !== undefined) {
    if (headDiameter <= hole)
      say('error', 'screw-head-size', `the screw of ${name} slips through its hole of ${mm(hole)} mm.`)
    const top = board.placed.z + thickness
    const half = headDiameter / 2
    const [x, y] = [mount.x, mount.y]
    const head: NamedRoom = {
      name: `The screw's head on ${name}`,
      minX: x - half,
      minY: y - half,
      maxX: x + half,
      maxY: y + half,
      minZ: top,
      maxZ: top + (headHeight ?? 2),
    }
    const { pair } = clashes([head], board.rooms.slice(1), 0)
    if (pair) say('error', 'screw-head-clearance', `${pair} take the same room.`)
  }
  return found
}

function overlaps(mounts: Mount[]): EnclosureFitIssue[] {
  const messages = mounts.flatMap((one, index) =>
    mounts.slice(index + 1).flatMap((other, next) => {
      const isClose = Math.hypot(...distance(one, other)) < (one.outer + other.outer) / 2 - 1e-3
      return isClose ? [`Posts ${index + 1} and ${index + next + 2} stand in each other.`] : []
    }),
  )
  return messages.slice(0, 3).map((message) => issue('review', 'mount-overlap', message))
}

/** Holders are pillars below the board's corners, and what the lid presses on them. */
function holderIssues(board: SeenBoard, { design }: FitQuestion, plan: Supports | undefined): EnclosureFitIssue[] {
  const { path, placed, features, rooms } = board
  const at = rooms.slice(0, 1)
  if (design.mode === 'imported') {
    const message = `${path}: holders need a lid that is made for them, and your case has its own. Choose screw posts.`
    return [issue('error', 'holder-closure', message, at)]
  }
  const held = plan?.rests.filter(
    ({ hold, minX, minY }) => hold === placed.z + placed.thicknessMm && isUnder(board, minX, minY),
  )
  return [
    ...(isRectangular(features)
      ? []
      : [issue('error', 'holder-outline', `${path}: only rectangular boards can be held by their edges.`, at)]),
    ...(design.closure?.kind === 'screws'
      ? []
      : [issue('error', 'holder-closure', `${path}: holders need a lid with screws, which presses on them.`, at)]),
    ...(held && held.length < 3
      ? [issue('error', 'holder-collision', `${path}: parts leave no room for holders at three corners.`, at)]
      : []),
    ...(design.fitAllowance
      ? []
      : [
          issue(
            'review',
            'holder-tolerance',
            `${path}: allow for small sizing differences, so that the board goes in.`,
            at,
          ),
        ]),
  ]
}

function closureIssues({ design, boards }: FitQuestion): EnclosureFitIssue[] {
  const { closure, space } = design
  if (closure?.kind !== 'screws' || design.mode === 'imported') return []
  const { screwDiameter, screwLength, pilotDiameter, clearanceDiameter, bossDiameter } = closure
  const found: EnclosureFitIssue[] = []
  const deepest = space.floor + space.height + space.lid - BELOW_SCREW
  if (screwLength < space.lid + 3 || screwLength > deepest) {
    found.push(
      issue('error', 'closure-length', `Lid screws have to be ${mm(space.lid + 3)} to ${mm(deepest)} mm long.`),
    )
  }
  if (pilotDiameter >= screwDiameter || clearanceDiameter <= screwDiameter || bossDiameter < clearanceDiameter + 2) {
    found.push(
      issue(
        'error',
        'closure-size',
        'A lid screw cuts into a narrower hole, passes a wider one, and needs a post that is 2 mm wider than that.',
      ),
    )
  }
  const { points, conflicts } = chooseLidScrews(design, accessBoxes(design, boards))
  if (points.length > 0 && conflicts > 0) {
    found.push(issue('error', 'hardware-access', 'The posts of the lid screws stand in the way of a port or obstacle.'))
  }
  return found
}
