import type { Box } from '@orvenix/common/polygons'
import { escaped } from '@orvenix/common/xml'
import type { BoardDiff, BoardDiffFiles } from '@orvenix/model/board-diff'
import { isPlace } from '../shapes.ts'
import { short } from '../svg.ts'
import type { ComparedDocument } from './design-diff.ts'
import { around, type DrawnDesign, type DrawnLine, type DrawnPart, type DrawnText } from './drawn-design.ts'
import type { Pair } from './pair.ts'

export type DocumentKind = 'pcb' | 'schematic'

/** What has happened to a shape, and in which colour that is told. */
const COLOURS = { unchanged: '#64748b', changed: '#d97706', removed: '#dc2626', added: '#16a34a' }
type State = keyof typeof COLOURS

const TITLES: Record<DocumentKind, string> = { pcb: 'PCB', schematic: 'Schematic' }
/** How wide the lines around parts are, and how large their names at most, in millimetres. */
const PENS: Record<DocumentKind, { line: number; text: number }> = {
  pcb: { line: 0.1, text: 1.5 },
  schematic: { line: 0.25, text: 2 },
}
const LEAST_MARGIN = 3

/** SVG texts, by what a report calls their files. */
export type DiffDrawings = Partial<Record<keyof BoardDiffFiles, string>>

interface ShownPart extends DrawnPart {
  /** What it is called in the drawing, where that isn't its newer reference. */
  label?: string
  /** Where a part that has changed stood before. */
  was?: Box | undefined
}

interface Shown extends Omit<DrawnDesign, 'boxes' | 'parts'> {
  parts: ShownPart[]
}

/** Draws a document in both revisions; `diff` lists all that has changed between them. */
export function diffDrawings(
  kind: DocumentKind,
  drawn: Pair<DrawnDesign>,
  document: ComparedDocument,
  diff: BoardDiff,
): DiffDrawings {
  const older = named(drawn.older, document, 'older')
  const newer = named(drawn.newer, document, 'newer')
  const { minX, minY, maxX, maxY } = around([...older.boxes, ...newer.boxes])
  const margin = Math.max(LEAST_MARGIN, (maxX - minX) / 80)
  const [width, height] = [maxX - minX + 2 * margin, maxY - minY + 2 * margin]
  const box = [minX - margin, minY - margin, width, height].map(short).join(' ')
  const svg = (viewBox: string, content: string) =>
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}" data-board-diff="${kind}" font-family="sans-serif">${content}</svg>\n`
  const whole = (design: DrawnDesign, colour: string, more = '') =>
    `<g${more} fill="${colour}" stroke="${colour}">${shapes(kind, design)}</g>`
  const panel = (design: DrawnDesign, x: number) =>
    `<svg x="${short(x)}" y="0" width="${short(width)}" height="${short(height)}" viewBox="${box}">${whole(design, COLOURS.unchanged)}</svg>`
  const caption = `<text x="${short(minX)}" y="${short(minY - margin / 3)}" font-size="${short(margin / 2)}" fill="${COLOURS.unchanged}">${TITLES[kind]} · green added · red removed · amber moved/changed</text>`
  return {
    /** Both revisions in one, each shape in the colour of what has happened to it. */
    [`${kind}Structured`]: svg(box, caption + highlights(kind, { older, newer }, document, diff)),
    [`${kind}Overlay`]: svg(
      box,
      whole(older, COLOURS.removed, ' class="board-diff-removed" opacity="0.5"') +
        whole(newer, COLOURS.added, ' class="board-diff-added" opacity="0.5"'),
    ),
    [`${kind}SideBySide`]: svg(
      `0 0 ${short(2 * width + margin)} ${short(height)}`,
      panel(older, 0) + panel(newer, width + margin),
    ),
  }
}

/** A drawing that calls parts and nets as the list of changes does. */
function named(design: DrawnDesign, { refOf, netOf }: ComparedDocument, side: 'older' | 'newer'): DrawnDesign {
  const parts = design.parts.map((part) =>
    side === 'older' ? { ...part, ref: refOf(part.ref), label: part.ref } : part,
  )
  return { ...design, parts, lines: design.lines.map((line) => ({ ...line, net: netOf(line.net, side) })) }
}

