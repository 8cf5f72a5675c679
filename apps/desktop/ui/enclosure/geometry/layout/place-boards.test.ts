/*
 * Compares BoardPlacer with a plain exhaustive search on 40 generated projects. Each seed gives a
 * design and three boards, whose options go to both searches; boards are placed in turn, and each
 * takes the cheapest allowed place among its candidates. Both must agree on x, y and rotation, or
 * both find no layout. A change to the placer's costs, limits or order of candidates therefore
 * needs its counterpart in the reference search.
 */
import { overlap, shift } from '@orvenix/common/board-in-case'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { cableAssessments } from '@orvenix/model/enclosure-cables'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { chooseLidScrews } from '@orvenix/model/enclosure-lid-screws'
import { enclosureOpeningBounds } from '@orvenix/model/enclosure-ports'
import { expect, test } from 'vitest'
import { defaultEnclosureDesign } from '../default-design.ts'
import { selectEnclosureBoards } from '../design-boards.ts'
import { options } from './board-options.ts'
import type { LayoutOption, PlacedBoard } from './layout-records.ts'
import { BoardPlacer } from './place-boards.ts'
import { caseHeight, inCase, placementOpenings, reachesWall, wallGap } from './placed-boards.ts'
import { type Spacing, spacingFor } from './spacing.ts'

/** Tries every place of every board, one after another, and keeps the first of the best. */
function placeOneByOne(
  design: EnclosureDesign,
  boards: LayoutOption[][],
  spacing: Spacing,
  width: number,
  depth: number,
) {
  const { boardGap, margin, clearance, fixedCase } = spacing
  const { space, obstacles, closure } = design
  const isScrewed = closure?.kind === 'screws'
  const placed: PlacedBoard[] = []
  for (const board of boards) {
    let best: { cost: number; one: PlacedBoard } | undefined
    for (const option of board) {
      const { rect, wallRect, fixed, ports, obstacleRegions } = option
      const placesAlong = (from: 'minX' | 'minY', to: 'maxX' | 'maxY', size: number, corner: number) => {
        const length = rect[to] - rect[from]
        // A fixed board has a single candidate. Its placement counts from the design's origin, so
        // the corner of the inside is taken off.
        if (fixed) return [option.board.placement[from === 'minX' ? 'x' : 'y'] - corner + rect[from]]
        // The wall room, not the board, is put against the margin: with `rect` from 0, `wallRect`
        // from -3.4 and a margin of 1, the board starts at 4.4. Then come the far side, the middle
        // in a screwed case, and both sides of each earlier board and of each obstacle.
        return [
          margin + rect[from] - wallRect[from],
          size - margin - length - wallRect[to] + rect[to],
          ...(isScrewed ? [(size - length) / 2] : []),
          ...placed.flatMap(({ world }) => [world[to] + boardGap, world[from] - length - boardGap]),
          ...obstacles.flatMap((box) => {
            const start = (from === 'minX' ? box.x : box.y) - corner
            const end = start + (from === 'minX' ? box.width : box.depth)
            return [start - length - margin - 1e-3, end + margin + 1e-3]
          }),
        ]
      }
      for (const left of placesAlong('minX', 'maxX', width, space.x)) {
        for (const front of placesAlong('minY', 'maxY', depth, space.y)) {
          const [x, y] = [left - rect.minX, front - rect.minY]
          const one = { ...option, x, y, world: shift(rect, x, y) }
          const wall = shift(wallRect, x, y)
          const inside = { minX: margin, minY: margin, maxX: width - margin, maxY: depth - margin }
          // Candidates that lie exactly at the margin come from sums of fractions, so a little
          // rounding is let through.
          if (wall.minX < inside.minX - 1e-5 || wall.minY < inside.minY - 1e-5) continue
          if (wall.maxX > inside.maxX + 1e-5 || wall.maxY > inside.maxY + 1e-5) continue
          if (placed.some(({ world }) => overlap(one.world, world, boardGap))) continue
          const hits = obstacleRegions.some((region) =>
            obstacles.some((box) => {
              const plan = { minX: box.x, minY: box.y, maxX: box.x + box.width, maxY: box.y + box.depth }
              // Heights that are `clearance` apart settle it; only otherwise must the plans be
              // apart too. With a clearance of 0.5, a fan from 4 to 14 doesn't hinder a region
              // that starts at 14.5.
              const isBeside = region.minZ >= box.z + box.height + clearance || region.maxZ <= box.z - clearance
              return !isBeside && overlap(shift(region, x, y), shift(plan, -space.x, -space.y), clearance)
            }),
          )
          if (hits) continue
          const all = [...placed, one]
          // A cable that still lacks an end is left out, so its length starts to count once both
          // of its boards are placed.
          const cables = cableAssessments(
            design,
            all.map((other) => inCase(other, design)),
          ).filter(({ a, b }) => a && b)
          if (cables.some(({ reachable }) => !reachable)) continue
          const missed = ports.filter((port) => !reachesWall(port, one, width, depth, margin, design)).length
          const gaps = ports.reduce((sum, port) => sum + wallGap(port, one, width, depth), 0)
          const length = cables.reduce((sum, { distance }) => sum + (distance ?? 0), 0)
          // A missed port weighs as much as 10 metres of gap. Among places alike in ports and
          // cables the front one wins, then the left one: at a width of 110, front 10 and left 5
          // cost 1105, about as much as 1.1 mm of gap.
          const cost = missed * 1e7 + gaps * 1e3 + length * 100 + front * width + left
          // Equal costs keep the earlier candidate, which makes the order of options and
          // candidates part of the result.
          if (best && cost >= best.cost - 1e-6) continue
          const { openings } = placementOpenings(design, all, width, depth, margin)
          const height = caseHeight(design, all, fixedCase, margin)
          const filled = { ...design, openings, space: { ...space, width, depth, height } }
          const access = [...enclosureOpeningBounds(filled), ...obstacles]
          // Judged with the openings and height that the case would have with this board. A place
          // with conflicts never becomes the best, so a dearer one can still be taken.
          if (isScrewed && chooseLidScrews(filled, access).conflicts > 0) continue
          best = { cost, one }
        }
      }
    }
    // Earlier boards aren't moved to make room, so one board without a place ends the search.
    if (!best) return undefined
    placed.push(best.one)
  }
  return placed
}

