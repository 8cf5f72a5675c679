import sharp from 'sharp'
import { flatten, type PathPoint, type Shape, circlePoints, rectPoints } from '../board/shapes.ts'
import { textShapes } from '../board/stroke-text.ts'
import { coloured, paths, svgDocument } from '../board/svg.ts'

const INK = '#24303a'

/** A drawing in millimetres: what is filled lies below the lines, and those below the words. */
export class Picture {
  readonly #width: number
  readonly #height: number
  #content = ''

  constructor(width: number, height: number) {
    this.#width = width
    this.#height = height
  }

  box(x: number, y: number, width: number, height: number, colour: string, corner = 2): this {
    const points = rectPoints(width, height, corner).map((point) =>
      point.map((value, axis) => value + (axis % 2 ? y + height / 2 : x + width / 2)),
    ) as PathPoint[]
    return this.#add(colour, { points, closed: true, filled: true, width: 0 })
  }

  disc(x: number, y: number, radius: number, colour: string): this {
    return this.#add(colour, { points: circlePoints([x, y], radius), closed: true, filled: true, width: 0 })
  }

  line(points: PathPoint[], colour = INK, width = 0.8): this {
    return this.#add(colour, { points: flatten(points), closed: false, filled: false, width })
  }

  text(text: string, x: number, y: number, size = 4, colour = INK): this {
    const font = { width: size, height: size, thickness: size / 8, angle: 0, mirrored: false, italic: false }
    return this.#add(colour, ...textShapes({ text, x, y, ...font, horizontal: 'center', vertical: 'center' }))
  }

  #add(colour: string, ...shapes: Shape[]): this {
    this.#content += coloured(colour, paths(shapes))
    return this
  }

  png(): Promise<Buffer> {
    const svg = svgDocument({ minX: 0, minY: 0, maxX: this.#width, maxY: this.#height }, this.#content)
    return sharp(Buffer.from(svg), { density: 150 })
      .flatten({ background: '#fbfaf7' })
      .png({ palette: true })
      .toBuffer()
  }
}

export const wiring = (): Promise<Buffer> =>
  new Picture(160, 60)
    .box(6, 18, 40, 24, '#d9e3ea')
    .text('USB charger', 26, 30, 3.6)
    .box(62, 14, 36, 32, '#3e8049')
    .text('USB timer', 80, 30, 3.6, '#ffffff')
    .box(118, 18, 34, 24, '#f3dfa6')
    .text('Lamp', 135, 30, 3.6)
    .line(
      [
        [46, 30],
        [62, 30],
      ],
      '#c0392b',
      1.4,
    )
    .line(
      [
        [98, 27],
        [118, 27],
      ],
      '#c0392b',
      1.4,
    )
    .line(
      [
        [98, 33],
        [118, 33],
      ],
      INK,
      1.4,
    )
    .text('5 V', 53, 25, 3)
    .text('OUT', 108, 22, 3)
    .text('GND', 108, 38, 3)
    .png()

export const frontLabel = (): Promise<Buffer> =>
  new Picture(90, 54)
    .box(5, 5, 80, 44, '#24303a', 5)
    .text('Start', 24, 15, 4, '#ffffff')
    .disc(24, 30, 8, '#e6ebdf')
    .text('On', 50, 15, 3.4, '#ffffff')
    .disc(50, 24, 2.4, '#4fc26a')
    .text('30 min', 68, 15, 3.4, '#ffffff')
    .disc(68, 24, 2.4, '#e8b53a')
    .text('Error', 50, 36, 3.4, '#ffffff')
    .disc(50, 42, 2.4, '#e5484d')
    .png()

export const lampSketch = (): Promise<Buffer> =>
  new Picture(150, 120)
    .line(
      [
        [30, 104],
        [74, 103],
      ],
      INK,
      1.2,
    )
    .line(
      [
        [36, 104],
        [38, 96],
        [66, 95],
        [69, 103],
      ],
      INK,
      1.2,
    )
    .line(
      [
        [52, 95],
        [50, 60],
        [77, 37.5],
      ],
      INK,
      1.2,
    )
    .disc(50, 60, 2.4, INK)
    .line(
      [
        [78, 26],
        [98, 40],
        [104, 56],
        [66, 30],
        [78, 26],
      ],
      INK,
      1.2,
    )
    .line(
      [
        [96, 62],
        [102, 74],
      ],
      '#e0a526',
      1.2,
    )
    .line(
      [
        [84, 56],
        [86, 70],
      ],
      '#e0a526',
      1.2,
    )
    .line(
      [
        [74, 48],
        [70, 60],
      ],
      '#e0a526',
      1.2,
    )
    .text('warm white', 122, 70, 4)
    .text('touch to dim', 103, 98, 4)
    .line(
      [
        [84, 98],
        [70, 99],
      ],
      '#4a78a8',
      0.7,
    )
    .text('USB-C', 14, 90, 4)
    .line(
      [
        [21, 94],
        [34, 100],
      ],
      '#4a78a8',
      0.7,
    )
    .png()

/** A plug with its wires in their colours. */
export function plug(name: string, wires: [name: string, colour: string][]): Promise<Buffer> {
  const picture = new Picture(110, 24 + wires.length * 9).text(name, 55, 9, 4.4)
  picture.box(10, 16, 22, wires.length * 9, '#e9e4d8', 1.5)
  for (const [index, [wire, colour]] of wires.entries()) {
    const y = 20.5 + index * 9
    picture
      .line(
        [
          [24, y],
          [72, y],
        ],
        colour,
        2.4,
      )
      .text(String(index + 1), 17, y, 3.6)
      .text(wire, 88, y, 3.8)
  }
  return picture.png()
}
