/*
 * Checks that a socket facing into the board is reported, while one that already stood so, faces
 * outward or is vertical is not. The boards are read from generated text and differ only in the
 * socket's angle and name.
 */
import { expect, test } from 'vitest'
import { designRules } from '../../pcb/rules.ts'
import { readBoard } from '../../pcb/scene.ts'
import { troublesAround } from './new-troubles.ts'
import { turnedSockets } from './turned-sockets.ts'

/** 30 × 20 mm, with a socket at the lower edge whose contacts lie behind its opening. */
const board = (angle: number, name = 'USB_C_Receptacle_TopMnt_Horizontal') =>
  readBoard(`(kicad_pcb (version 20241229) (general (thickness 1.6))
    (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user) (35 "F.Fab" user))
    (gr_rect (start 0 0) (end 30 20) (stroke (width 0.1) (type solid)) (fill no) (layer "Edge.Cuts"))
    (footprint "Connector_USB:${name}" (layer "F.Cu") (at 15 16 ${angle}) (property "Reference" "J1" (at 0 0) (layer "F.SilkS"))
      (fp_rect (start -4.5 -4) (end 4.5 4) (stroke (width 0.1) (type solid)) (fill no) (layer "F.Fab"))
      ${[-2, -1, 0, 1, 2].map((x, pin) => `(pad "${pin + 1}" smd rect (at ${x} -3.7) (size 0.5 1) (layers "F.Cu"))`).join(' ')}))`)

test('a socket that is turned into the board is named, once', async () => {
  const [before, now] = [board(0), board(180)]
  // At 0° the body spans y 12 to 20, flush with the lower edge, with pad centres at 12.3. At 180°
  // they move to 19.7, so the opening faces inward.
  expect(await troublesAround(['J1'], before, now, designRules(now.root))).toContain(
    'No plug gets in, for the board goes on before it: J1.',
  )
  // An unchanged pose counts as known, even facing inward.
  expect(turnedSockets(board(180), board(180))).toEqual([])
  expect(turnedSockets(board(180), board(0))).toEqual([])
  expect(turnedSockets(board(0, 'USB_C_Vertical'), board(180, 'USB_C_Vertical'))).toEqual([])
})
