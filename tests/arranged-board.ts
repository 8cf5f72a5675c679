import { rect, type Polygon } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../apps/desktop/ui/placement/geometry/board/session.ts'

/** A part that takes 2 × 2 mm around its place, with one pad in the middle for each net. Its name is its id, too. */
export function part(
  id: string,
  x: number,
  y: number,
  {
    w = 2,
    h = 2,
    nets = [] as string[],
    ...more
  }: Partial<PlacementPart> & { w?: number; h?: number; nets?: string[] } = {},
): PlacementPart {
  const box = { shape: 'rect', x: 0, y: 0, angle: 0, w: 1, h: 1 }
  const pad = { ...box, type: 'smd', sides: more.side ?? 'F', drill: 0, clearance: 0, node: [] }
  return {
    id,
    ref: id,
    value: '',
    footprint: 'Test:Part',
    x,
    y,
    angle: 0,
    originalAngle: 0,
    side: 'F',
    locked: false,
    node: ['footprint', '"Test:Part"'],
    pads: nets.map((net, index) => ({ ...pad, number: String(index + 1), net })),
    obstacles: [],
    completesEdge: false,
    shapes: [],
    contours: [rect([-w / 2, -h / 2], [w / 2, h / 2])],
    contourSides: [more.side ?? 'F'],
    geometrySource: 'courtyard',
    bounds: { minX: -w / 2, minY: -h / 2, maxX: w / 2, maxY: h / 2 },
    ...more,
  }
}

/** A board of 50 × 40 mm in the corner of its sheet. */
export function arranged(parts: PlacementPart[], more: Partial<PlacementSession> = {}): PlacementSession {
  return {
    schema: 'placement-lab/v5',
    name: 'board',
    root: ['kicad_pcb'],
    parts,
    board: { x: 0, y: 0, w: 50, h: 40 },
    outline: [],
    outlineInferred: true,
    resized: false,
    clearance: 0,
    edgeClearance: 0,
    spacingGuidelines: { enabled: false, courtyard: 0, edge: 0 },
    ...more,
  }
}

/** Where its parts stand. */
export const places = ({ parts }: PlacementSession) =>
  Object.fromEntries(parts.map(({ id, x, y, angle }) => [id, angle ? [x, y, angle] : [x, y]]))

/** Cut-outs and other outlines of a board that was resized. */
export const outlines = (...loops: [left: number, top: number, right: number, bottom: number][]): Polygon[] =>
  loops.map(([left, top, right, bottom]) => rect([left, top], [right, bottom]))
