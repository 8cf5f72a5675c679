/*
 * Sorts boards into several orders for placing them, each a list of numbers into the given array.
 * Fixed boards come first in every order; the others follow by ports, area, cables or a shifted
 * ranking of their paths. The path settles what is still equal, so the result doesn't hang on the
 * order of the input.
 */
import { compareTexts } from '@orvenix/common/collate'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { LayoutOption } from './layout-records.ts'

/**
 * Reached with nine boards, as 3 + 9 = 12.
 */
const MOST_ORDERS = 12

/** The orders in which boards are placed, as their numbers. With few boards some of them are alike. */
export function boardOrders({ connections = [] }: EnclosureDesign, boards: LayoutOption[][]): number[][] {
  const entries = boards.flatMap(([first], index) => {
    if (!first) return []
    const { rect, ports, fixed, board } = first
    const { path } = board.placement
    return {
      index,
      path,
      fixed,
      ports: ports.length,
      area: (rect.maxX - rect.minX) * (rect.maxY - rect.minY),
      cables: connections.filter(({ from, to }) => from.boardPath === path || to.boardPath === path).length,
    }
  })
  type Entry = (typeof entries)[number]
  const ranked = entries.map(({ path }) => path).toSorted(compareTexts)
  const count = entries.length

  /** From the fourth on, each order begins with another board. */
  const turn = ({ path }: Entry, order: number) => (ranked.indexOf(path) + order - 4) % count
  // A difference of 0 passes on to the next rule. With paths a to d, order 5 adds 1 to each rank,
  // so d goes from 3 round to 0 and leads the movable boards.
  const compare = (order: number) => (a: Entry, b: Entry) =>
    Number(b.fixed) - Number(a.fixed) ||
    (order === 3 ? b.cables - a.cables : 0) ||
    (order >= 4 ? turn(a, order) - turn(b, order) : 0) ||
    b.ports - a.ports ||
    (order === 1 ? a.area - b.area : b.area - a.area) ||
    compareTexts(a.path, b.path)

  return Array.from({ length: Math.min(MOST_ORDERS, 3 + count) }, (_, order) => {
    const sorted = entries.toSorted(compare(order))
    const movable = sorted.filter(({ fixed }) => !fixed)
    // Only movable boards are reversed, so that the fixed ones stay in front.
    if (order === 2) movable.reverse()
    return [...sorted.filter(({ fixed }) => fixed), ...movable].map(({ index }) => index)
  })
}
