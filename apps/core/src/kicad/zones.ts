import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { child, children, type KicadList, type KicadNode, parse, patch, q, val } from '@orvenix/common/kicad/tree'
import { PCB_PATH } from '@orvenix/model/project-files'
import { type KicadFolder, readMade } from './run.ts'

/** Has KiCad fill the zones of the board in its folder, and gives the board as it saves it. */
export async function refilled(at: KicadFolder): Promise<string> {
  const file = join(at.folder, PCB_PATH)
  await at.run(['pcb', 'drc', '--refill-zones', '--save-board', '-o', join(at.out, 'report'), file])
  return (await readMade(file)).toString()
}

/**
 * The text of a board with the filled areas of another text, and its teardrops, which KiCad makes anew. KiCad saves the whole
 * board in its newest form, which the user's colleagues may not be able to open, so nothing else is taken over.
 */
export function withFillsOf(saved: string, text: string): string {
  const made = children(parse(saved), 'zone')
  const fills = new Map(made.map((zone) => [idOf(zone), fillOf(zone)]))
  const root = parse(text)
  const numbers = new Map(children(root, 'net').map((net) => [val(net[2]), net[1] ?? '0']))
  const drops = made.filter(isTeardrop).map((zone) => inOlderForm(zone, numbers))
  const kept = root.filter((item) => typeof item === 'string' || item[0] !== 'zone' || !isTeardrop(item))
  const changed = kept.map((item): KicadNode => {
    const fill = typeof item !== 'string' && item[0] === 'zone' ? fills.get(idOf(item)) : undefined
    return fill ? withFill(item as KicadList, fill) : item
  })
  return patch(text, root, [...changed, ...drops])
}

const isFill = (part: KicadNode) => typeof part !== 'string' && part[0] === 'filled_polygon'
const isTeardrop = (zone: KicadList) => child(child(zone, 'attr') ?? [], 'teardrop') !== undefined
/** Boards before KiCad 8 have another name for it. */
const idOf = (zone: KicadList) => val((child(zone, 'uuid') ?? child(zone, 'tstamp'))?.[1])

/** "island" is written in a way that KiCad 9 refuses in boards from before KiCad 8, and it can be missing. */
const fillOf = (zone: KicadList): KicadList[] =>
  children(zone, 'filled_polygon').map((fill) =>
    fill.filter((part) => typeof part === 'string' || part[0] !== 'island'),
  )

/** Without the mark KiCad 9 takes the areas for those of KiCad 5, which had a line around them. */
const withFill = (zone: KicadList, fill: KicadList[]): KicadList => [
  ...zone.filter((part) => !isFill(part) && (typeof part === 'string' || part[0] !== 'filled_areas_thickness')),
  ['filled_areas_thickness', 'no'],
  ...fill,
]

/** KiCad 10 names the net of a zone, where older boards also have its number, and gives teardrops no id. */
function inOlderForm(zone: KicadList, numbers: Map<string, KicadNode>): KicadList {
  if (numbers.size === 0) return zone
  const name = val(child(zone, 'net')?.[1])
  const net: KicadList[] = [
    ['net', numbers.get(name) ?? '0'],
    ['net_name', q(name)],
    ['uuid', q(randomUUID())],
  ]
  const rest = zone.slice(1).filter((part) => typeof part === 'string' || part[0] !== 'net')
  return withFill(['zone', ...net, ...rest], fillOf(zone))
}
