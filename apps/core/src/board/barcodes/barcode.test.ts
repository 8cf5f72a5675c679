import { parse } from '@orvenix/common/kicad/tree'
import { bounds } from '@orvenix/common/polygons'
import { expect, test } from 'vitest'
import { flatten } from '../shapes.ts'
import { barcodeShapes, canDraw } from './barcode.ts'
import { code128 } from './code-128.ts'
import { code39 } from './code-39.ts'
import { dataMatrix } from './data-matrix.ts'

// Each of them as KiCad 10 draws it.
test('writes the codes that readers know', () => {
  expect(dataMatrix('SN-0042')?.map((row) => row.map((isDark) => (isDark ? '#' : '.')).join(''))).toEqual([
    '#.#.#.#.#.#.',
    '#.###.....##',
    '#..##..#..#.',
    '#####.####.#',
    '#..##..#.#..',
    '#.##....#..#',
    '#.#.####.##.',
    '#.###.######',
    '#.##..#####.',
    '#...###.##.#',
    '##.##.....#.',
    '############',
  ])
  expect(code39('sn-42')?.join('')).toBe('121121211111211122111111211221121111212111122111211122111121121121211')
  expect(code128('0123456789Ab12345678')?.join('')).toBe(
    '2112322221223121311131231411222121411141311113231214211131411122321311233311212411121422112331112',
  )
})

test('leaves out what such a code can’t hold', () => {
  expect([code39('50 Ω'), code39('a*b'), code128('50 Ω'), dataMatrix('50 Ω'), dataMatrix('x'.repeat(200))]).toEqual(
    Array(5).fill(undefined),
  )
  expect([
    canDraw(parse('(barcode (type microqr) (text "7"))')),
    canDraw(parse('(barcode (type qr) (text "7"))')),
  ]).toEqual([false, true])
})

const room = (shapes: ReturnType<typeof barcodeShapes>) => {
  const { minX, minY, maxX, maxY } = bounds(shapes.map(({ points }) => flatten(points)))
  return [minX, minY, maxX, maxY].map((value) => Math.round(value * 100) / 100)
}
const barcode = (more: string) => parse(`(barcode (at 50 20 90) (size 10 4) (text "A1") (type code128) ${more})`)

test('stands in its place, turned, with its text below, and also cut out of a box', () => {
  expect(room(barcodeShapes(barcode('(hide yes)'), 'A1', false))).toEqual([48, 15, 52, 25])
  const [, , right] = room(barcodeShapes(barcode('(text_height 2)'), 'A1', false))
  expect(right).toBe(52 + 1 + 2 + 0.13)
  const box = barcodeShapes(barcode('(hide yes) (knockout yes) (margins 1 1)'), 'A1', true)
  expect([box.length, box[0]?.holes?.length, room(box)]).toEqual([1, 16, [47, 14, 53, 26]])
})
