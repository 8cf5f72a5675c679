/*
 * Checks which lines of a recorded routing run `RouteRunLine` takes and which it refuses. The
 * fixtures are valid as they stand, and a case varies one by spreading it and overriding a field,
 * so the outcome hangs on that field. An accepted line has to come back equal to its input, and a
 * refused one has to yield exactly one issue.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { RouteResult, RouteRunLine } from './routing.ts'

const result = {
  runId: 'r1',
  router: 'freerouting',
  complete: ['GND'],
  open: [],
  timedOut: false,
  stats: { vias: 1, segments: 4, wallMs: 12.5, frames: 3 },
}
/**
 * Layer -1 passes because the schema asks for an integer without a minimum; `pts` holds two
 * corners, (0, 0) and (10, 10).
 */
const trace = { k: 'trace', id: 1, layer: -1, net: 2, pts: [0, 0, 10, 10], w: 2 }
const frame = { kind: 'frame', runId: 'r1', seq: 0, event: { kind: 'attempt' }, elapsedMs: 0.5, shapes: [trace] }
const meta = {
  kind: 'meta',
  runId: 'r1',
  router: 'freerouting',
  bounds: { x1: 0, y1: 0, x2: 1, y2: 1 },
  layers: ['F.Cu'],
  unitsPerMm: 100,
}

test('the older name of a router is read as the new one', () => {
  expect(RouteResult.parse({ ...result, router: 'capacity' })).toEqual({ ...result, router: 'qel_router' })
})

// Layer 0.5 and net 1.5 pass inside `changedGeometry`, which takes plain numbers there, while a
// frame's shapes need integers.
test.each<[string, object]>([
  ['header', meta],
  ['frame', frame],
  ['result', { kind: 'result', runId: 'r1', result }],
  [
    'result whose geometry lies between layers',
    {
      kind: 'result',
      runId: 'r1',
      result: { ...result, changedGeometry: [{ kind: 'trace', id: 't', layer: 0.5, net: 1.5, points: [] }] },
    },
  ],
  ['failure', { kind: 'error', runId: 'r1', message: 'No Java' }],
])('a recording holds a %s', (_line, value) => expect(RouteRunLine.parse(value)).toEqual(value))

// One issue even for an unknown `kind`: the union picks its member by that field and doesn't try
// them all in turn.
test.each<[string, object]>([
  ['a scale of zero', { ...meta, unitsPerMm: 0 }],
  ['a broken frame number', { ...frame, seq: 0.5 }],
  ['a shape between layers', { ...frame, shapes: [{ ...trace, layer: 0.5 }] }],
  ['a failure without its message', { kind: 'error', runId: 'r1' }],
  ['an unknown router', { kind: 'result', runId: 'r1', result: { ...result, router: 'js' } }],
  ['an unknown kind of line', { ...frame, kind: 'note' }],
])('%s is refused', (_case, value) => expect(issues(RouteRunLine, value)).toHaveLength(1))
