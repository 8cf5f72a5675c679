/*
 * Sorts the holes of pads and vias into lists by plating and by the copper layers they join, then
 * writes each list as the text of a drill file. Holes that go through the whole board share the
 * plated file with pads, while other vias are grouped by their first and last layer. Within a
 * file, holes are grouped again by tool. Board coordinates have y pointing down, so it is negated
 * on output.
 */
import { worldPoint } from '@orvenix/common/kicad/pose'
import type { Point } from '@orvenix/common/polygons'
import { isPlace } from '../shapes.ts'
import type { BoardScene } from '../pcb/scene.ts'
import type { MadeFile, Making } from './made-file.ts'

interface Drilled {
  /** Of the tool. */
  diameter: number
  /** One place, or both ends of a slot. */
  ways: [Point] | [Point, Point]
  /**
   * Decides the declared use of the tool, so a via and a pin of equal diameter get separate tools.
   */
  isVia: boolean
}

/** Excellon files: one for plated holes, one for the others, and one for each pair of layers that buried vias join. */
export function drillFiles(scene: BoardScene, making: Making): MadeFile[] {
  const { copper, parts, vias } = scene
  // Copper layers are counted from 1 at the front, so this is also the number of the back layer.
  const last = copper.length
  const [plated, bare]: [Drilled[], Drilled[]] = [[], []]
  for (const { hole } of parts.flatMap(({ pads }) => pads)) {
    if (!hole) continue
    const { width, height } = hole
    const diameter = Math.min(width, height)
    // Half the way that the tool travels, along the longer side only. A slot 3 wide and 1 high
    // needs a tool of 1 and gives x = 1, y = 0, so its ends lie 1 to each side of the centre
    // before worldPoint turns and moves them.
    const [x, y] = [(width - diameter) / 2, (height - diameter) / 2]
    const ways: Drilled['ways'] =
      width === height ? [[hole.x, hole.y]] : [worldPoint(hole, -x, -y), worldPoint(hole, x, y)]
    ;(hole.plated ? plated : bare).push({ diameter, ways, isVia: false })
  }
  const spans = new Map<string, { from: number; to: number; holes: Drilled[] }>()
  for (const via of vias) {
    // indexOf gives -1 for a name that isn't among the copper layers, which becomes 0 here.
    const ends = via.layers.map((layer) => copper.indexOf(layer) + 1)
    const [from, to] = [Math.min(...ends), Math.max(...ends)]
    const hole: Drilled = { diameter: via.drill, ways: [[via.x, via.y]], isVia: true }
    // Through vias need no file of their own.
    if (from <= 1 && to === last) {
      plated.push(hole)
      continue
    }
    const span = spans.get(`${from} ${to}`) ?? { from, to, holes: [] }
    spans.set(`${from} ${to}`, span)
    span.holes.push(hole)
  }
  const file = (name: string, fileFunction: string, holes: Drilled[]) => ({
    name: `board-${name}.drl`,
    data: excellon(holes, fileFunction, making),
  })
  // The first two files are made even when they hold no holes.
  return [
    file('PTH', `Plated,1,${last},PTH`, plated),
    file('NPTH', `NonPlated,1,${last},NPTH`, bare),
    ...[...spans.values()].map(({ from, to, holes }) => {
      // On four layers, 1 to 2 is blind because it reaches an outer side, and 2 to 3 is buried.
      const kind = from === 1 || to === last ? 'Blind' : 'Buried'
      const name = [from, to].map((number) => copper[number - 1]?.replace('.', '_')).join('-')
      return file(`PTH-${name}`, `Plated,${from},${to},${kind}`, holes)
    }),
  ]
}

function excellon(drilled: Drilled[], fileFunction: string, { version, generatedAt }: Making): string {
  // A slot is dropped whole when either of its ends is no valid place.
  const holes = drilled.filter(({ diameter, ways }) => diameter > 0 && ways.every((way) => isPlace(...way)))
  const isPlated = fileFunction.startsWith('Plated')
  const tools = new Map<string, { about: string; diameter: number; holes: Drilled[] }>()
  // Map keeps the order of insertion, so tools are numbered from the narrowest up, with vias
  // before pins at equal diameter.
  for (const hole of holes.toSorted((a, b) => a.diameter - b.diameter || Number(b.isVia) - Number(a.isVia))) {
    const use = hole.isVia ? 'ViaDrill' : 'ComponentDrill'
    const about = isPlated ? `Plated,PTH,${use}` : `NonPlated,NPTH,${use}`
    // Diameters are compared as they are printed: 0.3 and 0.3001 both read 0.300 and share a tool.
    const key = `${about} ${hole.diameter.toFixed(3)}`
    const tool = tools.get(key) ?? { about, diameter: hole.diameter, holes: [] }
    tools.set(key, tool)
    tool.holes.push(hole)
  }
  // The tool table and the list of holes both number from this array; their T numbers match only
  // while both keep its order.
  const used = [...tools.values()]
  return [
    'M48',
    // The time first: gerbv takes a file without holes for one only if a number follows the first T of a line.
    `; DRILL file, ${generatedAt}, Tallvine ${version}`,
    '; FORMAT={-:-/ absolute / metric / decimal}',
    `; #@! TF.CreationDate,${generatedAt}`,
    `; #@! TF.GenerationSoftware,Tallvine,Tallvine,${version}`,
    `; #@! TF.FileFunction,${fileFunction}`,
    'FMAT,2',
    'METRIC',
    ...used.flatMap(({ about, diameter }, index) => [
      `; #@! TA.AperFunction,${about}`,
      `T${index + 1}C${diameter.toFixed(3)}`,
    ]),
    '%',
    'G90',
    'G05',
    ...used.flatMap((tool, index) => [
      `T${index + 1}`,
      ...tool.holes.map(({ ways: [start, end] }) => place(start) + (end ? `G85${place(end)}` : '')),
    ]),
    'M30',
    '',
  ].join('\n')
}

/** Always with a decimal point: without one, readers take numbers for thousandths. */
const place = ([x, y]: Point) => `X${x.toFixed(4)}Y${(-y).toFixed(4)}`
