import { FIT_SLACK } from '@orvenix/common/board-in-case'
import { type EnclosureDesign, matingAllowance, type MechanicalBox } from './enclosure.ts'

// A lid may be held by four screws. They go into lugs, which stand on the outside of the walls from the floor to the lid, and
// so need room of their own. Designs don't hold the lugs' places: they follow from the case and what is plugged into it.

/** How far a lug reaches into its wall. */
const LUG_OVERLAP = 0.8
/** From the corner of the inside to the edge of a lug; twice that lies between two lugs. */
const LUG_MARGIN = 1
/** How many places are tried, from the corners to the middle of a wall. */
const LUG_STEPS = 8

type Closure = NonNullable<EnclosureDesign['closure']>
type Case = Pick<EnclosureDesign, 'space' | 'closure' | 'layoutLimit' | 'fitAllowance'>

/** The centres of four lugs, two on each of two opposite walls. */
export type LugSet = [x: number, y: number][]

interface Corner {
  x: number
  y: number
  z?: number
}

/** Something that belongs to the case and may stand out of its shell. */
export interface HardwareBox {
  min: Corner
  max: Corner
}

interface Size {
  width: number
  depth: number
}

/** The case from outside. */
export interface EnclosureFootprint extends Size {
  minX: number
  minY: number
  maxX: number
  maxY: number
  height: number
}

/** The shortest wall, measured inside, that has room for two lugs. */
export const minimumLugSpan = (diameter: number): number => 2 * diameter + 4 * LUG_MARGIN

/** By how much a lug makes the case wider. */
const lugOverhang = ({ bossDiameter }: Closure) => bossDiameter - LUG_OVERLAP

const screwed = ({ closure }: Case): Closure | undefined => (closure?.kind === 'screws' ? closure : undefined)

const lugRadius = ({ closure }: Case): number => (closure ? closure.bossDiameter / 2 : 0)

/** All places that lugs may take: first those on the left and right walls, from the corners to the middle. */
export function lidScrewCandidates(design: Case): LugSet[] {
  const closure = screwed(design)
  if (!closure) return []
  const { x, y, width, depth, wall } = design.space
  const radius = closure.bossDiameter / 2
  const out = wall + radius - LUG_OVERLAP
  const offsets = (length: number) => {
    if (length < minimumLugSpan(closure.bossDiameter)) return []
    const way = length / 2 - 2 * radius - 2 * LUG_MARGIN
    return Array.from({ length: LUG_STEPS + 1 }, (_, step) => radius + LUG_MARGIN + (way * step) / LUG_STEPS)
  }
  const [left, right, front, back] = [x - out, x + width + out, y - out, y + depth + out]
  return [
    ...offsets(depth).map((offset): LugSet => {
      const [near, far] = [y + offset, y + depth - offset]
      return [
        [left, near],
        [left, far],
        [right, near],
        [right, far],
      ]
    }),
    ...offsets(width).map((offset): LugSet => {
      const [near, far] = [x + offset, x + width - offset]
      return [
        [near, front],
        [far, front],
        [near, back],
        [far, back],
      ]
    }),
  ]
}

export function enclosureFootprint({ space }: Case, hardware: readonly HardwareBox[] = []): EnclosureFootprint {
  const { x, y, width, depth, wall, floor, height, lid } = space
  const minX = Math.min(x - wall, ...hardware.map(({ min }) => min.x))
  const minY = Math.min(y - wall, ...hardware.map(({ min }) => min.y))
  const maxX = Math.max(x + width + wall, ...hardware.map(({ max }) => max.x))
  const maxY = Math.max(y + depth + wall, ...hardware.map(({ max }) => max.y))
  const top = Math.max(floor + height + lid, ...hardware.map(({ max }) => max.z ?? 0))
  const bottom = Math.min(0, ...hardware.map(({ min }) => min.z ?? 0))
  return { minX, minY, maxX, maxY, width: maxX - minX, depth: maxY - minY, height: top - bottom }
}

