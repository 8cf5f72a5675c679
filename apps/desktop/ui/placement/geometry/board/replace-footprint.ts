import { electricalPads, geometry, namedText, setNamedText } from '@orvenix/common/kicad/footprint'
import { mirrorBack } from '@orvenix/common/kicad/flip'
import { child, children, clone, q, serialize, val, type KicadList } from '@orvenix/common/kicad/tree'
import { messageOf } from '@orvenix/common/message-of'
import { readFootprint, removeLists, renewIds } from './footprint-node.ts'
import { partOnBoard, type PlacementPart } from './session.ts'

/** What stays when a part gets another footprint: texts about the part, and its place in board and schematic. */
const KEPT_PROPERTIES = new Set(['Reference', 'Value', 'Datasheet', 'Description'])
const IDENTITY = ['uuid', 'tstamp', 'path', 'sheetname', 'sheetfile']

export interface ReplacementPreviewResult {
  /** The part with the new footprint, also when that doesn't fit. */
  candidate: PlacementPart
  /** Why it doesn't fit. */
  error: string | null
  compatible: boolean
  /** The pads of the present footprint. */
  pads: { number: string; net: string }[]
  oldSize: [width: number, height: number]
  newSize: [width: number, height: number]
}

/** Puts another footprint under a part. Nets follow the numbers of the pads, so both need the same. */
export function replaceFootprint(part: PlacementPart, text: string, name: string): void {
  if (part.locked) throw new Error('Unlock this part before replacing its footprint.')
  putFootprint(part, footprintFor(part, text), name)
}

/** The same with a footprint that lies on the part's side already. */
export function putFootprint(part: PlacementPart, node: KicadList, name: string): void {
  if (padNumbers(part.node) !== padNumbers(node)) {
    throw new Error(
      'Pad numbers differ. Choose a footprint with the same numbered pads; pin remapping is not supported.',
    )
  }
  const nets = netsOf(part.node)
  for (const pad of electricalPads(node)) {
    const net = nets.get(val(pad[1]))
    if (net) pad.push(clone(net))
  }
  for (const property of children(part.node, 'property')) {
    if (!KEPT_PROPERTIES.has(val(property[1]))) continue
    const present = children(node, 'property').find((entry) => val(entry[1]) === val(property[1]))
    if (present) present[2] = property[2] ?? '""'
    else node.push(clone(property))
  }
  // Boards of KiCad 6 and 7 have them as texts, not as properties.
  for (const text of ['Reference', 'Value'] as const) {
    const kept = namedText(part.node, text)
    if (kept) setNamedText(node, text, kept)
  }
  renewIds(node)
  for (const head of IDENTITY) {
    const own = child(part.node, head)
    if (!own) continue
    removeLists(node, head)
    node.push(clone(own))
  }
  if (name) node[1] = q(name)
  part.onBoard = partOnBoard(part)
  take(part, node, val(node[1]))
}

/** How a part would be with another footprint. Nothing is changed. */
export function replacementPreview(part: PlacementPart, text: string, name: string): ReplacementPreviewResult {
  const candidate = { ...part, locked: false }
  let error: string | null = null
  try {
    replaceFootprint(candidate, text, name)
  } catch (refusal) {
    error = messageOf(refusal)
    take(candidate, footprintFor(part, text), name)
  }
  return {
    candidate,
    error,
    compatible: error === null,
    pads: electricalPads(part.node).map((pad) => ({ number: val(pad[1]), net: val(child(pad, 'net')?.at(-1)) })),
    oldSize: sizeOf(part),
    newSize: sizeOf(candidate),
  }
}

/** A footprint from its file, on the part's side, at the origin. */
function footprintFor(part: PlacementPart, text: string): KicadList {
  const file = readFootprint(text)
  if (!file) throw new Error('Choose a .kicad_mod footprint.')
  return part.side === 'B' ? mirrorBack(file) : file
}

const padNumbers = (node: KicadList) =>
  [...new Set(electricalPads(node).map((pad) => val(pad[1])))].toSorted().join('|')

function netsOf(node: KicadList) {
  const nets = new Map<string, KicadList | undefined>()
  const written = (net: KicadList | undefined) => net && serialize(net)
  for (const pad of electricalPads(node)) {
    const [number, net] = [val(pad[1]), child(pad, 'net')]
    if (nets.has(number) && written(nets.get(number)) !== written(net)) {
      throw new Error('Duplicate pad number has conflicting nets.')
    }
    nets.set(number, net)
  }
  return nets
}

function take(part: PlacementPart, node: KicadList, footprint: string) {
  Object.assign(part, { node, footprint, originalAngle: 0, ...geometry(node) })
}

const sizeOf = ({ bounds }: PlacementPart): [number, number] => [bounds.maxX - bounds.minX, bounds.maxY - bounds.minY]
