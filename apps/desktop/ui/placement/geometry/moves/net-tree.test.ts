/*
 * Moves parts of one net sixty times and compares the kept-up tree with one built from scratch,
 * both while the parts are lifted and after they are settled.
 */
import { expect, test } from 'vitest'
import type { PlacementPart } from '../board/session.ts'
import { NetTree } from './net-tree.ts'

/** Parts with one to three pads of the net, spread over a board by a fixed sequence. */
function scattered(count: number): PlacementPart[] {
  let state = 7
  const next = (most: number) => (state = (state * 16807) % 2147483647) % most
  return Array.from({ length: count }, () => {
    const pads = Array.from({ length: 1 + next(3) }, () => ({ net: 'GND', x: next(40) / 10, y: next(40) / 10 }))
    return { x: next(100), y: next(80), angle: 90 * next(4), pads } as PlacementPart
  })
}

test.each([1, 2, 5])('%i parts that move keep the shortest connections up to date', (count) => {
  const parts = scattered(40)
  const tree = new NetTree('GND', parts)
  for (let step = 0; step < 60; step++) {
    // With a count of 2, step 0 lifts places 0 and 1 and step 1 lifts 39 and 0, so neighbouring
    // steps share parts.
    const moving = parts.filter((_, place) => (place + step) % 40 < count)
    const stood = moving.map(({ x }) => x)
    tree.lift(moving)
    for (const part of moving) part.x = (part.x + 31) % 100
    expect(tree.lengthNow()).toBeCloseTo(new NetTree('GND', parts).length, 6)
    const stays = step % 3 > 0
    // On every third step the parts go back first, because settling reads their pads again.
    if (!stays) for (const [index, part] of moving.entries()) part.x = stood[index]!
    tree.settle(stays)
    expect(tree.length).toBeCloseTo(new NetTree('GND', parts).length, 6)
  }
})
