import { escaped } from '@orvenix/common/xml'
import type { PartPosition } from '../../../data/accessors/saved-parts.ts'
import type { DrawingBox } from '../viewer/svg-geometry.ts'

/** What a part looks like on a drawing of its board. */
export interface PartShape {
  ref: string
  /** Where the part stands there. */
  at: PartPosition
  box: DrawingBox
  /** Its outline and its pads, as data of SVG paths in the board's millimetres. */
  body: string
  pads: PadShape[]
}

interface PadShape {
  d: string
  /** Of pads that are drawn as lines. */
  width: number
}

interface DrawnPart {
  ref: string
  box: DrawingBox
  /** Around the part, for drawings that don't tell its parts apart. */
  hull: readonly { x: number; y: number }[]
}

const PART = '<g class="bp-part" data-ref="'
const PATH = /<path class="bp-(body|pad)"[^>]*>/g

export function partShape(svg: string, { ref, box, hull }: DrawnPart, { x, y, rotation }: PartPosition): PartShape {
  const start = svg.indexOf(`${PART}${escaped(ref)}"`)
  const end = svg.indexOf(PART, start + 1)
  const drawn = start < 0 ? [] : svg.slice(start, end < 0 ? undefined : end).matchAll(PATH)
  const shape: PartShape = { ref, at: { x, y, rotation }, box, body: '', pads: [] }
  for (const [path, kind] of drawn) {
    const d = attribute(path, 'd')
    if (kind === 'body') shape.body = d
    else shape.pads.push({ d, width: Number(attribute(path, 'stroke-width')) || 0 })
  }
  if (!shape.body) shape.body = `M${hull.map((corner) => `${corner.x} ${corner.y}`).join('L')}Z`
  return shape
}

const attribute = (tag: string, name: string): string => new RegExp(` ${name}="([^"]*)"`).exec(tag)?.[1] ?? ''
