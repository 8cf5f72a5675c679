import { moveOutlines, type Pose, pose, setPose, turnItems } from '@orvenix/common/kicad/pose'
import { flipped } from '@orvenix/common/kicad/flip'
import { child, children, clone, type KicadList, type KicadNode, parse, q, set, val } from '@orvenix/common/kicad/tree'
import { idOf } from '../../id-of.ts'
import type { BoardPart } from '../../pcb/scene.ts'
import { textOf } from '../../read.ts'
import type { SchematicSheet, SchematicSymbol } from '../../schematic/schematic.ts'
import { edgeMark } from './part-room.ts'

/** Since this version footprints have fields with a place, and say in lists of their own on which sheet they are drawn. */
const FIELDS_VERSION = 20230620

/** A footprint of a library as a board keeps it. */
export function freshPart(
  library: KicadList,
  name: string,
  id: (...name: (string | number)[]) => string,
  /** The part in whose place it stands. */
  old: BoardPart | undefined,
  version: number,
): KicadList {
  const mark = edgeMark(library)
  const items = structuredClone(library.filter((item) => item !== mark))
    .slice(2)
    .filter(
      (item) =>
        !['version', 'generator', 'generator_version', 'embedded_fonts', 'uuid', 'tstamp'].includes(String(item[0])),
    )
  for (const [index, item] of items.entries()) {
    if (typeof item !== 'string' && /^(?:fp_|pad$|property$|zone$|group$)/.test(String(item[0]))) {
      const old = item.findIndex((entry) => entry[0] === 'uuid' || entry[0] === 'tstamp')
      item.splice(old < 0 ? item.length : old, old < 0 ? 0 : 1, ['uuid', q(id('item', index))])
    }
  }
  const layer = items.findIndex((item) => item[0] === 'layer')
  const node = [
    'footprint',
    q(name),
    ...items.slice(0, layer + 1),
    ['uuid', q(id())],
    ['at', '0', '0', '0'],
    ...items.slice(layer + 1),
  ]
  if (!old) return node
  const turned = old.flipped ? flipped(node, version) : node
  if (old.locked) turned.splice(2, 0, child(old.node, 'locked') ?? 'locked')
  stand(turned, old, version)
  return turned
}

/** What a board says of a part that holds for no other of its kind. */
const OF_ONE_PART = new Set(['at', 'locked', 'uuid', 'tstamp', 'tedit', 'path', 'sheetname', 'sheetfile', 'units'])
const OF_ONE_PAD = new Set(['net', 'pinfunction', 'pintype', 'uuid', 'tstamp'])

/** The footprint of a part as a library would keep it: at the origin, on the front and joined to nothing. */
export function unplaced(part: BoardPart, version: number): KicadList {
  const node = part.flipped ? flipped(part.node, version) : clone(part.node)
  stand(node, { x: 0, y: 0, angle: 0 }, version)
  const isShared = (item: KicadNode) =>
    !OF_ONE_PART.has(String(typeof item === 'string' ? item : item[0])) &&
    (item[0] !== 'property' || /^(?:Reference|Value)$/.test(val(item[1])))
  return node
    .filter((item, index) => index < 2 || isShared(item))
    .map((item) =>
      item[0] === 'pad' && typeof item !== 'string' ? item.filter((entry) => !OF_ONE_PAD.has(String(entry[0]))) : item,
    )
}

/** Moves a part with everything that belongs to it. */
export function stand(node: KicadList, at: Pose, version: number): void {
  const from = pose(node)
  setPose(node, at, version)
  moveOutlines(node, from, at)
  if (at.angle !== from.angle) turnItems(node, ['pad', 'property', 'fp_text'], at.angle - from.angle)
}

export function setText(node: KicadList, name: string, text: string, version: number): void {
  const known = children(node, 'property')
  const field = known.find((entry) => val(entry[1]) === name)
  if (field && val(field[2]) !== text) field[2] = q(text)
  const older = children(node, 'fp_text').find((entry) => entry[1] === name.toLowerCase())
  if (older && !field && text) older[2] = q(text)
  if (field || !text || /^(?:Reference|Value|Footprint|ki_.*)$/.test(name)) return
  const id = idOf(textOf(node, 'uuid'), name)
  const about = `(at 0 0 0) (layer "F.Fab") (hide yes) (uuid ${q(id)}) (effects (font (size 1 1) (thickness 0.15)))`
  add(node, parse(`(property ${q(name)} ${q(text)} ${version < FIELDS_VERSION ? '' : about})`))
}

/** Says to which symbol of which sheet a part belongs: to any of its units. */
export function linkTo(
  node: KicadList,
  units: { symbol: SchematicSymbol; sheet: SchematicSheet }[],
  version: number,
): void {
  const paths = units.map(({ symbol, sheet }) => `/${[...sheet.identity.split('/').slice(1), symbol.uuid].join('/')}`)
  const [path = ''] = paths
  const sheet = units[0]?.sheet
  if (!sheet || paths.includes(textOf(node, 'path'))) return
  const places = {
    path,
    ...(version >= FIELDS_VERSION && { sheetname: sheet.hierarchyPath, sheetfile: sheet.file }),
  }
  for (const [head, value] of Object.entries(places)) {
    const present = child(node, head)
    if (!present) add(node, [head, q(value)])
    else if (val(present[1]) !== value) set(node, head, [q(value)])
  }
}

/** What a sheet says of a part's use holds for the board, too. */
export function setAttributes(node: KicadList, { inBom, dnp }: SchematicSymbol): void {
  const known = (child(node, 'attr') ?? []).slice(1)
  const wanted = Object.entries({ exclude_from_bom: !inBom, dnp })
  const others = known.filter((name) => !wanted.some(([own]) => own === name))
  const now = [...others, ...wanted.flatMap(([name, isSet]) => (isSet ? [name] : []))]
  if (now.length > 0) set(node, 'attr', now)
  else if (known.length > 0) node.splice(node.indexOf(child(node, 'attr') ?? ''), 1)
}

/** What comes before the drawings of a footprint. Its name and its layer have to stand first. */
const FIRST = new Set<KicadNode | undefined>(['layer', 'uuid', 'tstamp', 'tedit', 'at', 'descr', 'tags', 'property'])

const add = (node: KicadList, item: KicadList) =>
  node.splice(
    Math.max(
      1,
      node.findLastIndex((other) => typeof other !== 'string' && FIRST.has(other[0])),
    ) + 1,
    0,
    item,
  )

/** Puts the pads with a number on a net, or off all. */
export function setNet(node: KicadList, number: string, net: KicadList | undefined): void {
  for (const pad of children(node, 'pad')) {
    if (val(pad[1]) !== number) continue
    const at = pad.findIndex((item) => item[0] === 'net' && typeof item !== 'string')
    if (at >= 0) pad.splice(at, 1, ...(net ? [net] : []))
    else if (net) pad.push(net)
  }
}
