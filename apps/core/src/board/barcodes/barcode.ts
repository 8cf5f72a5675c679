import { worldPoint } from '@orvenix/common/kicad/pose'
import { num, type KicadList } from '@orvenix/common/kicad/tree'
import { bounds, type Point, rect } from '@orvenix/common/polygons'
import { encode } from 'uqr'
import { knockedOut } from '../knockout.ts'
import { flag, pointOf, textOf } from '../read.ts'
import { filled, flatten, mapPoints, type Shape } from '../shapes.ts'
import { textShapes } from '../stroke-text.ts'
import { code128 } from './code-128.ts'
import { code39 } from './code-39.ts'
import { dataMatrix } from './data-matrix.ts'

/** In millimetres, between the code and its text. */
const TEXT_GAP = 1
/** Of a text's height. */
const TEXT_THICKNESS = 1 / 8

const CORRECTIONS = ['L', 'M', 'Q', 'H'] as const

/** Dark and light modules, row by row; undefined where the text can't be written in such a code, or nobody here knows how. */
function modulesOf(item: KicadList, text: string): boolean[][] | undefined {
  if (text === '') return undefined
  switch (textOf(item, 'type')) {
    case 'qr': {
      const ecc = CORRECTIONS.find((level) => level === textOf(item, 'ecc_level')) ?? 'L'
      return encode(text, { ecc, border: 0, boostEcc: false }).data
    }
    case 'datamatrix':
      return dataMatrix(text)
    case 'code39':
      return inOneRow(code39(text))
    case 'code128':
      return inOneRow(code128(text))
    default:
      return undefined
  }
}

const inOneRow = (widths: number[] | undefined) =>
  widths && [widths.flatMap((width, index) => Array<boolean>(width).fill(index % 2 === 0))]

/** Whether it is known how a barcode looks. */
export const canDraw = (item: KicadList): boolean => modulesOf(item, textOf(item, 'text')) !== undefined

/** A barcode of KiCad 10, which says in its file only what stands in the code. */
export function barcodeShapes(item: KicadList, text: string, isOnBack: boolean): Shape[] {
  const modules = modulesOf(item, text)
  if (!modules) return []
  const [width, height] = [num(item, 'size'), num(item, 'size', 2)]
  const ink = [...darkAreas(modules, width, height), ...(flag(item, 'hide') ? [] : textBelow(item, text, height / 2))]
  const margin = Math.max(num(item, 'margins'), num(item, 'margins', 2))
  const shapes = flag(item, 'knockout') ? knockedOut(ink, 0, margin) : ink
  const [x, y] = pointOf(item, 'at')
  const at = { x, y, angle: num(item, 'at', 3) }
  const place = (ownX: number, ownY: number) => worldPoint(at, isOnBack ? -ownX : ownX, ownY)
  return shapes.map((shape) => ({
    ...shape,
    points: mapPoints(shape.points, place),
    ...(shape.holes && { holes: shape.holes.map((hole) => mapPoints(hole, place)) }),
  }))
}

/** As few rectangles as rows allow: between small ones a drawing would show hairlines. */
function darkAreas(modules: boolean[][], width: number, height: number): Shape[] {
  const [rows, columns] = [modules.length, modules[0]?.length ?? 1]
  const corner = (column: number, row: number): Point => [(column / columns - 0.5) * width, (row / rows - 0.5) * height]
  const areas: Shape[] = []
  const open = new Map<string, number>()
  for (let row = 0; row <= rows; row++) {
    const runs = new Set(runsOf(modules[row] ?? []))
    for (const [run, from] of open) {
      if (runs.has(run)) continue
      const [start = 0, end = 0] = run.split('-').map(Number)
      areas.push(filled(rect(corner(start, from), corner(end, row))))
      open.delete(run)
    }
    for (const run of runs) if (!open.has(run)) open.set(run, row)
  }
  return areas
}

/** Where dark modules stand beside each other in a row: "3-5" for the fourth and fifth. */
function runsOf(row: boolean[]): string[] {
  const edges = [...row, false].flatMap((isDark, index) => (isDark === (row[index - 1] ?? false) ? [] : index))
  return edges.flatMap((start, index) => (index % 2 === 0 ? `${start}-${edges[index + 1]}` : []))
}

function textBelow(item: KicadList, text: string, below: number): Shape[] {
  const size = num(item, 'text_height', 1, 1.5)
  const thickness = size * TEXT_THICKNESS
  const style = { x: 0, y: 0, angle: 0, width: size, height: size, thickness, mirrored: false, italic: false } as const
  const letters = textShapes({ ...style, text, horizontal: 'center', vertical: 'top' })
  if (letters.length === 0) return []
  const { minX, maxX, minY } = bounds(letters.map(({ points }) => flatten(points)))
  const [right, down] = [-(minX + maxX) / 2, below + TEXT_GAP + thickness / 2 - minY]
  return letters.map((shape) => ({ ...shape, points: mapPoints(shape.points, (x, y) => [x + right, y + down]) }))
}