/** Numbers that look like chance and are always the same. */
function numbers(seed: number) {
  // The product stays below 2 to the power of 53 and is therefore exact. A seed of 0 would give
  // nothing but zeros; from seed 1, the first call with 60 gives 48271 % 60 = 31.
  let state = seed
  return (below: number) => (state = (state * 48_271) % 2_147_483_647) % below
}

function project(seed: number): [EnclosureDesign, EnclosureBoardInput[]] {
  const next = numbers(seed)
  const paths = ['a', 'b', 'c'].map((name) => `${name}.kicad_pcb`)
  const end = (index: number) => ({ boardPath: paths[index]!, ref: 'J2' })
  const chosen = selectEnclosureBoards(defaultEnclosureDesign(null), paths)
  // The fan draws its numbers even if it is left out afterwards. Each call of `next` moves the
  // sequence on, so adding or moving one changes the rest of every project.
  const fan = { name: 'Fan', x: 20 + next(60), y: 20 + next(40), z: 2 + next(8), width: 20, depth: 10, height: 10 }
  const screws = { screwDiameter: 3, screwLength: 12, pilotDiameter: 2.5, clearanceDiameter: 3.4, bossDiameter: 8 }
  const design: EnclosureDesign = {
    ...chosen,
    space: { ...chosen.space, height: 40 },
    boards: chosen.boards.map((board, index) =>
      index === 0 && next(3) === 0 ? { ...board, x: 5, y: 9, locked: true } : board,
    ),
    obstacles: next(2) ? [fan] : [],
    ...(next(2) && { closure: { kind: 'screws', ...screws } }),
    ...(next(2) && { connections: [{ id: '1', from: end(0), to: end(2), length: 60 + next(60), slack: 10 }] }),
  }
  const inputs = design.boards.map((placement): EnclosureBoardInput => {
    const [width, height] = [20 + next(30), 15 + next(30)]
    const edge = (['minX', 'maxX', 'minY', 'maxY'] as const)[next(4)]!
    // Puts the 8 mm socket flush with its edge: on maxX of a board 30 wide its centre is at 26 and
    // its bounds end at 30.
    const [x, y] = [edge === 'maxX' ? width - 4 : 4, edge === 'maxY' ? height - 4 : 4]
    const bounds = { minX: x - 4, minY: y - 4, maxX: x + 4, maxY: y + 4 }
    const usb = { ref: 'J1', footprint: 'USB_C', x, y, edge, widthMm: 8, heightMm: 3, bounds }
    const cable = { ref: 'J2', x: width / 2, y: height / 2, edge, widthMm: 4, heightMm: 6 }
    const outline = { minX: 0, minY: 0, maxX: width, maxY: height, widthMm: width, heightMm: height }
    const connectors = next(4) ? [usb, cable] : [cable]
    return { placement, features: { pcbRevision: '', thicknessMm: 1.6, outline, holes: [], connectors } }
  })
  return [design, inputs]
}

test('boards go to the places that are found by trying all of them', () => {
  let found = 0
  for (let seed = 1; seed <= 40; seed++) {
    const [design, inputs] = project(seed)
    const spacing = spacingFor(design, 'compact')
    const boards = inputs.map((input) => options(design, input, spacing.margin, spacing.fixedCase))
    const placed = new BoardPlacer(design, boards, spacing).place([0, 1, 2], 110, 80)
    const expected = placeOneByOne(design, boards, spacing, 110, 80)
    // Rounding hides differences from the order of adding, and `+ 0` turns -0 into 0, which
    // toEqual would tell apart.
    const placeOf = ({ x, y, rotation }: PlacedBoard) =>
      [x, y, rotation].map((value) => Math.round(value * 1e4) / 1e4 + 0)
    // The seed is on both sides so that a failure shows which project it was.
    expect([seed, placed?.map(placeOf)]).toEqual([seed, expected?.map(placeOf)])
    if (placed) found++
  }
  // Two searches that find nothing agree as well, so more than half of the projects must have a
  // layout for the comparison to mean something.
  expect(found).toBeGreaterThan(20)
})