export function lidScrewFootprint(design: Case, points: LugSet): EnclosureFootprint {
  const radius = lugRadius(design)
  return enclosureFootprint(
    design,
    points.map(([x, y]) => ({ min: { x: x - radius, y: y - radius }, max: { x: x + radius, y: y + radius } })),
  )
}

/** Whether something of this size can be printed. */
export function fitsEnclosureSizeLimit({ layoutLimit }: Pick<Case, 'layoutLimit'>, { width, depth }: Size): boolean {
  return !layoutLimit || (width <= layoutLimit.width + FIT_SLACK && depth <= layoutLimit.depth + FIT_SLACK)
}

/** Whether the whole case can be printed. One with a screwed lid has to have room for its lugs in any case. */
export function enclosureFitsSizeLimit(design: Case): boolean {
  if (!screwed(design)) return fitsEnclosureSizeLimit(design, enclosureFootprint(design))
  return lidScrewCandidates(design).some((points) => fitsEnclosureSizeLimit(design, lidScrewFootprint(design, points)))
}

/**
 * The places for the lugs that are least in the way of `access`: openings, plugs and obstacles. Without room for any lugs the
 * number of conflicts is infinite.
 */
export function chooseLidScrews(
  design: Case,
  access: readonly Omit<MechanicalBox, 'name'>[],
): { points: LugSet; conflicts: number } {
  const all = lidScrewCandidates(design)
  const printable = all.filter((points) => fitsEnclosureSizeLimit(design, lidScrewFootprint(design, points)))
  const { floor, height, lid } = design.space
  const ceiling = floor + height + lid
  const radius = lugRadius(design)
  const gap = matingAllowance(design)
  const near = (from: number, to: number, start: number, length: number) =>
    from < start + length + gap - FIT_SLACK && to + gap > start + FIT_SLACK
  const inReach = access.filter((box) => near(0, ceiling, box.z, box.height))
  let best: { points: LugSet; conflicts: number } = { points: [], conflicts: Infinity }
  for (const points of printable.length > 0 ? printable : all) {
    let conflicts = 0
    for (const [x, y] of points) {
      for (const box of inReach) {
        if (near(x - radius, x + radius, box.x, box.width) && near(y - radius, y + radius, box.y, box.depth))
          conflicts++
      }
    }
    if (conflicts < best.conflicts) best = { points, conflicts }
    if (conflicts === 0) break
  }
  return best
}

/** The sizes to try in place of a given one, so that lugs find room beside an opening or plug of this width. */
export function enclosureHardwareDimensions(
  design: Case,
  width: number,
  depth: number,
  openingWidth = 0,
): [width: number, depth: number][] {
  const closure = screwed(design)
  if (!closure) return [[width, depth]]
  const span = minimumLugSpan(closure.bossDiameter)
  const besidePort = 2 * closure.bossDiameter + 2 * LUG_MARGIN + openingWidth + 2 * matingAllowance(design)
  return (besidePort > span ? [span, besidePort] : [span]).flatMap((least): [number, number][] => [
    [width, Math.max(depth, least)],
    [Math.max(width, least), depth],
  ])
}

/** The sizes inside with which the case fills the whole area that can be printed. */
export function enclosureInteriorLimits(design: Case): [width: number, depth: number][] {
  const { layoutLimit, space } = design
  if (!layoutLimit) return []
  const [width, depth] = [layoutLimit.width - 2 * space.wall, layoutLimit.depth - 2 * space.wall]
  const closure = screwed(design)
  const lugs = closure ? 2 * lugOverhang(closure) : 0
  const sizes: [number, number][] = closure
    ? [
        [width - lugs, depth],
        [width, depth - lugs],
      ]
    : [[width, depth]]
  return sizes.filter((size) => size.every((side) => side > 0))
}
