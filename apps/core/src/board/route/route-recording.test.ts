import type { RouteCinemaLine } from '@orvenix/model/routing'
import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { RouteRecording } from './route-recording.ts'
import type { RoutedTrack, RouteStep, Routing } from './routing.ts'

const track = (layer: string, x: number, y: number): RoutedTrack => {
  const points: RoutedTrack['points'] = [[0, 0], [x, 0], [x, y]] // prettier-ignore
  return { net: 'A', layer, points, width: 0.25 }
}
const segment = (layer: string, from: string, to: string) =>
  `(segment (start ${from}) (end ${to}) (width 0.25) (layer "${layer}") (net "A"))`
const board = (...tracks: string[]) =>
  readBoard(`(kicad_pcb (version 20241229) ${tracks.join(' ')}
    (layers (0 "F.Cu" signal) (4 "In1.Cu" signal) (6 "In2.Cu" signal) (2 "B.Cu" signal)))`)

function* laying(tracks: RoutedTrack[], more: RoutedTrack[] = []): Generator<RouteStep, Routing> {
  yield { kind: 'connection', net: 'A', from: [0, 0], to: [9, 9], routed: true, done: 1, tracks, vias: [] }
  return { tracks: [...tracks, ...more], vias: [], nets: ['A'], open: [] }
}

test('a film names inner layers, tells the copper of all passes apart, and ends with what the board has got', () => {
  const lines: RouteCinemaLine[] = []
  const recording = new RouteRecording('run', board(), (line) => lines.push(line))
  for (const _ of recording.pass(laying([track('In1.Cu', 3, 4)], [track('F.Cu', 1, 1)])));
  for (const _ of recording.pass(laying([track('B.Cu', 5, 6)])));
  const kept = [segment('In1.Cu', '0 0', '3 0'), segment('In1.Cu', '3 0', '3 4'), segment('B.Cu', '5 0', '5 6')]
  const { tracks, vias } = board(...kept)
  const { stats } = recording.end({ nets: ['A'], open: [], reasons: [], laid: { tracks, vias } })

  const layers = lines.flatMap((line) => (line.kind === 'meta' ? line.layers : []))
  const frames = lines.flatMap((line) => (line.kind === 'frame' ? [line.shapes] : []))
  expect(layers).toEqual(['F.Cu', 'B.Cu', 'In1.Cu', 'In2.Cu'])
  const [whole = [], last = []] = frames.slice(-2)
  expect(whole.map(({ layer }) => layers[layer])).toEqual(['In1.Cu', 'F.Cu', 'B.Cu'])
  expect(new Set(whole.map(({ id }) => id)).size).toBe(3)
  expect([last[0], last.length, stats.segments]).toEqual([whole[0], 2, 3])
})
