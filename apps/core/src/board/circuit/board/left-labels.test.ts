/*
 * Compares a small board with a changed copy of itself and expects a sentence that names the
 * printed texts whose nearest part no longer has its pins there. Each case overrides one default
 * of the board.
 */
import { expect, test } from 'vitest'
import { readBoard } from '../../pcb/scene.ts'
import { doubtfulLabels } from './left-labels.ts'

/** A plug with the pins 5V, DATA and GND beside what the board prints of them, and a logo. */
const board = ({ at = '10 10 0', nets = ['5V', 'DATA', 'GND'], logo = 30 } = {}) => {
  // With the default place, the pins lie at x 10, 13 and 16, just above the text.
  const pads = nets.map(
    (net, pin) => `(pad "${pin + 1}" smd rect (at ${pin * 3} 0) (size 1 1) (layers "F.Cu") (net "${net}"))`,
  )
  return readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (5 "F.SilkS" user) (31 "F.CrtYd" user))
    (gr_text "5V DATA GND" (at 13 12) (layer "F.SilkS") (effects (font (size 0.8 0.8) (thickness 0.15))))
    (gr_text "Lamp" (at 30 12) (layer "F.SilkS") (effects (font (size 0.8 0.8) (thickness 0.15))))
    (footprint "Plug" (layer "F.Cu") (at ${at}) (property "Reference" "J1") ${pads.join(' ')})
    (footprint "Logo" (layer "F.Cu") (at ${logo} 10) (property "Reference" "G1") (fp_rect (start -1 -1) (end 1 1) (layer "F.SilkS"))))`)
}

// Half a millimetre is within the 1.5 mm that a pin may shift. Turned about x 16, DATA stays at 13
// while 5V and GND swap ends, so the text is doubtful although the pads cover the same places.
test.each([
  ['is moved a little', { at: '10.5 10 0' }, []],
  ['is moved away', { at: '10 20 0' }, ['"5V DATA GND" at J1']],
  ['is turned where it stands', { at: '16 10 180' }, ['"5V DATA GND" at J1']],
  ['gets its nets in another order', { nets: ['GND', 'DATA', '5V'] }, ['"5V DATA GND" at J1']],
  ['stays, while a part without pins goes', { logo: 40 }, ['"Lamp" at G1']],
])('what the board prints beside pins is doubtful once their part %s', (_how, change, doubtful) => {
  const said = doubtful.map(
    (labels) => `Texts of the board stay where they are. Look whether these still fit: ${labels}.`,
  )
  expect(doubtfulLabels(board(), board(change))).toEqual(said)
})
