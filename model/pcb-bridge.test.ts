/*
 * Checks how messages of the PCB bridge are read: which gaps are filled with defaults, which
 * additional fields survive and which values are refused. The samples at the top are valid
 * building blocks, and the refused cases mostly spoil one detail of them.
 */
import { expect, test } from 'vitest'
import type * as z from 'zod'
import {
  EndpointCollisions,
  PairRouting,
  QkPcbCompileJob,
  QkPcbCompileResult,
  QkPcbHealth,
  QkPcbRouteJob,
  QkPcbRouteRequest,
  QkPcbRouteSummary,
  RoutingDiagnostics,
} from './pcb-bridge.ts'

/**
 * What a compile result gets when it brings no counts at all: the object is created and each tally
 * in it falls back to 0.
 */
const noCounts = { components: 0, nets: 0, footprintsAdded: 0, footprintsPlaced: 0, viasAdded: 0, holesAdded: 0 }
const pair = { p: 'D+', n: 'D-', status: 'coupled', reason: null, skewMm: 0.1 }
/**
 * The blocker type "zone" and the test "pad-gap" suit the general diagnostics, which take any text
 * there. The stricter endpoint collisions refuse both.
 */
const collision = {
  endpoint: { uuid: 'e', ref: 'U1', pin: '1', layer: 'F.Cu' },
  blocker: { uuid: 'b', type: 'zone', net: 'GND' },
  requiredClearanceMm: 0.2,
  measuredClearanceMm: 0.1,
  test: 'pad-gap',
}
const copper = { tracks: 1, vias: 0 }
const diagnostics = {
  text: 'One net is open.',
  passes: 3,
  stoppedBy: 'limit',
  solverOpens: { before: 4, after: 1 },
  generated: copper,
  discarded: copper,
  remaining: { nets: 1, opens: 1, detail: [{ net: 'GND', incomplete: 1 }] },
  leftoverEndpoints: [{ net: 'GND', x: 1, y: 2, itemId: 'p1' }],
  leftoverEndpointTotal: 1,
  physicalBlockerEstablished: false,
  collisions: [collision],
}
/**
 * Turns the sample into collisions that the strict schema accepts. The number sets both the total
 * and the length of the list, so 24 reaches the limit and 25 exceeds it. A change replaces whole
 * fields of each collision, including the blocker.
 */
const endpointCollisions = (found: number, change: object = {}) => ({
  text: 'Blocked',
  obstacleSet: 'pre-route',
  testedEndpoints: 30,
  unsupported: 0,
  total: found,
  truncated: false,
  physicalBlockerEstablished: true,
  collisions: Array.from({ length: found }, () => ({
    ...collision,
    blocker: { ...collision.blocker, type: 'pad' },
    test: 'endpoint-track-width',
    ...change,
  })),
})

// Each row holds the schema, what arrives and what must be read. The unknown field of the summary
// disappears, while "temperature" and "skewMm" stay, because progress and pairs are loose objects.
test.each<[string, z.ZodType, object, object]>([
  [
    'a bare health answer',
    QkPcbHealth,
    { ok: true, compile: {}, sessions: [{ id: 's', state: 'ready', kicadToken: null }] },
    { ok: true, compile: { frontends: [] }, sessions: [{ id: 's', state: 'ready', path: null, kicadToken: null }] },
  ],
  [
    'a compile result without counts',
    QkPcbCompileResult,
    { ok: false },
    { ok: false, diagnostics: [], counts: noCounts, durationMs: 0 },
  ],
  [
    'an empty route summary',
    QkPcbRouteSummary,
    { unknown: 1 },
    {
      tracks: 0,
      vias: 0,
      claimedVias: 0,
      routed: 0,
      routerRouted: 0,
      total: 0,
      trackLengthNm: 0,
      elapsedMs: 0,
      wallMs: 0,
      timedOut: false,
      message: '',
      unrouted: [],
      geometry: [],
      log: [],
    },
  ],
  [
    'progress with a field of its router',
    QkPcbRouteJob,
    { id: 'r', state: 'routing', progress: { pass: 2, temperature: 7 } },
    { id: 'r', state: 'routing', progress: { pass: 2, temperature: 7 }, log: [] },
  ],
  [
    'a pair with a measurement of its router',
    PairRouting,
    { capability: 'coupled', pairs: [pair] },
    { capability: 'coupled', pairs: [pair] },
  ],
  ['diagnostics with any blocker', RoutingDiagnostics, diagnostics, diagnostics],
  ['24 collisions', EndpointCollisions, endpointCollisions(24), endpointCollisions(24)],
])('%s reads with its defaults and its own fields', (_case, record, received, read) => {
  // The strict comparison also tells a missing key from one that is undefined, so an optional
  // field may not turn up empty.
  expect(record.parse(received)).toStrictEqual(read)
})

// "routing" is a state of route jobs, not of compile jobs. The via is complete except for its
// layer, which must be a whole number.
test.each<[string, z.ZodType, object]>([
  ['25 collisions', EndpointCollisions, endpointCollisions(25)],
  ['a collision with another blocker', EndpointCollisions, endpointCollisions(1, { blocker: collision.blocker })],
  ['a collision from another test', EndpointCollisions, endpointCollisions(1, { test: 'pad-gap' })],
  ['an unknown pair status', PairRouting, { capability: 'coupled', pairs: [{ ...pair, status: 'skipped' }] }],
  [
    'copper on a fractional layer',
    QkPcbRouteSummary,
    { geometry: [{ kind: 'via', id: 'v', layer: 0.5, net: 1, points: [] }] },
  ],
  ['a track without width', QkPcbRouteRequest, { router: 'js', options: { trackWidthMm: 0 } }],
  ['an unknown router', QkPcbRouteRequest, { router: 'capacity' }],
  ['an unknown job state', QkPcbCompileJob, { id: 'c', state: 'routing' }],
])('%s is refused', (_case, record, received) => expect(record.safeParse(received).success).toBe(false))

// Widths and diameters, by contrast, must be greater than 0.
test('traces may touch: a clearance of 0 can be asked for', () => {
  expect(QkPcbRouteRequest.safeParse({ router: 'js', options: { clearanceMm: 0 } }).success).toBe(true)
})
