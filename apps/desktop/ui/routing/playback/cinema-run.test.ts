/*
 * Checks how a run is built up from the lines of its recording and how it is shortened. Many
 * checks use toBe, because identity is part of the contract: a line that changes nothing gives
 * back the same run, and equal copper is the same object in later frames.
 */
import type { CinemaShape, RouteFrame, RouteProgressKind } from '@orvenix/model/routing'
import { expect, test } from 'vitest'
import { applyLine, capFrames, type CinemaRun, emptyRun, nextFrameSeq } from './cinema-run.ts'

const trace = (id: number, ...pts: number[]): CinemaShape => ({ k: 'trace', id, layer: 0, net: 1, pts, w: 2 })

const frame = (seq: number, kind: RouteProgressKind = 'attempt', shapes: CinemaShape[] = []): RouteFrame => ({
  kind: 'frame',
  runId: 'r',
  seq,
  event: { kind },
  elapsedMs: seq,
  shapes,
})

const runOf = (...frames: RouteFrame[]) => frames.reduce(applyLine, emptyRun('r'))
const numbers = ({ frames }: { frames: readonly RouteFrame[] }) => frames.map(({ seq }) => seq)

test('frames stand in their order, each of them once, whichever way they come', () => {
  const run = runOf(frame(5), frame(7), frame(6))
  // Frame 6 comes last but goes in after 5, the last frame whose number isn't greater.
  expect(numbers(run)).toEqual([5, 6, 7])
  expect(applyLine(run, frame(6))).toBe(run)
  expect(applyLine(run, { ...frame(8), runId: 'other' })).toBe(run)
  expect(applyLine(run, { kind: 'error', runId: 'r', message: 'No way.' })).toBe(run)
  expect([nextFrameSeq(run), nextFrameSeq(emptyRun('r'))]).toEqual([8, 0])
})

test('what is fixed comes anew as a whole', () => {
  const withStatic = (run: CinemaRun, id: number) =>
    applyLine(run, { kind: 'static', runId: 'r', shapes: [trace(id, 0, 0, 1, 1)] })
  expect([1, 2].reduce(withStatic, emptyRun('r')).statics.map(({ id }) => id)).toEqual([2])
})

test('the oldest frames make room, but none that begins a pass or ends the routing', () => {
  const kinds = (...given: RouteProgressKind[]) => runOf(...given.map((kind, seq) => frame(seq, kind)))
  const run = kinds('pass-start', 'attempt', 'connection', 'done', 'attempt')
  expect(capFrames(run, 5)).toBe(run)
  const capped = capFrames(run, 3)
  // Two of five are too many: 0 begins a pass and stays, 1 and 2 go, and then the excess is used
  // up.
  expect([numbers(capped), capped.evicted]).toEqual([[0, 3, 4], 2])
  // The limit may be exceeded: of these frames just 1, 2 and 4 can go.
  expect(numbers(capFrames(run, 1))).toEqual([0, 3])
  // One that comes again goes again.
  const again = capFrames(applyLine(capped, frame(1)), 3)
  // The count of evicted frames rises to 3, although frame 1 is counted twice.
  expect([numbers(again), again.evicted]).toEqual([[0, 3, 4], 3])
})

test('copper that stays is kept in memory once', () => {
  const first = [trace(1, 0, 0, 5, 5), trace(2, 0, 0, 9, 9)]
  // Clones are equal in content but are other objects, like frames that were parsed separately.
  const copy = () => structuredClone(first)
  const [moved] = [trace(1, 0, 0, 5, 6)]
  const { frames } = runOf(
    frame(0, 'attempt', copy()),
    frame(1, 'attempt', copy()),
    frame(2, 'attempt', [moved, trace(3, 1, 1, 2, 2), ...copy().slice(1)]),
  )
  expect(frames[1]!.shapes).toBe(frames[0]!.shapes)
  expect(frames[2]!.shapes[0]).toBe(moved)
  // The shape has moved from place 1 to 2, so it is found by its id. It is the object of frame 0,
  // whose shapes frame 1 has taken over.
  expect(frames[2]!.shapes[2]).toBe(frames[0]!.shapes[1])
})
