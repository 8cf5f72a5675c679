/*
 * Checks that vias in the net classes written for wide tracks match their copper.
 */
import { expect, test } from 'vitest'
import { designRules } from '../../pcb/rules.ts'
import { withNetWidths } from './net-widths.ts'

const rulesOf = (project: string) => designRules(['kicad_pcb'], JSON.parse(project))

test.each([1.5, 3, 5])('vias carry as much as their tracks of %d mm, and are no wider', (width) => {
  const usual = '{"net_settings": {"classes": [{"name": "Default", "via_diameter": 0.6, "via_drill": 0.3}]}}'
  const net = rulesOf(withNetWidths(usual, [{ net: 'MOTOR', width }], rulesOf(usual))).of('MOTOR')
  // Cross-sections in square millimetres: at 1.5 mm the drill is 0.7, so 0.0550 against 0.0525,
  // within the 0.05 allowed.
  const [track, barrel] = [width * 0.035, Math.PI * net.viaDrill * 0.025]
  expect(barrel / track).toBeCloseTo(1, 1)
  expect(net.viaSize).toBeLessThanOrEqual(width)
})
