/*
 * Feeds the cinema store small made-up films and reads back its cursor, its counts and the runs it
 * keeps, then checks the texts made from them. The store is one object for the whole module, so
 * its first state is put back before each test. Most tests of playing load a film into run r, make
 * it the active one, and then call actions as the screen would.
 */
import type { RouteFrame, RouteMeta, RouteProgressKind, RouteResult } from '@orvenix/model/routing'
import { beforeEach, expect, test } from 'vitest'
import { emptyRun } from './cinema-run.ts'
import { updateFps, useCinemaStore } from './playback.ts'
import { frameStatusText, perfStatusText } from './status-texts.ts'

const start = useCinemaStore.getState()
// The second argument replaces the whole state instead of merging into it.
beforeEach(() => useCinemaStore.setState(start, true))
const store = () => useCinemaStore.getState()

const frame = (seq: number, runId = 'r', kind: RouteProgressKind = 'attempt'): RouteFrame => ({
  kind: 'frame',
  runId,
  seq,
  event: { kind },
  elapsedMs: 3420,
  shapes: [],
})
/**
 * Numbers count from 0 without a gap, so that no frame of a film counts as dropped.
 */
const film = (count: number, runId = 'r') => Array.from({ length: count }, (_, seq) => frame(seq, runId))
const meta: RouteMeta = {
  kind: 'meta',
  runId: 'r',
  router: 'qel_router',
  bounds: { x1: 0, y1: 0, x2: 1, y2: 1 },
  layers: [],
  unitsPerMm: 1,
}
const result: RouteResult = {
  runId: 'r',
  router: 'qel_router',
  complete: ['A', 'B'],
  open: ['C'],
  timedOut: false,
  stats: { vias: 3, segments: 12, wallMs: 1, frames: 3 },
}

/**
 * The film comes before the run is made active, so setActiveRun sets the count of received frames
 * and puts the cursor on the last one.
 */
function shown(count: number) {
  store().ingestMany('r', film(count))
  store().setActiveRun('r')
}

test('the newest frame is shown as it comes, until somebody looks at another', () => {
  shown(3)
  store().ingest(frame(3))
  // Three frames were counted when the run became active, and one has come since.
  expect(store()).toMatchObject({ cursor: 3, followLive: true, perf: { received: 4 } })
  store().seek(1)
  store().ingest(frame(4))
  expect(store()).toMatchObject({ cursor: 1, followLive: false })
  store().goLive()
  expect(store()).toMatchObject({ cursor: 4, followLive: true })
})

test('frames of another run are kept and change nothing that is shown', () => {
  shown(3)
  const { cursor, perf } = store()
  store().ingest(frame(0, 'other'))
  expect(store()).toMatchObject({ cursor, perf, activeRunId: 'r' })
  expect(store().runs.get('other')?.frames).toHaveLength(1)
})

test('a long recording keeps its end, and tells how much has come', () => {
  store().setActiveRun('r')
  store().ingestMany('r', [...film(500), frame(0, 'other')])
  // Of 500 frames the last 400 are kept, so the cursor stands at 399. The frame of the other run
  // is filtered out by its id.
  expect(store()).toMatchObject({ cursor: 399, perf: { received: 500, dropped: 0 } })
  expect(store().runs.get('r')).toMatchObject({ evicted: 100 })
  store().ingest(frame(510))
  // The run now has 400 frames and 101 evicted ones, 501 in all, and the newest number is 510:
  // nine are missing.
  expect(store().perf.dropped).toBe(9)
  store().ingest(meta)
  // A meta line for the shown run starts the counts anew.
  expect(store().perf).toEqual({ fps: 0, drawMs: 0, received: 0, dropped: 0 })
})

test('playing begins anew after the last frame, and stepping ends it', () => {
  // No run is active yet, so there is nothing to play.
  store().togglePlaying()
  expect(store().playing).toBe(false)
  shown(3)
  store().togglePlaying()
  // The cursor stood on the last frame, 2, and therefore goes back to 0.
  expect(store()).toMatchObject({ playing: true, cursor: 0, followLive: false })
  store().step(1)
  expect(store()).toMatchObject({ playing: false, cursor: 1 })
  store().step(-5)
  expect(store().cursor).toBe(0)
  store().seek(1000)
  expect(store().cursor).toBe(2)
})

test('the page keeps the films of a few runs, and always the one that is shown', () => {
  shown(3)
  for (const id of ['a', 'b', 'c', 'd', 'e']) store().ingestMany(id, film(2, id))
  // Each film beyond four pushes out the oldest that is neither shown nor just coming in: a goes
  // when d comes, b when e comes.
  expect([...store().runs.keys()]).toEqual(['r', 'c', 'd', 'e'])
})

test('draw times are told when they change by more than a moment', () => {
  store().reportDraw(3)
  const before = store()
  store().reportDraw(3.24)
  // The very same object shows that the store was not set at all, so no subscriber was called.
  expect(store()).toBe(before)
  store().reportDraw(3.62)
  expect(store().perf.drawMs).toBe(3.6)
})

test('layers are hidden and shown again', () => {
  for (const layer of [1, 0, 1]) store().toggleLayer(layer)
  expect(store().hiddenLayers).toEqual([0])
})

test('the rate of frames is smoothed', () => {
  // Without an earlier frame the old rate stays. 100 ms make 10 a second, taken as it is after 0;
  // then 50 ms make 20, and 0.8 × 10 + 0.2 × 20 is 12.
  expect([updateFps(0, null, 5), updateFps(0, 0, 100), updateFps(10, 0, 50)]).toEqual([0, 10, 12])
})

test('the status tells of the shown frame', () => {
  expect(frameStatusText(undefined, -1)).toBe('no routing run yet')
  expect(frameStatusText({ ...emptyRun('r'), meta }, -1)).toBe('waiting for frames…')
  const event = { kind: 'attempt', passNo: 2, netNumber: 17 } as const
  const run = { ...emptyRun('r'), frames: [{ ...frame(4), event }, frame(5, 'r', 'pair')], result }
  expect(frameStatusText(run, 0)).toBe('frame 1/2  ·  attempt pass 2 net 17  ·  3.4s')
  // Three evicted frames shift the count: the second of two kept ones is the fifth of five.
  expect(frameStatusText({ ...run, evicted: 3 }, 1)).toBe(
    'frame 5/5 (2 kept)  ·  pair uncoupled  ·  3.4s  ·  done: 2/3 routed, 1 open, 3 vias, 12 segments',
  )
})

test.each([
  [{ fps: 7.5, drawMs: 0, received: 0, dropped: 2 }, undefined, '7.5 f/s · 2 dropped'],
  [{ fps: 24.4, drawMs: 1.8, received: 0, dropped: 0 }, 328, '24 f/s · draw 1.8 ms · 328 shapes'],
])('the second status is %j', (perf, shapes, text) => expect(perfStatusText(perf, shapes)).toBe(text))
