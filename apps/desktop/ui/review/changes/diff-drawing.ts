import { escaped } from '@orvenix/common/xml'
import { type DrawingBox, parseSvgViewBox, type Point } from '../../drawings/viewer/svg-geometry.ts'

// Drawings of comparisons are changed as text: they can hold megabytes, and a new one is shown with each click on a change.

/** A part by its reference or a net by its name, with the references of the parts that it joins. */
export interface DiffTarget {
  kind: 'part' | 'net'
  id: string
  refs?: string[]
}

const CAPTION = /<text(?=[\s>])[^<>]*>(?:PCB|Schematic) · green added · red removed · amber moved\/changed<\/text\s*>/g

/** The drawing without the caption that tells its colours: the page has a legend of its own. */
export const diffPreviewSvg = (svg: string): string =>
  /<svg\s[^<>]*\bdata-board-diff\s*=\s*(["'])(?:pcb|schematic)\1/.test(svg) ? svg.replace(CAPTION, '') : svg

/**
 * Shows the older revision at 0 percent, the newer one at 100, and both between them, in a drawing in which one lies
 * over the other.
 */
export function blendDiffOverlay(svg: string, percent: number): string {
  const shown = Number.isFinite(percent) ? Math.min(100, Math.max(0, percent)) : 50
  const opacity = { removed: (100 - shown) / 100, added: shown / 100 }
  return svg.replace(/<g(?=\s)[^<>]*>/g, (tag) => {
    const side = /\sclass="board-diff-(removed|added)"/.exec(tag)?.[1] as keyof typeof opacity | undefined
    return side ? tag.replace(/(\sopacity=")[^"]*"/, `$1${opacity[side]}"`) : tag
  })
}

const SELECTED = 'data-diff-selected'
const WIDEST_LINE = 0.65

/** The nearer the drawing is shown, the thinner are the lines: else the outlines of small parts would cover them. */
function markStyle({ height }: DrawingBox): string {
  const blue = (width: number) => `stroke:#2563eb!important;stroke-width:${Math.min(WIDEST_LINE, width)}!important`
  return `<style>[${SELECTED}] > rect{fill:#2563eb!important;fill-opacity:.2!important;${blue(height / 80)}}[${SELECTED}] > text{fill:#1d4ed8!important;font-weight:800}[${SELECTED}]:not(g){${blue(height / 40)}}</style>`
}

const FIRST_SVG = /<svg(?=[\s>])[^<>]*>/
const END = '</svg>'
const MARGIN = 3
/** A small part isn't shown any larger. */
const LEAST = { width: 16, height: 12 }

/** Marks a part or a net, and moves the drawing's box to it. Not found, the drawing stays as it is. */
export function selectDiffGeometry(
  svg: string,
  target: DiffTarget | null | undefined,
): { svg: string; found: boolean } {
  const box = target && parseSvgViewBox(svg)
  if (!box) return { svg, found: false }
  const [start, end] = [svg.search(FIRST_SVG) + 1, svg.lastIndexOf(END)]
  const inner = svg.slice(start, Math.max(start, end))
  if (FIRST_SVG.test(inner)) {
    const panels = selectedInPanels(inner, target)
    return panels.found
      ? { svg: svg.slice(0, start) + panels.svg + svg.slice(end), found: true }
      : { svg, found: false }
  }
  const { marked, points } = markedDrawing(svg, target)
  if (points.length === 0) return { svg, found: false }
  const frame = frameOf(points, box)
  const { x, y, width, height } = frame
  const framed = marked
    .replace(/(?<=\s)viewBox\s*=\s*(?:"[^"]*"|'[^']*')/, `viewBox="${x} ${y} ${width} ${height}"`)
    .replace(FIRST_SVG, (tag) => tag + markStyle(frame))
  return { svg: framed, found: true }
}

/** The same in drawings side by side, each with a box of its own. */
function selectedInPanels(inner: string, target: DiffTarget): { svg: string; found: boolean } {
  let found = false
  const end = inner.lastIndexOf(END) + END.length // so that none is searched for an end that isn't there
  const panels = inner.slice(0, end).replace(/<svg(?=[\s>])[^<>]*>[^]*?<\/svg>/g, (text) => {
    const panel = selectDiffGeometry(text, target)
    found ||= panel.found
    return panel.svg
  })
  return { svg: panels + inner.slice(end), found }
}

const TAG = /<(\/?)(svg|g|rect|line|polyline|circle|path)(?=[\s/>])([^<>]*?)(\/?)>/g

/** Where the shapes of an element lie in the drawing, and whether they belong to what is selected. */
interface Placed extends Point {
  scale: number
  selected: boolean
}

/** The drawing with what is selected marked in it, and the corners of its shapes. */
function markedDrawing(svg: string, { kind, id, refs = [] }: DiffTarget): { marked: string; points: Point[] } {
  const [own, parts] = [escaped(id), new Set(refs.map(escaped))]
  const isTarget = (of: Attributes) =>
    kind === 'part' ? of['data-ref'] === own : of['data-net'] === own || parts.has(of['data-ref'] ?? '')
  const open: Placed[] = []
  const points: Point[] = []
  const marked = svg.replace(TAG, (tag, closing: string, name: string, text: string, alone: string) => {
    const isGroup = name === 'svg' || name === 'g'
    if (closing) {
      if (isGroup) open.pop()
      return tag
    }
    const parent = open.at(-1) ?? { scale: 1, x: 0, y: 0, selected: false }
    const isFound = text.includes('data-') && isTarget(attributesOf(text))
    const selected = isFound || parent.selected
    if (isGroup && !alone) {
      const place = name === 'svg' && open.length > 0 ? viewportIn(parent, tag, attributesOf(text)) : parent
      open.push({ ...place, selected })
    }
    if (selected && !isGroup) {
      for (const { x, y } of cornersOf(name, attributesOf(text))) {
        const point = { x: parent.x + x * parent.scale, y: parent.y + y * parent.scale }
        if (Number.isFinite(point.x) && Number.isFinite(point.y)) points.push(point)
      }
    }
    return isFound ? `<${name}${text} ${SELECTED}="true"${alone}>` : tag
  })
  return { marked, points }
}

type Attributes = Record<string, string | undefined>

const attributesOf = (text: string): Attributes =>
  Object.fromEntries(
    [...text.matchAll(/(?<![\w:-])([\w:-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g)].map(([, name, double, single]) => [
      name,
      double ?? single,
    ]),
  )

const NUMBER = String.raw`[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?`
const PLAIN = new RegExp(`^${NUMBER}$`)
const NUMBERS = new RegExp(NUMBER, 'g')
/** Lengths with a unit say nothing about the drawing's own. */
const numberIn = (text: string | undefined): number => (text !== undefined && PLAIN.test(text) ? Number(text) : NaN)

function cornersOf(name: string, of: Attributes): Point[] {
  const at = (x: string, y: string) => ({ x: numberIn(of[x]), y: numberIn(of[y]) })
  if (name === 'rect') {
    const [x, y] = [numberIn(of['x'] ?? '0'), numberIn(of['y'] ?? '0')]
    return [
      { x, y },
      { x: x + numberIn(of['width']), y: y + numberIn(of['height']) },
    ]
  }
  if (name === 'line') return [at('x1', 'y1'), at('x2', 'y2')]
  if (name === 'circle') {
    const [{ x, y }, r] = [at('cx', 'cy'), numberIn(of['r'])]
    return [
      { x: x - r, y: y - r },
      { x: x + r, y: y + r },
    ]
  }
  const numbers = (of['points'] ?? of['d'] ?? '').match(NUMBERS)?.map(Number) ?? []
  return numbers.flatMap((y, index) => (index % 2 === 1 ? [{ x: numbers[index - 1] ?? NaN, y }] : []))
}

/** A drawing within another, fitted into the middle of its place. */
function viewportIn(parent: Placed, tag: string, of: Attributes): Placed {
  const box = parseSvgViewBox(tag)
  const [width, height] = [numberIn(of['width']), numberIn(of['height'])]
  const scale = box ? Math.min(width / box.width, height / box.height) : NaN
  if (!box || !Number.isFinite(scale) || scale <= 0) return parent
  const shift = (at: string | undefined, room: number, from: number, size: number) =>
    parent.scale * ((numberIn(at) || 0) + (room - size * scale) / 2 - from * scale)
  return {
    ...parent,
    scale: parent.scale * scale,
    x: parent.x + shift(of['x'], width, box.x, box.width),
    y: parent.y + shift(of['y'], height, box.y, box.height),
  }
}

function frameOf(points: Point[], own: DrawingBox): DrawingBox {
  let [minX, minY, maxX, maxY] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { x, y } of points) {
    ;[minX, minY] = [Math.min(minX, x), Math.min(minY, y)]
    ;[maxX, maxY] = [Math.max(maxX, x), Math.max(maxY, y)]
  }
  const width = Math.max(maxX - minX + 2 * MARGIN, Math.min(own.width, LEAST.width))
  const height = Math.max(maxY - minY + 2 * MARGIN, Math.min(own.height, LEAST.height))
  return { x: (minX + maxX - width) / 2, y: (minY + maxY - height) / 2, width, height }
}
