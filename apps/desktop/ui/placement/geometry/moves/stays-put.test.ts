/*
 * Runs whole jobs through packing, unpacking and the worker's entry point, to show which parts the
 * searches leave alone and which go along when the board is resized. One session serves all jobs;
 * that works because each job edits a copy, so every result starts from the same places.
 */
import { expect, test, vi } from 'vitest'
import { arranged, part, places } from '../../../../../../tests/arranged-board.ts'
import type { PlacementEdit, PlacementJobResult } from './jobs.ts'
import { runPlacementJob } from './run-job.ts'
import { packJob, unpackJob } from './transfer.ts'

const drawnAt = (x: number, y: number) => ({ node: ['footprint', '"Test:Part"', ['at', String(x), String(y)]] })

test('no search moves holes for screws, nor what the board has at its edge and above its cutouts', () => {
  const cutout = ['gr_rect', ['start', '29.5', '9.5'], ['end', '30.5', '10.5'], ['layer', '"Edge.Cuts"']]
  const edge = ['gr_rect', ['start', '0', '0'], ['end', '50', '40'], ['layer', '"Edge.Cuts"']]
  const session = arranged(
    [
      part('U1', 25, 30, { nets: ['A'], locked: true }),
      part('R1', 10, 20),
      part('H1', 10.5, 20, { nets: ['A'] }),
      part('J1', 1.2, 20, { nets: ['A'], ...drawnAt(1.2, 20) }),
      part('J2', 1.2, 30, { nets: ['A'] }),
      part('J3', 49.5, 20, { nets: ['A'], ...drawnAt(49.5, 20) }),
      part('J4', 49.5, 30, { nets: ['A'] }),
      part('U2', 48.5, 10, { nets: ['A'], ...drawnAt(48.5, 10), footprint: 'RF_Module:ESP32-WROOM-32' }),
      part('LED1', 30, 10, { w: 4, nets: ['A'], ...drawnAt(30, 10) }),
    ],
    { outline: [edge, cutout], outlineInferred: false },
  )
  // These indexes follow the order of the list above: 2 is H1, and 8 is LED1, which stands right
  // over the cutout.
  session.parts[2]!.pads[0]!.drill = 3.2
  Object.assign(session.parts[8]!.pads[0]!, { x: 1.5 })

  vi.spyOn(performance, 'now').mockReturnValue(0) // however busy the computer is
  // As the worker gets them: without what the board's file says of each part.
  const after = (job: PlacementEdit) =>
    runPlacementJob(unpackJob(packJob({ ...job, session }))) as PlacementJobResult<'relax'>
  const moved = (job: PlacementEdit) => after(job).review.changed.map(({ id }) => id)
  expect(moved({ kind: 'improve', ids: [], allowRotation: true })).toEqual(['J2', 'J4'])
  // R1 stands half a millimetre from H1 and has to give way, because the hole stays.
  expect(moved({ kind: 'relax' })).toEqual(['R1', 'J4'])
  // The cutout moves with the board, and the light with it; connectors go where their edge goes.
  const wider = after({ kind: 'resize', w: 60, h: 40, adjust: true }).session
  // LED1 moves by 30 × (60 / 50 - 1) = 6. J3 keeps its 0.5 mm to the right edge and U2 its 1.5 mm,
  // while J1 belongs to the left edge, which doesn't move.
  expect(places(wider)).toMatchObject({ LED1: [36, 10], J1: [1.2, 20], J3: [59.5, 20], U2: [58.5, 10] })
  // Starts from the widened board, where J3 no longer stands at the 49.5 it was drawn at, and
  // still has to follow the edge: 70 - 0.5 = 69.5.
  const { session: widest } = runPlacementJob({ kind: 'resize', w: 70, h: 40, adjust: true, session: wider })
  expect(places(widest)).toMatchObject({ LED1: [42, 10], J1: [1.2, 20], J3: [69.5, 20] })
})
