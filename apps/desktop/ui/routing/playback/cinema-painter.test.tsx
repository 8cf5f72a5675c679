/*
 * Checks the painter by what it reports to have redrawn and by the pixels it leaves. Small
 * recordings are built with the same functions that the page uses for its runs, then painted on an
 * offscreen canvas. Since a painter keeps pictures between calls, the order of the paints within a
 * test matters; a new painter, which has none, gives the picture to compare with.
 */
import type { CinemaShape, RouteFrame, RouteMeta } from '@orvenix/model/routing'
import { expect, test } from 'vitest'
import { type CinemaPaintOptions, makePainter } from './cinema-painter.ts'
import { applyLine, capFrames, type CinemaRun, emptyRun } from './cinema-run.ts'

const [WIDTH, HEIGHT] = [200, 100]
const meta: RouteMeta = {
  kind: 'meta',
  runId: 'r',
  router: '',
  bounds: { x1: 0, y1: 0, x2: 100, y2: 50 },
  layers: ['F.Cu', 'B.Cu'],
  unitsPerMm: 1,
}
/** Each at a place of its own. */
const trace = (id: number): CinemaShape => {
  // Trace 13 begins at x = 2 + 1 * 8 = 10 and y = 4 + 1 * 6 = 10. Places repeat after 96 numbers.
  const [x, y] = [2 + (id % 12) * 8, 4 + (Math.floor(id / 12) % 8) * 6]
  return { k: 'trace', id, layer: id % 2, net: 1, pts: [x, y, x + 5, y], w: 1 }
}
const frame = (seq: number, ...ids: number[]): RouteFrame => ({
  kind: 'frame',
  runId: 'r',
  seq,
  event: { kind: 'attempt' },
  elapsedMs: 0,
  shapes: ids.map(trace),
})
const runOf = (...frames: RouteFrame[]) => frames.reduce(applyLine, { ...emptyRun('r'), meta })

function screen() {
  const canvas = new OffscreenCanvas(WIDTH, HEIGHT)
  const ctx = canvas.getContext('2d', { willReadFrequently: true })!
  const painter = makePainter(WIDTH, HEIGHT)
  const paint = (run: CinemaRun, cursor: number, options: Partial<CinemaPaintOptions> = {}, by = painter) =>
    by.paint(ctx, { run, cursor, hiddenLayers: new Set(), view: 'board', ...options })
  // This decoding turns each byte into a character of its own, so two strings are equal exactly
  // when the pixels are.
  const pixels = () => new TextDecoder('latin1').decode(ctx.getImageData(0, 0, WIDTH, HEIGHT).data)
  return { paint, pixels }
}

test('a frame costs only what it adds, unless the router has removed something', () => {
  const { paint } = screen()
  const run = runOf(frame(0, 1), frame(1, 1, 2, 3), frame(2, 1, 2))
  const nothing = { staticsRedrawn: false, copperRedrawn: false, copperExtended: 0 }
  expect(paint(run, 0)).toMatchObject({ staticsRedrawn: true, copperRedrawn: true, shapes: 1 })
  expect(paint(run, 0)).toMatchObject(nothing)
  // Frame 1 keeps trace 1 and adds 2 and 3, which are drawn onto the copper that is there.
  expect(paint(run, 1)).toMatchObject({ ...nothing, copperExtended: 2 })
  // Trace 3 is gone, and copper can't be taken off the kept picture: it is drawn anew.
  expect(paint(run, 2)).toMatchObject({ ...nothing, copperRedrawn: true })
  // A step back isn't an extension either, as the painted frame isn't the one before.
  expect(paint(run, 1)).toMatchObject({ ...nothing, copperRedrawn: true })
  expect(paint(run, 1, { hiddenLayers: new Set([0]) })).toMatchObject({ staticsRedrawn: true, copperRedrawn: true })
  expect(paint(emptyRun('r'), -1)).toMatchObject({ ...nothing, transform: null, shapes: 0 })
})

test('what is painted step by step is the same as painted at once', () => {
  const [steps, atOnce] = [screen(), screen()]
  const compare = (run: CinemaRun, cursor: number, options?: Partial<CinemaPaintOptions>) => {
    steps.paint(run, cursor, options)
    atOnce.paint(run, cursor, options, makePainter(WIDTH, HEIGHT))
    expect(steps.pixels() === atOnce.pixels()).toBe(true) // the difference would be no help
  }
  // While a long run is followed, each new frame drops an old one: the newest stays at the same place.
  let run = runOf()
  // Up to frame 6 the copper just grows. From 7 on each frame lacks a trace that the one before
  // had: 7 lacks 0, 8 has it again but lacks 1. So both extending and redrawing are compared.
  const laid = (seq: number) => Array.from({ length: seq + 1 }, (_, id) => id).filter((id) => id !== seq % 7)
  for (let seq = 0; seq < 24; seq++) {
    run = capFrames(applyLine(run, frame(seq, ...laid(seq))), 10)
    compare(run, run.frames.length - 1)
  }
  compare(run, 3)
  // The cursor stays at 3 while the frame there changes from number 17 to 19, as two older ones
  // have gone.
  compare(capFrames(run, 8), 3)
  // As many fixed shapes as before, but others.
  const withStatics = (id: number) => applyLine(run, { kind: 'static', runId: 'r', shapes: [trace(id)] })
  compare(withStatics(90), 3)
  compare(withStatics(91), 3)
  // Without a frame the fixed shapes are no longer dimmed, so their picture must change.
  compare(withStatics(91), -1)
  compare(withStatics(91), 3, { view: 'activity' })
})

test('a hidden layer takes its copper along, and what is on no single layer stays', () => {
  const { paint, pixels } = screen()
  const via: CinemaShape = { k: 'via', id: 99, layer: -1, net: 1, pts: [50, 20, 60, 30] }
  const bare = { ...frame(0), shapes: [via] }
  paint(runOf(bare), 0)
  const before = pixels()
  // Trace 1 is on layer 1, since 1 % 2 is 1. With that layer hidden, the picture must be that of
  // the via alone.
  paint(runOf({ ...bare, shapes: [via, trace(1)] }), 0, { hiddenLayers: new Set([1]) }, makePainter(WIDTH, HEIGHT))
  expect(pixels() === before).toBe(true)
})

test('the board’s own drawing lies under the tracks, where it is on the board', () => {
  const { paint, pixels } = screen()
  const picture = new OffscreenCanvas(1, 1)
  picture.getContext('2d')!.fillRect(0, 0, 1, 1)
  // In recordings y grows upwards: the board of 100 × 50 begins 50 below the origin of its drawing.
  const ground = { picture: picture.transferToImageBitmap(), box: { x: 0, y: -50, width: 50, height: 50 } }
  paint(runOf(frame(0)), 0)
  const bare = pixels()
  // The painter and the frame number are the same as before, so the new ground alone must make it
  // redraw the fixed picture.
  paint(runOf(frame(0)), 0, { ground })
  const covered = pixels()
  // Compares the red byte of one pixel in the middle row: for x = 50 it is at 4 * (200 * 50 + 50)
  // = 40200.
  const changedAt = (x: number) => bare[4 * (WIDTH * (HEIGHT / 2) + x)] !== covered[4 * (WIDTH * (HEIGHT / 2) + x)]
  expect([changedAt(WIDTH / 4), changedAt((3 * WIDTH) / 4)]).toEqual([true, false])
})
