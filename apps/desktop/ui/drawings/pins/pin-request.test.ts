/*
 * Checks that a request takes all pins when they fit and only the first ones when they don't.
 */
import { BoardComment } from '@orvenix/model/comments'
import { expect, test } from 'vitest'
import { pinRequest, pinsOfRequest } from './pin-request.ts'

test('no more pins are sent than the agent gets to read', () => {
  const pins = Array.from({ length: 40 }, (_, index) =>
    BoardComment.parse({
      id: `cmt_${index}`,
      createdAt: 'today',
      updatedAt: 'today',
      question: `Does part ${index} need a larger clearance to the edge of the board?`,
      anchor: { view: 'pcb', coordinateSystem: 'kicad-pcb-mm', x: index, y: 2, xMm: index, yMm: 2 },
    }),
  )
  expect(pinsOfRequest('pcb', pins.slice(0, 16))).toHaveLength(16)
  // Forty such questions are too long together, so pins are dropped from the end until the request
  // fits.
  const sent = pinsOfRequest('pcb', pins)
  expect(sent.length).toBeLessThan(40)
  // Ids count from 0: with 20 pins sent, the last would be cmt_19.
  expect(pinRequest('pcb', sent)).toContain(`cmt_${sent.length - 1}`)
  expect(pinRequest('pcb', sent).length).toBeLessThanOrEqual(6000)
})