function highlights(
  kind: DocumentKind,
  { older, newer }: Pair<DrawnDesign>,
  document: ComparedDocument,
  diff: BoardDiff,
): string {
  const layers: Record<State, Shown> = {
    unchanged: { lines: [], parts: [], texts: newer.texts },
    changed: { lines: [], parts: [], texts: [] },
    removed: { lines: [], parts: [], texts: [] },
    added: { lines: [], parts: [], texts: [] },
  }
  const changedNets = new Set(Object.values(diff.nets).flatMap((nets) => nets.map(({ name }) => name)))
  // Wires of a schematic are often only drawn in another way. On a board each piece of copper counts.
  const isNews = ({ net }: DrawnLine) => kind === 'pcb' || changedNets.has(net)
  const [before, after] = [older, newer].map(({ lines }) => new Map(lines.map((line) => [line.key, line.net])))
  for (const line of newer.lines) {
    const net = before?.get(line.key)
    const state =
      net === undefined ? (isNews(line) ? 'added' : 'unchanged') : net === line.net ? 'unchanged' : 'changed'
    layers[state].lines.push(line)
  }
  for (const line of older.lines) if (!after?.has(line.key) && isNews(line)) layers.removed.lines.push(line)

  const places = new Map(older.parts.map((part) => [part.ref, part.box]))
  for (const part of newer.parts) {
    const state = !document.older.has(part.ref) ? 'added' : document.reasons.has(part.ref) ? 'changed' : 'unchanged'
    const was = state === 'changed' && kind === 'pcb' ? places.get(part.ref) : undefined
    layers[state].parts.push({ ...part, was })
  }
  for (const part of older.parts) if (!document.newer.has(part.ref)) layers.removed.parts.push(part)
  return Object.entries(layers)
    .map(([state, content]) => {
      const colour = COLOURS[state as State]
      const pale = state === 'unchanged' ? ' stroke-opacity="0.6"' : ''
      return `<g fill="${colour}" stroke="${colour}"${pale}>${shapes(kind, content)}</g>`
    })
    .join('')
}

/** In the colour of the group around them. */
function shapes(kind: DocumentKind, { lines, parts, texts }: Shown): string {
  const pen = PENS[kind]
  return (
    linePaths(lines) +
    parts.map((part) => partGroup(part, pen)).join('') +
    texts.map((text) => textElement(text)).join('')
  )
}

/** Lines of a net that are as wide share an element. */
function linePaths(lines: DrawnLine[]): string {
  const paths = new Map<string, string[]>()
  for (const { net, width, data } of lines) {
    if (data === '') continue
    const start = `<path${net && ` data-net="${escaped(net)}"`} stroke-width="${short(width)}" d="`
    const known = paths.get(start)
    if (known) known.push(data)
    else paths.set(start, [data])
  }
  const content = [...paths].map(([start, data]) => `${start}${data.join('')}"/>`).join('')
  return content && `<g fill="none" stroke-linecap="round" stroke-linejoin="round">${content}</g>`
}

function partGroup({ ref, label = ref, box, pads, was }: ShownPart, pen: { line: number; text: number }): string {
  const { minX, minY, maxX, maxY } = box
  if (!isPlace(minX, minY, maxX, maxY)) return ''
  const frame = outline(box, `fill-opacity="0.1" stroke-width="${pen.line}"`)
  const isMoved = was && isPlace(...Object.values(was)) && outline(was, '') !== outline(box, '')
  const before = isMoved ? outline(was, `fill="none" stroke-width="${pen.line}" stroke-dasharray="0.4"`) : ''
  const [width, height] = [maxX - minX, maxY - minY]
  const size = Math.max(pen.text / 5, Math.min(pen.text, height * 0.8, (width * 1.5) / label.length))
  const name = textElement({ at: [(minX + maxX) / 2, (minY + maxY) / 2 + size / 3], size, text: label }, 'middle')
  const inside = pads && `<path d="${pads}" fill-opacity="0.4" stroke="none"/>`
  return `<g data-ref="${escaped(ref)}">${before}${frame}${inside}${name}</g>`
}

const outline = ({ minX, minY, maxX, maxY }: Box, style: string) =>
  `<rect x="${short(minX)}" y="${short(minY)}" width="${short(maxX - minX)}" height="${short(maxY - minY)}" ${style}/>`

/** With a pale edge, or nobody would read it on pads and tracks of its own colour. */
function textElement({ at: [x, y], size, text }: DrawnText, anchor = 'start'): string {
  if (!isPlace(x, y) || text === '') return ''
  const edge = `stroke="#fff" stroke-width="${short(size / 5)}" paint-order="stroke"`
  return `<text x="${short(x)}" y="${short(y)}" font-size="${short(size)}" text-anchor="${anchor}" ${edge}>${escaped(text)}</text>`
}
