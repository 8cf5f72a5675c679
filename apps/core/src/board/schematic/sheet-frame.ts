import { child, children, num, parse, type KicadList } from '@orvenix/common/kicad/tree'
import { rect, type Point } from '@orvenix/common/polygons'
import { INK, type SheetDrawing } from '../ink.ts'
import { cornersOf, flag, plainText } from '../read.ts'
import { drawPicture } from './picture.ts'
import type { SchematicSheet } from './schematic.ts'
import { frameVariables } from './sheet-variables.ts'
import { filled, line, mapPoints } from '../shapes.ts'
import { textWidth, type Text } from '../stroke-text.ts'
import { expanded } from '../text-variables.ts'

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

/** What KiCad draws around a sheet whose designer has no frame of his own. Places count from the corner below on the right. */
const USUAL_FRAME = `(kicad_wks
  (rect (start 110 34) (end 2 2))
  (rect (start 0 0 ltcorner) (end 0 0) (repeat 2) (incrx 2) (incry 2))
  (line (start 50 2 ltcorner) (end 50 0 ltcorner) (repeat 30) (incrx 50))
  (line (start 50 2 lbcorner) (end 50 0 lbcorner) (repeat 30) (incrx 50))
  (line (start 0 50 ltcorner) (end 2 50 ltcorner) (repeat 30) (incry 50))
  (line (start 0 50 rtcorner) (end 2 50 rtcorner) (repeat 30) (incry 50))
  (tbtext "1" (pos 25 1 ltcorner) (font (size 1.3 1.3)) (repeat 100) (incrx 50))
  (tbtext "1" (pos 25 1 lbcorner) (font (size 1.3 1.3)) (repeat 100) (incrx 50))
  (tbtext "A" (pos 1 25 ltcorner) (font (size 1.3 1.3)) (justify center) (repeat 100) (incry 50))
  (tbtext "A" (pos 1 25 rtcorner) (font (size 1.3 1.3)) (justify center) (repeat 100) (incry 50))
  (line (start 110 5.5) (end 2 5.5)) (line (start 110 8.5) (end 2 8.5))
  (line (start 110 12.5) (end 2 12.5)) (line (start 110 18.5) (end 2 18.5))
  (line (start 90 8.5) (end 90 5.5)) (line (start 26 8.5) (end 26 2))
  (tbtext "Sheet: \${SHEETPATH}" (pos 109 17)) (tbtext "File: \${FILENAME}" (pos 109 14.3))
  (tbtext "Title: \${TITLE}" (pos 109 10.7) (font (size 2 2) bold italic))
  (tbtext "\${KICAD_VERSION}" (pos 109 4.1)) (tbtext "Size: \${PAPER}" (pos 109 6.9)) (tbtext "Date: \${ISSUE_DATE}" (pos 87 6.9))
  (tbtext "Rev: \${REVISION}" (pos 24 6.9) (font bold)) (tbtext "Id: \${#}/\${##}" (pos 24 4.1))
  (tbtext "\${COMPANY}" (pos 109 20) (font bold))
  (tbtext "\${COMMENT1}" (pos 109 23)) (tbtext "\${COMMENT2}" (pos 109 26))
  (tbtext "\${COMMENT3}" (pos 109 29)) (tbtext "\${COMMENT4}" (pos 109 32)))`

