import { child, num, type KicadList } from '@orvenix/common/kicad/tree'
import { dashRoom, inStyle } from './dashes.ts'
import { lineWidth, plainText } from './read.ts'
import { pathData, type Shape } from './shapes.ts'
import { textShapes, type Text } from './stroke-text.ts'
import { coloured, paths } from './svg.ts'

/** The colours in which KiCad shows schematics. */
export const INK = {
  wire: '#009600',
  bus: '#000084',
  symbol: '#840000',
  symbolFill: '#ffffc2',
  pinName: '#006464',
  pinNumber: '#a90000',
  field: '#006464',
  label: '#0f0f0f',
  globalLabel: '#840000',
  sheetLabel: '#725600',
  sheet: '#840000',
  note: '#0000c2',
  frame: '#840000',
  noConnect: '#000084',
  excluded: '#dc0909',
}

/** Wires, and other lines without a width of their own unless the project says how wide they are. */
export const PEN = 0.1524

/** On one sheet, for each is drawn in lines of its own. A few texts whose values hold each other would fill the memory. */
const MOST_LETTERS = 50_000

/** Collects what is drawn on a sheet: areas come below all lines, and lines of one colour together. */
export class SheetDrawing {
  #below = ''
  #lines = new Map<string, Shape[]>()
  readonly #dashes = dashRoom()
  #letters = MOST_LETTERS

  /** The width of lines that have none of their own. */
  readonly pen: number

  constructor(pen: number) {
    this.pen = pen
  }

  add(colour: string, ...shapes: Shape[]): void {
    const lines = this.#lines.get(colour)
    if (lines) lines.push(...shapes)
    else this.#lines.set(colour, [...shapes])
  }

  write(colour: string, text: Text): void {
    this.#letters -= text.text.length
    if (this.#letters >= 0) this.add(colour, ...textShapes(text))
  }

  /** An area without an edge, under everything else. */
  fill(colour: string, shape: Shape): void {
    this.#below += `<path fill="${colour}" d="${pathData(shape)}"/>`
  }

  /** Something that is SVG already, such as a picture, under the lines. */
  place(element: string): void {
    this.#below += element
  }

  /** A line as its `stroke` list wants it; `usual` is for what the list leaves open. */
  stroke(list: KicadList, shape: Shape, usual: { colour: string; width: number }): void {
    const stroke = child(list, 'stroke') ?? []
    const colour = colourOf(stroke) ?? usual.colour
    const width = lineWidth(list) || usual.width
    this.add(colour, ...inStyle({ ...shape, width }, plainText(child(stroke, 'type')?.[1]), this.#dashes))
  }

  svg(): string {
    return this.#below + [...this.#lines].map(([colour, shapes]) => coloured(colour, paths(shapes))).join('')
  }
}

/** A colour that the designer chose; all zeros stand for none. */
export function colourOf(list: KicadList | undefined): string | undefined {
  const colour = child(list ?? [], 'color')
  if (!colour || num(['', colour], 'color', 4, 1) === 0) return undefined
  const part = (index: number) =>
    Math.min(255, Math.max(0, Math.round(Number(colour[index])) || 0))
      .toString(16)
      .padStart(2, '0')
  return `#${part(1)}${part(2)}${part(3)}`
}
