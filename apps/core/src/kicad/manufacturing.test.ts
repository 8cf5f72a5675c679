import { expect, test } from 'vitest'
import { otherFonts } from './manufacturing.ts'

test('each font that KiCad has replaced is named once', () => {
  const printed = `Plotted to 'board-F_Silkscreen.gbr'.
Font 'SquareFont' not found; substituting 'DejaVu Sans Book'.
Font 'SquareFont' not found; substituting 'DejaVu Sans Book'.`
  expect(otherFonts(printed)).toEqual(['KiCad has not found the font “SquareFont” and writes in “DejaVu Sans Book”.'])
})
