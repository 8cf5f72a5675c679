import { child, children, type KicadList } from '@orvenix/common/kicad/tree'
import { rect, type Point } from '@orvenix/common/polygons'
import { INK, PEN, type SheetDrawing } from '../ink.ts'
import { plainText, textOf } from '../read.ts'
import type { SchematicSheet } from './schematic.ts'
import { line } from '../shapes.ts'
import { textShapes, type Text } from '../stroke-text.ts'

const PAPERS: Record<string, Point> = {
  A5: [210, 148],
  A4: [297, 210],
  A3: [420, 297],
  A2: [594, 420],
  A1: [841, 594],
  A0: [1189, 841],
  A: [279.4, 215.9],
  B: [431.8, 279.4],
  C: [558.8, 431.8],
  D: [863.6, 558.8],
  E: [1117.6, 863.6],
  USLetter: [279.4, 215.9],
  USLegal: [355.6, 215.9],
  USLedger: [431.8, 279.4],
}

/** The page's width and height in millimetres. */
export function pageSize(root: KicadList): Point {
  const paper = child(root, 'paper') ?? child(root, 'page') ?? []
  const name = plainText(paper[1])
  const [width, height] = name === 'User' ? [Number(paper[2]), Number(paper[3])] : (PAPERS[name] ?? [297, 210])
  if (!(width > 0 && width < 1e5 && height > 0 && height < 1e5)) return [297, 210]
  return paper.includes('portrait') ? [height, width] : [width, height]
}

/** What `${TITLE}` and its like stand for on a sheet. */
export function sheetVariables(sheet: SchematicSheet, pages: number): (name: string) => string | undefined {
  const block = child(sheet.root, 'title_block') ?? []
  const values: Record<string, string> = {
    '#': sheet.page || String(sheet.pageNumber),
    '##': String(pages),
    SHEETNAME: sheet.name,
    SHEETPATH: sheet.hierarchyPath,
    FILENAME: sheet.file.slice(sheet.file.lastIndexOf('/') + 1),
    PAPER: plainText(child(sheet.root, 'paper')?.[1]),
    TITLE: textOf(block, 'title'),
    ISSUE_DATE: textOf(block, 'date'),
    REVISION: textOf(block, 'rev'),
    COMPANY: textOf(block, 'company'),
  }
  for (const comment of children(block, 'comment')) values[`COMMENT${plainText(comment[1])}`] = plainText(comment[2])
  return (name) => values[name]
}

const MARGIN = 10
const FIELD = 50

/** The border with its coordinates, and the title block. */
export function drawFrame(drawing: SheetDrawing, root: KicadList, variable: (name: string) => string | undefined) {
  const [width, height] = pageSize(root)
  const [right, bottom] = [width - MARGIN, height - MARGIN]
  const box = (from: Point, to: Point) => drawing.add(INK.frame, { ...line(rect(from, to), PEN), closed: true })
  const write = (text: string, x: number, y: number, style: Partial<Text> = {}) =>
    drawing.add(INK.frame, ...textShapes({ ...PLAIN, text, x, y, ...style }))
  box([MARGIN, MARGIN], [right, bottom])
  box([MARGIN + 2, MARGIN + 2], [right - 2, bottom - 2])
  for (let x = MARGIN, name = 1; x < right; x += FIELD, name++) {
    const middle = (x + Math.min(x + FIELD, right)) / 2
    for (const y of [MARGIN, bottom - 2]) {
      if (name > 1)
        drawing.add(
          INK.frame,
          line(
            [
              [x, y],
              [x, y + 2],
            ],
            PEN,
          ),
        )
      write(String(name), middle, y + 1, { horizontal: 'center', width: 1.3, height: 1.3 })
    }
  }
  for (let y = MARGIN, name = 65; y < bottom; y += FIELD, name++) {
    const middle = (y + Math.min(y + FIELD, bottom)) / 2
    for (const x of [MARGIN, right - 2]) {
      if (name > 65)
        drawing.add(
          INK.frame,
          line(
            [
              [x, y],
              [x + 2, y],
            ],
            PEN,
          ),
        )
      write(String.fromCharCode(name), x + 1, middle, { horizontal: 'center', width: 1.3, height: 1.3 })
    }
  }

  const value = (name: string) => variable(name) ?? ''
  const [left, end] = [right - 110, right - 2]
  box([left, bottom - 34], [end, bottom - 2])
  for (const y of [5.5, 8.5, 12.5, 18.5])
    drawing.add(
      INK.frame,
      line(
        [
          [left, bottom - y],
          [end, bottom - y],
        ],
        PEN,
      ),
    )
  const bold = { thickness: 0.3 }
  write(`Sheet: ${value('SHEETPATH')}`, left + 1, bottom - 17)
  write(`File: ${value('FILENAME')}`, left + 1, bottom - 14.3)
  write(`Title: ${value('TITLE')}`, left + 1, bottom - 10.7, { ...bold, width: 2, height: 2, italic: true })
  write(`Size: ${value('PAPER')}`, left + 1, bottom - 6.9)
  write(`Date: ${value('ISSUE_DATE')}`, right - 87, bottom - 6.9)
  write(`Rev: ${value('REVISION')}`, right - 24, bottom - 6.9, bold)
  write(`Id: ${value('#')}/${value('##')}`, right - 24, bottom - 4.1)
  write(value('COMPANY'), left + 1, bottom - 20, bold)
  for (const number of [1, 2, 3, 4]) write(value(`COMMENT${number}`), left + 1, bottom - 20 - 3 * number)
}

const PLAIN: Omit<Text, 'text' | 'x' | 'y'> = {
  angle: 0,
  width: 1.5,
  height: 1.5,
  thickness: PEN,
  mirrored: false,
  italic: false,
  horizontal: 'left',
  vertical: 'center',
}
