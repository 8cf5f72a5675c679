import { randomUUID } from 'node:crypto'
import { boardVersion } from '@orvenix/common/kicad/pose'
import { type KicadList, type KicadNode, patch } from '@orvenix/common/kicad/tree'
import { KICAD_PROJECT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { designRules } from '../pcb/rules.ts'
import { type BoardScene, readBoard, sceneOf } from '../pcb/scene.ts'
import { BoardDraft } from '../route/board-draft.ts'
import { deadEnds } from '../route/dead-ends.ts'
import { joinedCopper } from '../route/joints.ts'
import { finished } from '../route/work.ts'
import { withSize } from './board/board-size.ts'
import { flipped } from '@orvenix/common/kicad/flip'
import { withNetWidths } from './board/net-widths.ts'
import { newTroubles } from './board/new-troubles.ts'
import { NET_NAMES_PATH, type NetNames, savedNames, unnamedNet } from './saved-circuit.ts'
import { boardRoom } from './board/taken-room.ts'
import { narrowNote, widerTracks } from '../route/wider-tracks.ts'
import { withoutNewDeadEnds } from './board/without-dead-ends.ts'

export interface BoardEdit {
  /** Tracks of these nets get another width, in millimetres. */
  widths: { net: string; width: number }[]
  /** Tracks and vias of these nets go. */
  unroute: string[]
  /** So do those that lead nowhere. */
  deadEnds: boolean
  /** Of a rectangular board, in millimetres. */
  size?: { width: number; height: number } | undefined
  /** Parts that change to the other side. */
  sides: { reference: string; side: 'front' | 'back' }[]
}

/** Changes tracks, parts and the edge of a board, which no schematic knows. */
export async function editBoard(
  { widths, unroute, deadEnds: hasDeadEnds, size, sides }: BoardEdit,
  read: (path: string) => Promise<string | undefined>,
): Promise<{ files: Record<string, string>; notes: string[] }> {
  const text = await read(PCB_PATH)
  if (text === undefined) throw new Error('There is no board yet.')
  const notes: string[] = []
  const before = readBoard(text)
  const nets = netsOf(before, savedNames(await read(NET_NAMES_PATH)))
  const savedProject = await read(KICAD_PROJECT_PATH)
  const settings: unknown = JSON.parse(savedProject ?? '{}')
  let root = before.root
  for (const { net, width } of widths) {
    const scene = sceneOf(root)
    const wider = await widerTracks(scene, designRules(root, settings), { net: nets(net), width })
    root = root.flatMap((item): KicadNode[] => wider.tracks.get(item) ?? [item])
    const but = narrowNote(wider, width)
    notes.push(wider.tracks.size === 0 ? `${net} has no tracks yet.` : `${net}: ${but ?? `${width} mm wide now.`}`)
  }
  const project =
    savedProject !== undefined && widths.length > 0
      ? withNetWidths(
          savedProject,
          widths.map(({ net, width }) => ({ net: nets(net), width })),
          designRules(root, settings),
        )
      : savedProject
  const widened = sceneOf(root)
  const changed = new Map<KicadNode, KicadList | undefined>()
  for (const name of unroute) {
    const net = nets(name)
    const own = [...widened.tracks, ...widened.vias].filter((piece) => piece.net === net && !piece.locked)
    for (const { node } of own) changed.set(node, undefined)
    notes.push(`${own.length} tracks and vias of ${name} are gone.`)
  }
  const version = boardVersion(root)
  for (const { reference, side } of sides) {
    const parts = widened.parts.filter(({ ref }) => ref === reference)
    const [part] = parts
    if (!part || parts.length > 1) throw new Error(`This board has ${parts.length || 'no'} parts called ${reference}.`)
    if (part.locked) throw new Error(`${reference} is locked. Unlock it in KiCad.`)
    if (part.flipped !== (side === 'back')) changed.set(part.node, flipped(part.node, version))
    notes.push(`${reference} is on the ${side}.`)
  }
  const edited = root.flatMap((item): KicadNode[] => {
    const next = changed.has(item) ? changed.get(item) : item
    return next ? [next] : []
  })
  const sized = size ? withSize(edited, boardRoom(edited), size) : edited
  if (size) notes.push(`The board measures ${size.width} x ${size.height} mm.`)

  let draft = BoardDraft.of(patch(text, before.root, sized))
  if (hasDeadEnds) {
    const { gone, kept } = await finished(deadEnds(await finished(joinedCopper(draft.scene)), new Set()))
    draft = draft.withCut(gone, kept, randomUUID)
    notes.push(gone.size > 0 ? `Tracks and vias that led nowhere are gone: ${gone.size}.` : 'No track leads nowhere.')
  } else if (sides.length > 0) draft = await withoutNewDeadEnds(draft, before)
  const rules = designRules(draft.scene.root, settings)
  draft = await draft.withFilledZones(rules)
  notes.push(...(await newTroubles(before, draft.scene, rules)))
  const whole = draft.text()
  const files = {
    ...(whole !== text && { [PCB_PATH]: whole }),
    ...(project !== undefined && project !== savedProject && { [KICAD_PROJECT_PATH]: project }),
  }
  return { files, notes }
}

/** A net by its name, with or without the sheets before it. */
const netsOf =
  ({ nets, parts }: BoardScene, names: NetNames) =>
  (asked: string): string => {
    const found = nets.includes(asked) ? [asked] : nets.filter((name) => name.endsWith(`/${asked}`))
    const [only = unnamedNet(names, asked, parts)] = found
    if (found.length < 2 && only !== undefined) return only
    throw new Error(found.length > 1 ? `Which one: ${found.join(', ')}?` : `The board has no net ${asked}.`)
  }