/** The frame with its coordinates and the title block: the designer's own, or KiCad's. */
export function drawFrame(drawing: SheetDrawing, sheet: SchematicSheet) {
  const { root, project, pageNumber } = sheet
  const variables = frameVariables(sheet)
  const frame = project.frame ?? parse(USUAL_FRAME)
  const setup = child(frame, 'setup') ?? []
  const [width, height] = pageSize(root)
  const [left, top] = [num(setup, 'left_margin', 1, 10), num(setup, 'top_margin', 1, 10)]
  const [right, bottom] = [width - num(setup, 'right_margin', 1, 10), height - num(setup, 'bottom_margin', 1, 10)]
  const pen = num(setup, 'linewidth')
  const isInside = ([x, y]: Point) => x >= left && x <= right && y >= top && y <= bottom
  /** Places count from one of the four corners, and each repetition lies further inside. */
  const place = (item: KicadList, head: string, step: number): Point => {
    const at = child(item, head) ?? []
    const x = (Number(at[1]) || 0) + step * num(item, 'incrx')
    const y = (Number(at[2]) || 0) + step * num(item, 'incry')
    const corner = String(at[3] ?? 'rbcorner')
    return [corner.startsWith('l') ? left + x : right - x, corner.charAt(1) === 't' ? top + y : bottom - y]
  }
  const draw = (item: KicadList, step: number) => {
    const width = Math.max(num(item, 'linewidth', 1, pen) || pen, drawing.pen)
    const [start, at] = [place(item, 'start', step), place(item, 'pos', step)]
    if (step > 0 && !isInside(child(item, 'start') ? start : at)) return
    switch (String(item[0])) {
      case 'line':
        return drawing.add(INK.frame, line([start, place(item, 'end', step)], width))
      case 'rect':
        return drawing.add(INK.frame, { ...line(rect(start, place(item, 'end', step)), width), closed: true })
      case 'tbtext':
        return drawing.write(
          INK.frame,
          frameText(item, setup, at, counted(expanded(plainText(item[1]), variables), step, item), drawing.pen),
        )
      case 'polygon': {
        const angle = (num(item, 'rotate') * Math.PI) / 180
        const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
        const turned = (x: number, y: number): Point => [at[0] + x * cos + y * sin, at[1] - x * sin + y * cos]
        for (const corners of children(item, 'pts')) {
          drawing.add(INK.frame, {
            ...filled(mapPoints(cornersOf(['', corners]), turned)),
            width: num(item, 'linewidth'),
          })
        }
        return undefined
      }
      case 'bitmap':
        return drawPicture(drawing, pictureBytes(item), at, num(item, 'scale', 1, 1))
    }
  }
  for (const item of frame) {
    if (typeof item === 'string') continue
    const option = plainText(child(item, 'option')?.[1])
    if (option === (pageNumber === 1 ? 'notonpage1' : 'page1only')) continue
    for (let step = 0; step < Math.min(100, num(item, 'repeat', 1, 1)); step++) draw(item, step)
  }
}

/** A PNG stands there in hexadecimal rows. */
function pictureBytes(item: KicadList) {
  const rows = children(child(item, 'pngdata') ?? [], 'data').map((row) => plainText(row[1]))
  return Buffer.from(rows.join('').replaceAll(' ', ''), 'hex')
}

/** Repeated numbers and letters count on. */
function counted(text: string, step: number, item: KicadList) {
  const more = step * num(item, 'incrlabel', 1, 1)
  if (more === 0) return text
  if (/^\d+$/.test(text)) return String(Number(text) + more)
  return text.slice(0, -1) + String.fromCharCode(text.charCodeAt(text.length - 1) + more)
}

function frameText(item: KicadList, setup: KicadList, [x, y]: Point, text: string, pen: number): Text {
  const [font, justify] = [child(item, 'font') ?? [], child(item, 'justify') ?? []]
  const size = child(font, 'size') ?? child(setup, 'textsize') ?? []
  const [width, height] = [Number(size[1] ?? 1.5), Number(size[2] ?? 1.5)]
  const longest = num(item, 'maxlen')
  const widest = longest > 0 ? Math.max(...text.split('\n').map((row) => textWidth(row, width))) : 0
  return {
    text,
    x,
    y,
    angle: num(item, 'rotate'),
    width: widest > longest ? (width * longest) / widest : width,
    height,
    thickness: Math.max(
      pen,
      flag(font, 'bold') ? Math.min(width, height) / 5 : num(font, 'linewidth') || num(setup, 'textlinewidth'),
    ),
    mirrored: false,
    italic: flag(font, 'italic'),
    horizontal: justify.includes('center') ? 'center' : justify.includes('right') ? 'right' : 'left',
    vertical: justify.includes('top') ? 'top' : justify.includes('bottom') ? 'bottom' : 'center',
  }
}
