import { circleThrough, type Point, pointDistance, sweep } from '@orvenix/common/polygons'
import { flatten, isPlace, type PathPoint, type Shape } from '../shapes.ts'
import { cutOpen } from './cut-open.ts'
import type { Ink } from './layer-ink.ts'
import type { Making } from './made-file.ts'

/** What the file is about, as its readers learn it: "Copper,L1,Top". */
interface About extends Making {
  fileFunction: string
  polarity: 'Positive' | 'Negative'
}

/** Some readers keep no more corners of an aperture, and draw the rest anywhere. */
const MOST_CORNERS = 48
/** Flatter arcs have centres beyond the numbers that readers take. */
const LARGEST_RADIUS = 1000

/** A Gerber file in its extended form (X2). Its places are those of the board, with y upwards. */
export function gerberFile(ink: Ink[], { fileFunction, polarity, version, generatedAt }: About): string {
  const plot = new Plot()
  for (const each of ink) plot.add(each)
  return [
    `%TF.GenerationSoftware,Tallvine,Tallvine,${version}*%`,
    `%TF.CreationDate,${generatedAt}*%`,
    '%TF.SameCoordinates,Original*%',
    `%TF.FileFunction,${fileFunction}*%`,
    `%TF.FilePolarity,${polarity}*%`,
    '%FSLAX46Y46*%',
    '%MOMM*%',
    '%LPD*%',
    'G75*',
    ...plot.apertures,
    ...plot.steps,
    'M02*',
    '',
  ].join('\n')
}

class Plot {
  readonly apertures: string[] = []
  readonly steps: string[] = []
  readonly #numbers = new Map<string, number>()
  #chosen = 0
  #about = ''

  add({ shapes, purpose, at, net, pin }: Ink) {
    const about = [
      ...(pin ? [`%TO.P,${attribute(pin.ref)},${attribute(pin.number)}*%`] : []),
      ...(net === undefined ? [] : [`%TO.N,${attribute(net || 'N/C')}*%`]),
    ].join('\n')
    if (about !== this.#about) this.steps.push(...(this.#about ? ['%TD*%'] : []), ...(about ? [about] : []))
    this.#about = about
    const stamp = at && shapes.length === 1 ? stampOf(shapes[0] as Shape, at) : undefined
    if (at && stamp) {
      this.#choose(stamp, purpose)
      this.steps.push(`${place(at)}D03*`)
      return
    }
    for (const shape of shapes) {
      if (!shape.points.every((point) => isPlace(...point))) continue
      if (shape.filled) this.#fill(shape, purpose)
      if (shape.width > 0) {
        this.#choose(`C,${length(shape.width)}`, purpose)
        this.#draw(shape)
      }
    }
  }

  /** Each definition becomes one aperture for each purpose. */
  #choose(definition: string, purpose: string) {
    const key = `${purpose} ${definition}`
    let number = this.#numbers.get(key)
    if (number === undefined) {
      number = 10 + this.#numbers.size
      this.#numbers.set(key, number)
      const isMacro = definition.includes('*')
      if (isMacro) this.apertures.push(`%AMShape${number}*`, `${definition}%`)
      const shape = isMacro ? `Shape${number}` : definition
      this.apertures.push(`%TA.AperFunction,${purpose}*%`, `%ADD${number}${shape}*%`, '%TD*%')
    }
    if (number !== this.#chosen) this.steps.push(`D${number}*`)
    this.#chosen = number
  }

  #fill({ points, holes = [] }: Shape, purpose: string) {
    const outline = holes.length > 0 ? cutOpen(flatten(points), holes.map(flatten)) : points
    if (outline.length < 3) return
    this.steps.push(`%TA.AperFunction,${purpose}*%`, 'G36*')
    this.#draw({ points: outline, closed: true })
    this.steps.push('G37*', '%TD.AperFunction*%')
  }

