/*
 * Writes a small board with two marks on two layers and reads the drawn items back from the text.
 * This pins the order of the layers, the rounding to four decimals and the numbering of the ids.
 */
import { expect, test } from 'vitest'
import { resolveArtOptions } from './options.ts'
import { writeKicadPcb } from './kicad-files.ts'

test('a board for KiCad has its outline, its copper and the art once for each layer', () => {
  const options = resolveArtOptions({
    widthMm: 80,
    heightMm: 50,
    color: 'green',
    outline: 'rectangle',
    layers: ['silk', 'mask'],
  })
  const text = writeKicadPcb(options, [
    { kind: 'circle', x: 12.34567, y: 3.00004, d: 0.5 },
    { kind: 'line', x1: 1, y1: 2.00005, x2: 5, y2: 2.00005, w: 0.2 },
  ])
  // Items of the file are indented by one tab and their fields by two, so this splits between
  // items only.
  const items = text.split('\n\t(').filter((item) => item.startsWith('gr_'))
  const plain = items.map((item) => item.replaceAll(/\s*\n\s*/g, ' ').replaceAll(/\(stroke | \(type default\) \)/g, ''))
  const uuid = (number: number) => `(uuid "00000000-0000-4000-8000-00000000000${number.toString(16)}")`
  // The slice starts at the last of the four edge lines, hence id 4. The copper fills take 5 and
  // 6, and the silkscreen marks 7 and 8.
  expect(plain.slice(3, 8)).toEqual([
    `gr_line (start 0 50) (end 0 0) (width 0.15) (layer "Edge.Cuts") ${uuid(4)} )`,
    `gr_rect (start 0 0) (end 80 50) (width 0) (fill yes) (layer "F.Cu") ${uuid(5)} )`,
    `gr_rect (start 0 0) (end 80 50) (width 0) (fill yes) (layer "B.Cu") ${uuid(6)} )`,
    `gr_circle (center 12.3457 3) (end 12.5957 3) (width 0) (fill yes) (layer "F.SilkS") ${uuid(7)} )`,
    `gr_line (start 1 2.0001) (end 5 2.0001) (width 0.2) (layer "F.SilkS") ${uuid(8)} )`,
  ])
  expect(plain.slice(8).map((item) => /layer "(.*?)"/.exec(item)?.[1])).toEqual(['F.Mask', 'F.Mask'])
})
