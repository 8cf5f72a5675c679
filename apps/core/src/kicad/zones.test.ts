/*
 * Gives `withFillsOf` an old board and the same board as a newer KiCad writes it, and checks that
 * fills and teardrops come over in the old form while the rest stays.
 */
import { expect, test } from 'vitest'
import { withFillsOf } from './zones.ts'

const area = '(pts (xy 0 0) (xy 9 0) (xy 9 9))'

test('takes only the filled areas and teardrops from a board that a newer KiCad has saved', () => {
  const board = `(kicad_pcb
  (version 20211014)
  (net 1 "GND")
  (zone (net 1) (net_name "GND") (layer "F.Cu") (tstamp a1)
    (polygon ${area})
    (filled_polygon (layer "F.Cu") (pts (xy 1 1) (xy 2 1) (xy 2 2))))
  (zone (net 1) (net_name "GND") (layer "F.Cu") (tstamp a2) (attr (teardrop (type padvia))) (polygon ${area}))
)`
  const newer = `(kicad_pcb (version 20260206)
    (zone (net "GND") (layer "F.Cu") (uuid "a1") (polygon ${area})
      (filled_polygon (layer "F.Cu") (island yes) (pts (xy 3 3) (xy 4 3) (xy 4 4))))
    (zone (net "GND") (layer "F.Cu") (attr (teardrop (type padvia))) (polygon ${area})
      (filled_polygon (layer "F.Cu") (pts (xy 5 5) (xy 6 5) (xy 6 6)))))`
  const filled = withFillsOf(newer, board)
  expect(filled).toContain('(version 20211014)')
  // The outlines use 0 and 9, so the pattern finds points of fills alone. The old fill, which
  // began at (1 1), must be gone.
  expect(filled.match(/\(xy [1-6] [1-6]\)/g)?.join('')).toBe('(xy 3 3)(xy 4 3)(xy 4 4)(xy 5 5)(xy 6 5)(xy 6 6)')
  expect(filled).not.toContain('island')
  // One is the kept zone's, the other the new teardrop's, whose net came as a name. The old
  // teardrop is dropped.
  expect(filled.match(/\(net 1\)/g)).toHaveLength(2)
  expect(filled.match(/filled_areas_thickness no/g)).toHaveLength(2)
})
