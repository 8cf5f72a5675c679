import { q, type KicadList, type KicadNode } from './tree.ts'

/** A footprint by its measures, in millimetres. */
export interface FootprintFigure {
  /** Library and name. */
  name: string
  /** What people call it. */
  title?: string
  attr: string[]
  /** `is` names a property, or is the text itself. */
  texts: { is: string; at: number[]; layer: string; size: number; thickness: number }[]
  shapes: { kind: string; layer: string; width: number; points: number[]; fill?: boolean }[]
  pads: FigurePad[]
  /** To other copper, where it isn't the board's. */
  clearance?: number
  model?: { path: string }
}

export interface FigurePad {
  number: string
  type: string
  shape: string
  at: number[]
  size: number[]
  layers: string[]
  drill?: number[]
  /** How round the corners are. */
  ratio?: number
  removeUnusedLayers?: boolean
}

/** KiCad's version of the files that the measures come from. */
const VERSION = '20260206'

/** The footprint as a library keeps it. */
export function footprintNode(figure: FootprintFigure): KicadList {
  const { name, title, attr, texts, shapes, pads, clearance, model } = figure
  const ownName = name.slice(name.indexOf(':') + 1)
  const written: Record<string, string> = { Reference: 'REF**', Value: ownName }
  return [
    'footprint',
    q(ownName),
    ['version', VERSION],
    ['generator', '"orvenix"'],
    ['layer', '"F.Cu"'],
    ...(title ? [['descr', q(title)]] : []),
    ...texts.flatMap((text) =>
      written[text.is] ? [['property', q(text.is), q(written[text.is]), ...look(text)]] : [],
    ),
    ...(clearance === undefined ? [] : [['clearance', String(clearance)]]),
    ['attr', ...attr],
    ...shapes.map(shapeNode),
    ...texts.flatMap((text) => (written[text.is] ? [] : [['fp_text', 'user', q(text.is), ...look(text)]])),
    ...pads.map(padNode),
    ['embedded_fonts', 'no'],
    ...(model ? [modelNode(model.path)] : []),
  ]
}

const numbers = (values: number[]) => values.map(String)

function look({ at, layer, size, thickness }: FootprintFigure['texts'][number]): KicadNode[] {
  const font = ['font', ['size', String(size), String(size)], ['thickness', String(thickness)]]
  return [
    ['at', ...numbers(at)],
    ['layer', q(layer)],
    ['effects', font],
  ]
}

/** What the points of a shape are called; those of others are its corners. */
const POINTS: Record<string, string[]> = {
  line: ['start', 'end'],
  rect: ['start', 'end'],
  circle: ['center', 'end'],
  arc: ['start', 'mid', 'end'],
}

function shapeNode({ kind, layer, width, points, fill }: FootprintFigure['shapes'][number]): KicadList {
  const pairs = points.flatMap((x, index) => (index % 2 ? [] : [numbers([x, points[index + 1]!])]))
  const named = POINTS[kind]?.map((head, index): KicadList => [head, ...pairs[index]!])
  return [
    `fp_${kind}`,
    ...(named ?? [['pts', ...pairs.map((pair) => ['xy', ...pair])]]),
    ['stroke', ['width', String(width)], ['type', 'solid']],
    ...(kind === 'line' || kind === 'arc' ? [] : [['fill', fill ? 'yes' : 'no']]),
    ['layer', q(layer)],
  ]
}

function padNode(pad: FigurePad): KicadList {
  const { number, type, shape, at, size, layers, drill, ratio, removeUnusedLayers } = pad
  return [
    'pad',
    q(number),
    type,
    shape,
    ['at', ...numbers(at)],
    ['size', ...numbers(size)],
    ...(drill ? [['drill', ...(drill.length > 1 ? ['oval'] : []), ...numbers(drill)]] : []),
    ['layers', ...layers.map(q)],
    ...(removeUnusedLayers === undefined ? [] : [['remove_unused_layers', removeUnusedLayers ? 'yes' : 'no']]),
    ...(ratio === undefined ? [] : [['roundrect_rratio', String(ratio)]]),
  ]
}

function modelNode(path: string): KicadList {
  const xyz = (head: string, value: string): KicadList => [head, ['xyz', value, value, value]]
  return ['model', q(`\${KICAD9_3DMODEL_DIR}/${path}`), xyz('offset', '0'), xyz('scale', '1'), xyz('rotate', '0')]
}

/** The file as KiCad writes it: each list on lines of its own, with tabs. */
export function footprintText(figure: FootprintFigure): string {
  return `${fileText(footprintNode(figure), '\r\n')}\r\n`
}

function fileText(list: KicadList, lineStart: string): string {
  const pieces = list.map((element, index) => {
    if (typeof element !== 'string') return `${lineStart}\t${fileText(element, `${lineStart}\t`)}`
    return index > 0 ? ` ${element}` : element
  })
  return `(${pieces.join('')}${list.some((element) => typeof element !== 'string') ? lineStart : ''})`
}