  #draw({ points, closed }: Pick<Shape, 'points' | 'closed'>) {
    const [first] = points
    if (!first) return
    let last: Point = [first[0], first[1]]
    const start = last
    this.steps.push(`${place(last)}D02*`, 'G01*')
    const lineTo = (to: Point) => {
      if (place(to) !== place(last)) this.steps.push(`${place(to)}D01*`)
      last = to
    }
    for (const point of points.slice(1)) {
      const [x, y, midX, midY] = point
      if (midX === undefined || midY === undefined) lineTo([x, y])
      else this.#arcTo(last, [midX, midY], [x, y], lineTo)
      last = [x, y]
    }
    if (closed) lineTo(start)
    // A line without length is a dot.
    if (points.length > 1 && this.steps.at(-1) === 'G01*') this.steps.push(`${place(last)}D01*`)
  }

  #arcTo(from: Point, mid: Point, to: Point, lineTo: (to: Point) => void) {
    const centre = circleThrough(from, mid, to)
    if (!centre || place(from) === place(to) || Math.hypot(from[0] - centre[0], from[1] - centre[1]) > LARGEST_RADIUS) {
      for (const point of flatten([from, [...to, ...mid]]).slice(1)) lineTo(point)
      return
    }
    // Seen from above with y upwards, what turns from x to y on the board runs clockwise.
    const way = sweep(centre, from, mid, to) > 0 ? 'G02*' : 'G03*'
    const [i, j] = [whole(centre[0] - from[0]), whole(from[1] - centre[1])]
    this.steps.push(way, `${place(to)}I${i}J${j}D01*`, 'G01*')
  }
}

/** In millionths of a millimetre. */
const whole = (value: number) => Math.round(value * 1e6) || 0
const place = ([x, y]: Point | PathPoint) => `X${whole(x)}Y${whole(-y)}`
const length = (value: number) => String(Math.round(value * 1e6) / 1e6 || 0)

/** Marks of the format itself can stand in attributes only by their numbers. */
const attribute = (text: string) =>
  text.replace(/[%*,\\\p{C}]/gu, (mark) => `\\u${mark.charCodeAt(0).toString(16).padStart(4, '0')}`)

/** A filled shape as an aperture, relative to the place where it is stamped; undefined for what has too many corners. */
function stampOf({ points, filled, width, holes = [] }: Shape, [x, y]: Point): string | undefined {
  if (!filled || width > 0 || holes.length > 0) return undefined
  const at = (point: Point): Point => [point[0] - x, y - point[1]]
  const corners = points.map((point) => at([point[0], point[1]]))
  const rounds = points.flatMap(([endX, endY, midX, midY], index) => {
    const from = corners[index - 1]
    if (!from || midX === undefined || midY === undefined) return []
    const centre = circleThrough(from, at([midX, midY]), at([endX, endY]))
    return centre ? [{ centre, radius: Math.hypot(from[0] - centre[0], from[1] - centre[1]) }] : []
  })
  const [round] = rounds
  if (round && points.length === 3) {
    return isZero(...round.centre) ? `C,${length(2 * round.radius)}` : undefined
  }
  const [a, b, c] = corners as [Point, Point, Point]
  if (corners.length === 4 && isZero(a[0] + c[0], a[1] + c[1]) && (isZero(a[1] - b[1]) || isZero(a[0] - b[0]))) {
    return `R,${length(Math.abs(a[0] - c[0]))}X${length(Math.abs(a[1] - c[1]))}`
  }
  const outline = corners.filter((corner, index) => {
    const before = corners.at(index - 1) as Point
    return !isZero(corner[0] - before[0], corner[1] - before[1])
  })
  if (outline.length < 3 || outline.length > MOST_CORNERS) return undefined
  const pairs = [...outline, outline[0] as Point].map((corner) => corner.map(length).join(','))
  // Rounded corners are whole discs, if these lie within the pad: the cut of another corner may be deeper.
  const isCut = points.some((point, index) => {
    const [from, to] = [corners[index - 1], corners[index] as Point]
    return (
      from && point.length === 2 && rounds.some((disc) => pointDistance(disc.centre, from, to) < disc.radius - 1e-6)
    )
  })
  if (isCut) return undefined
  const discs = rounds.map(({ centre, radius }) => `1,1,${[2 * radius, ...centre].map(length).join(',')}*`)
  return [`4,1,${outline.length},${pairs.join(',')},0*`, ...new Set(discs)].join('\n')
}

const isZero = (...values: number[]) => values.every((value) => Math.abs(value) < 1e-6)
