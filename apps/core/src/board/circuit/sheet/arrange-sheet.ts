import type { Place } from './figure.ts'
import { SQUARE } from '../parts/symbol-library.ts'
import type { Box } from '../room.ts'

/** Papers in millimetres, the smallest first. */
const PAPERS = {
  A5: [210, 148],
  A4: [297, 210],
  A3: [420, 297],
  A2: [594, 420],
  A1: [841, 594],
  A0: [1189, 841],
} satisfies Record<string, Place>
export type Paper = keyof typeof PAPERS

/** Between KiCad's frame and ours, and between two of ours, in squares. */
const [EDGE, GAP] = [12, 2]
/** How much larger than their content frames may become where the paper has room, and to be in line with others. */
const [MOST_AIR, MOST_GROWN] = [1.2, 1.6]
/** What the frame writes in its lower right corner, in millimetres. */
const TITLE: Place = [120, 44]

export interface BlockPlace {
  title: string
  /** The frame, in squares of the sheet. */
  box: Box
}

export interface SheetPlan {
  /** Undefined where the sheet keeps the one that it has. */
  paper: Paper | undefined
  blocks: BlockPlace[]
}

/**
 * Lays blocks out in reading order on the smallest paper that holds them, then lets their frames grow until their edges are in line.
 * Blocks that `stay` keep their places if that is possible. The paper of a sheet that exists, `known` by its size in millimetres,
 * stays if it is large enough.
 */
export function arrangeSheet(
  blocks: { title: string; size: Place; stays?: Box | undefined; hasGrown: boolean }[],
  known?: Place,
  taken: Box[] = [],
): SheetPlan {
  const larger = (Object.entries(PAPERS) as [Paper, Place][]).filter(
    ([, [width, height]]) =>
      !known || (width > known[0] && height >= known[1]) || (width >= known[0] && height > known[1]),
  )
  for (const [paper, size] of [...(known ? [[undefined, known] as const] : []), ...larger]) {
    const [width, height] = size.map((side) => Math.floor(side / SQUARE)) as Place
    const room: Box = [EDGE, EDGE, width - EDGE, height - EDGE]
    const corner: Box = [width - Math.ceil(TITLE[0] / SQUARE), height - Math.ceil(TITLE[1] / SQUARE), width, height]
    const placed = pack(blocks, room, corner, taken)
    const isNew = taken.length === 0 && !blocks.some(({ stays }) => stays)
    if (placed)
      return {
        paper,
        blocks: isNew ? grown(spread(grown(placed, room, corner), room, corner), room, corner) : placed,
      }
  }
  throw new Error('The circuit is too large for one sheet.')
}

const meets = (a: Box, b: Box, gap = GAP) =>
  a[0] < b[2] + gap && b[0] < a[2] + gap && a[1] < b[3] + gap && b[1] < a[3] + gap

function pack(
  blocks: Parameters<typeof arrangeSheet>[0],
  room: Box,
  corner: Box,
  taken: Box[],
): BlockPlace[] | undefined {
  const boxAt = ([x, y]: Place, [width, height]: Place): Box => [x, y, x + width, y + height]
  const fits = (box: Box, others: Box[]) =>
    box[0] >= room[0] &&
    box[1] >= room[1] &&
    box[2] <= room[2] &&
    box[3] <= room[3] &&
    !meets(box, corner, 0) &&
    !others.some((other) => meets(box, other))
  const placed = new Map<string, Box>()
  // A frame that has grown gives way to those that haven't.
  for (const { title, size, stays } of blocks.toSorted((a, b) => Number(a.hasGrown) - Number(b.hasGrown))) {
    const box = stays && boxAt([stays[0], stays[1]], size)
    if (box && fits(box, [...placed.values()])) placed.set(title, box)
  }
  for (const { title, size } of blocks) {
    if (placed.has(title)) continue
    const others = [...placed.values(), ...taken]
    const xs = new Set([room[0], ...others.flatMap((box) => [box[0], box[2] + GAP])])
    const ys = new Set([room[1], ...others.flatMap((box) => [box[1], box[3] + GAP])])
    const places = [...xs]
      .flatMap((x) => [...ys].map((y): Place => [x, y]))
      .filter((place) => fits(boxAt(place, size), others))
    if (places.length === 0) return undefined
    const cost = ([x, y]: Place) =>
      Math.max((x + size[0] - room[0]) / (room[2] - room[0]), (y + size[1] - room[1]) / (room[3] - room[1])) * 100 +
      x * 0.1 +
      y * 0.15
    placed.set(
      title,
      boxAt(
        places.reduce((best, place) => (cost(place) < cost(best) ? place : best)),
        size,
      ),
    )
  }
  return blocks.map(({ title }) => ({ title, box: placed.get(title) as Box }))
}

/** Frames grow to the right and down until they reach a neighbour, so that their edges are in line. */
function grown(blocks: BlockPlace[], room: Box, corner: Box): BlockPlace[] {
  const right = Math.max(...blocks.map(({ box }) => box[2]))
  const bottom = Math.max(...blocks.map(({ box }) => box[3]))
  const boxes = blocks.map(({ box }): Box => [...box])
  for (const side of [2, 3] as const) {
    for (const box of boxes) {
      const limit = side === 2 ? right : bottom
      while (box[side] < Math.min(limit, room[side])) {
        const larger: Box = [...box]
        larger[side]++
        if (meets(larger, corner, 0) || boxes.some((other) => other !== box && meets(larger, other))) break
        box[side]++
      }
    }
  }
  for (const [index, { box }] of blocks.entries()) {
    const larger = boxes[index] as Box
    for (const side of [2, 3] as const)
      if (larger[side] - box[side - 2]! > (box[side] - box[side - 2]!) * MOST_GROWN) larger[side] = box[side]
  }
  return blocks.map(({ title }, index) => ({ title, box: boxes[index] as Box }))
}

/** Uses what the paper has left: all frames get larger alike, and what stands in them gets more air. */
function spread(blocks: BlockPlace[], room: Box, corner: Box): BlockPlace[] {
  const [right, bottom] = [Math.max(...blocks.map(({ box }) => box[2])), Math.max(...blocks.map(({ box }) => box[3]))]
  const most = [0, 1].map((side) =>
    Math.min(
      MOST_AIR,
      ((room[side + 2] ?? 0) - (room[side] ?? 0)) / (([right, bottom][side] ?? 0) - (room[side] ?? 0)),
    ),
  ) as Place
  const larger = ([wide, high]: Place) =>
    blocks.map(({ title, box }): BlockPlace => {
      const [x, y] = [
        (value: number) => Math.round(room[0] + (value - room[0]) * wide),
        (value: number) => Math.round(room[1] + (value - room[1]) * high),
      ]
      return { title, box: [x(box[0]), y(box[1]), x(box[2] + GAP) - GAP, y(box[3] + GAP) - GAP] }
    })
  const steps = Array.from({ length: 13 }, (_, index) => index / 12)
  const scales = steps.flatMap((x) => steps.map((y): Place => [1 + (most[0] - 1) * x, 1 + (most[1] - 1) * y]))
  const best = scales
    .toSorted((a, b) => b[0] * b[1] - a[0] * a[1])
    .find((scale) => !larger(scale).some(({ box }) => meets(box, corner, 0) || box[2] > room[2] || box[3] > room[3]))
  return best ? larger(best) : blocks
}
