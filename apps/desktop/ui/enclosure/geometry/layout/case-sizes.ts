/*
 * Lists the inner sizes in which a layout is tried: the current one, then boards above each other,
 * in a row or in a column, then the interior limits, then sizes around the boards' total area.
 * Each goes through enclosureHardwareDimensions together with the widest opening or plug, and
 * repeated sizes are dropped. A fixed case skips all of this and keeps its one size.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { enclosureHardwareDimensions, enclosureInteriorLimits } from '@orvenix/model/enclosure-lid-screws'
import { enclosureOpeningClearance, portAccessOf } from '@orvenix/model/enclosure-ports'
import type { LayoutOption } from './layout-records.ts'
import { type Spacing, wholeMillimetres } from './spacing.ts'

export type CaseSize = [width: number, depth: number]

const AREA_STEPS = 15
const DEPTHS = [1.05, 1.2, 1.4, 1.65, 2]

/** The sizes inside that are tried, the first ones first. `boards` holds the ways to turn each board. */
export function caseSizes(design: EnclosureDesign, boards: LayoutOption[][], spacing: Spacing): CaseSize[] {
  const current: CaseSize = [design.space.width, design.space.depth]
  if (spacing.fixedCase) return [current]
  const sizes = [
    current,
    ...rowsAndColumns(boards, spacing),
    ...enclosureInteriorLimits(design),
    ...sizesByArea(boards, spacing),
  ]
  const widest = widestAccess(design, boards)
  const withLugs = sizes.flatMap(([width, depth]) => enclosureHardwareDimensions(design, width, depth, widest))
  // Arrays are matched by their joined text. A Map keeps the first place of a key, so on the
  // reversed list a repeated size keeps its last place: A, B, A becomes B, A.
  return [...new Map(withLugs.toReversed().map((size) => [size.join(), size])).values()].toReversed()
}

const sizeOf = ({ wallRect: { minX, minY, maxX, maxY } }: LayoutOption): CaseSize => [maxX - minX, maxY - minY]

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/** For all boards above each other, in one row and in one column, unturned and turned by a quarter. */
function rowsAndColumns(boards: LayoutOption[][], { boardGap, margin }: Spacing): CaseSize[] {
  return [0, 90].flatMap((rotation) => {
    const turned = boards.flatMap((board) => board.filter((option) => option.rotation === rotation).map(sizeOf))
    const [widths, depths] = [turned.map(([width]) => width), turned.map(([, depth]) => depth)]
    const inOne = (lengths: number[]) => wholeMillimetres(Math.max(...lengths) + 2 * margin)
    // Boards 40 and 30 wide with a gap of 3 and a margin of 1 come to 70 + 3 + 2 = 75.
    const inLine = (lengths: number[]) => wholeMillimetres(sum(lengths) + boardGap * (lengths.length - 1) + 2 * margin)
    return [
      [inOne(widths), inOne(depths)],
      [inLine(widths), inOne(depths)],
      [inOne(widths), inLine(depths)],
    ] satisfies CaseSize[]
  })
}

function sizesByArea(boards: LayoutOption[][], { boardGap, margin }: Spacing): CaseSize[] {
  const area = sum(
    boards.flatMap(([first]) => {
      if (!first) return 0
      const [width, depth] = sizeOf(first)
      return (width + boardGap) * (depth + boardGap)
    }),
  )
  // A quarter turn swaps the sides, so a free board of 40 by 20 counts with 20. The greatest of
  // these, plus both margins, is the least that either side of the case may have.
  const longest = Math.max(...boards.map((board) => Math.min(...board.map((option) => sizeOf(option)[0])))) + 2 * margin
  return Array.from({ length: AREA_STEPS }, (_, step) => {
    // The factors run from 0.65 to 1.91 times the square root of the area; with five depths for
    // each width that makes 75 sizes before repeats are dropped.
    const width = wholeMillimetres(Math.max(longest, Math.sqrt(area) * (0.65 + 0.09 * step)))
    return DEPTHS.map((depth): CaseSize => [width, wholeMillimetres(Math.max((area / width) * depth, longest))])
  }).flat()
}

/** Of all openings and plugs, as lugs have to find room beside them. */
function widestAccess(design: EnclosureDesign, boards: LayoutOption[][]): number {
  // The first option of each board will do, as turning leaves aperture widths alone. Without ports
  // the result is 0.
  const clearance = enclosureOpeningClearance(design)
  return Math.max(
    0,
    ...boards.flatMap(([first]) =>
      (first?.ports ?? []).flatMap(({ ref, aperture }) => [
        aperture.width + 2 * clearance,
        portAccessOf(design, first!.board.placement.path, ref)?.plug?.width ?? 0,
      ]),
    ),
  )
}
