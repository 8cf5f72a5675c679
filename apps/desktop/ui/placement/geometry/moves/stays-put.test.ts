import { expect, test } from 'vitest'
import { arranged, part, places } from '../../../../../../tests/arranged-board.ts'
import { copySession, type PlacementSession } from '../board/session.ts'
import { reviewPlacement } from './analysis.ts'
import { relax } from './relax.ts'
import { resizeBoard } from './resize.ts'
import { suggestPlacement } from './suggest.ts'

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
      part('LED1', 30, 10, { w: 4, nets: ['A'], ...drawnAt(30, 10) }),
    ],
    { outline: [edge, cutout], outlineInferred: false },
  )
  session.parts[2]!.pads[0]!.drill = 3.2
  Object.assign(session.parts[7]!.pads[0]!, { x: 1.5 })

  const moved = (change: (session: PlacementSession) => PlacementSession) =>
    reviewPlacement(session, change(session)).changed.map(({ id }) => id)
  expect(moved((before) => suggestPlacement(before, [], { budgetMs: Infinity }).candidate)).toEqual(['J2', 'J4'])
  expect(relax(copySession(session)).moved).toEqual(['R1', 'J4'])

  // The cutout moves with the board, and the light with it.
  resizeBoard(session, 60, 40)
  expect(places(session)['LED1']).toEqual([36, 10])
})
