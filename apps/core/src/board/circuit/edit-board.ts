/*
 * Applies the changes of a `BoardEdit` to a saved board and returns the texts of the files to
 * write, with notes on what happened. One draft goes through the steps in a fixed order: widths,
 * removed tracks, sides, size, dead ends and the places of references. Each step starts from the
 * draft the last one left, while the scene from before stays as it was for comparison.
 * `settledBoard` then turns the result into text, and the ids of copper left without a purpose are
 * gathered from both scenes. Nothing is written here, so an error at any step leaves the project
 * untouched.
 */
import { randomUUID } from 'node:crypto'
import type { KicadList, KicadNode } from '@orvenix/common/kicad/tree'
import { flipped } from '@orvenix/common/kicad/flip'
import { KICAD_PROJECT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { staleCopper } from '../pcb/copper/stale-copper.ts'
import { oppositeCopper } from '../pcb/layers.ts'
import { partCalled } from '../pcb/part-names.ts'
import { designRules } from '../pcb/rules.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { asIfFilled } from '../pcb/zones/moved-ground.ts'
import { writtenId } from '../read.ts'
import { BoardDraft } from '../route/board-draft.ts'
import { deadEnds, deadPieces } from '../route/dead-ends.ts'
import { joinedCopper } from '../route/joints.ts'
import { narrowNote, widerTracks } from '../route/wider-tracks.ts'
import { finished } from '../route/work.ts'
import { refuseCutOff, resized, withoutCutOff } from './board/board-size.ts'
import { cutLabels } from './board/left-labels.ts'
import { movedInside } from './board/moved-inside.ts'
import { withNetWidths } from './board/net-widths.ts'
import { listed } from './board/new-troubles.ts'
import { withClearReferences } from './board/part-texts.ts'
import { settledBoard } from './board/settled-board.ts'
import { noNet } from './design-lines.ts'
import { NET_NAMES_PATH, type NetNames, savedNames, unnamedNet } from './saved-circuit.ts'

/**
 * A net that is both in `widths` and in `unroute` gets its width first and then loses its tracks,
 * but the project keeps the width.
 */
export interface BoardEdit {
  /** Tracks of these nets get another width, in millimetres. */
  widths: { net: string; width: number }[]
  /** Tracks and vias of these nets go. */
  unroute: string[]
  /** So do those that lead nowhere. */
  deadEnds: boolean
  /** Of a rectangular board, in millimetres. */
  size?: { width: number; height: number } | undefined
  /** Whether parts beyond a smaller edge move to where there is room, and lose their tracks. */
  arrange?: boolean | undefined
  /** Parts that change to the other side. */
  sides: { reference: string; side: 'front' | 'back' }[]
}

/**
 * Changes tracks, parts and the edge of a board, which no schematic knows. `left` are the ids of parts on another side, and of
 * tracks and vias that these no longer reach, or that led on into what has gone.
 */
export async function editBoard(
  { widths, unroute, deadEnds: hasDeadEnds, size, arrange, sides }: BoardEdit,
  read: (path: string) => Promise<string | undefined>,
): Promise<{ files: Record<string, string>; notes: string[]; left: string[] }> {
  const text = await read(PCB_PATH)
  if (text === undefined) throw new Error('There is no board yet.')
  const notes: string[] = []
  const given = BoardDraft.ofSaved(text)
  const before = given.scene
  // Names are looked up among the nets the board had at the start, however the draft changes
  // later.
  const nets = netsOf(before, savedNames(await read(NET_NAMES_PATH)))
  const savedProject = await read(KICAD_PROJECT_PATH)
  const settings: unknown = JSON.parse(savedProject ?? '{}')
  const rules = designRules(before.root, settings)
  let draft = given
  for (const { net, width } of widths) {
    // Works on the latest draft, so widening one net takes the wider tracks of those before it
    // into account.
    const wider = await widerTracks(draft.scene, rules, { net: nets(net), width })
    draft = draft.withTracks(wider.tracks)
    const but = narrowNote(wider, width)
    notes.push(wider.tracks.size === 0 ? `${net} has no tracks yet.` : `${net}: ${but ?? `${width} mm wide now.`}`)
  }
  // The width goes into the project even for a net that has no tracks yet. Where no project is
  // saved, none is created.
  const project =
    savedProject !== undefined && widths.length > 0
      ? withNetWidths(
          savedProject,
          widths.map(({ net, width }) => ({ net: nets(net), width })),
          rules,
        )
      : savedProject
  for (const name of unroute) {
    const net = nets(name)
    // Locked tracks and vias stay, and the note doesn't count them.
    const own = [...draft.scene.tracks, ...draft.scene.vias].filter((piece) => piece.net === net && !piece.locked)
    draft = draft.without(new Set(own.map(({ node }) => node)))
    notes.push(`${own.length} tracks and vias of ${name} are gone.`)
  }
  /** References, and where several parts share one, which of them. */
  const [moved, placed] = [new Set<string>(), new Set<string>()]
  for (const { reference, side } of sides) {
    // Taken from the current draft, because the exchange below finds the part by the identity of
    // its node.
    const part = partCalled(draft.scene.parts, reference)
    if (part.locked) throw new Error(`${reference} is locked. Unlock it in KiCad.`)
    // A part that is on the asked side already isn't turned. The note is still given, but the
    // draft stays the same.
    if (part.flipped !== (side === 'back')) {
      const turned = flipped(part.node, before.version, oppositeCopper(before.layers))
      draft = draft.withLists((list) => (list === part.node ? turned : list))
      moved.add(part.ref)
      placed.add(reference)
    }
    notes.push(`${reference} is on the ${side}.`)
  }
  let beyond: ReadonlySet<KicadNode> = new Set()
  if (size) {
    // Only a trial: `draft` takes over the new size after `refuseCutOff` has let it pass.
    const smaller = resized(draft, size)
    const inside = arrange ? await movedInside(before, smaller, rules) : undefined
    const fitted = inside ?? (await withoutCutOff(before, smaller, rules))
    refuseCutOff(before, fitted.draft.scene, size)
    draft = fitted.draft
    beyond = fitted.gone
    notes.push(`The board measures ${size.width} x ${size.height} mm.`)
    if (inside) {
      for (const { name, reference } of inside.moved) {
        moved.add(reference)
        placed.add(name)
      }
      const places = inside.moved.map(({ name, x, y }) => `${name} to ${x}, ${y}`)
      if (places.length > 0) notes.push(`Moved inside: ${places.join('; ')}.`)
      if (beyond.size > 0) notes.push(`Tracks and vias that led there or were in the way are gone: ${beyond.size}.`)
    } else if (beyond.size > 0)
      notes.push(`Tracks and vias at and beyond its new edge that no part needed are gone: ${beyond.size}.`)
    // Printed text doesn't stop the new size; it is only told.
    const prints = cutLabels(before, draft.scene)
    if (prints.length > 0)
      notes.push(`Its new edge cuts off what is printed there: ${listed(prints)}. Move it in KiCad.`)
  }
  if (hasDeadEnds) {
    // What leads to an area does so before that is filled, too.
    const joined = await finished(joinedCopper(asIfFilled(draft.scene)))
    const { gone, kept } = await finished(deadEnds(joined, new Set()))
    draft = draft.withCut(gone, kept, randomUUID)
    notes.push(gone.size > 0 ? `Tracks and vias that led nowhere are gone: ${gone.size}.` : 'No track leads nowhere.')
  }
  // Comes after all moves, since the free place for a reference depends on where everything has
  // ended up. Only parts that were turned or moved inside are passed on.
  const texts = withClearReferences(draft.scene, placed)
  if (texts.size > 0) draft = draft.withLists((list) => texts.get(list) ?? list)

  const files: Record<string, string> = {}
  // A draft that no step has replaced is still the same object, and then the board isn't among the
  // files.
  if (draft !== given) {
    const touched = new Set([...widths.map(({ net }) => nets(net)), ...unroute.map(nets)])
    // Says what this edit was meant to change. The nets are full names, as tracks carry them, and
    // not the short ones that were asked for. Dead ends may lie on any net, so with them all
    // copper counts.
    const done = await settledBoard(before, draft, rules, {
      parts: moved,
      copper: ({ net, node }) => hasDeadEnds || touched.has(net) || beyond.has(node),
      edge: size !== undefined,
    })
    files[PCB_PATH] = done.text
    notes.push(...done.notes)
  }
  if (project !== undefined && project !== savedProject) files[KICAD_PROJECT_PATH] = project
  const { left } = staleCopper(
    before,
    draft.scene,
    sides.map(({ reference }) => reference),
  )
  // Tracks without an id give an empty string and can't be named to the caller, so they are left
  // out.
  const cut = arrange ? await newlyLoose(before, draft.scene) : []
  return { files, notes, left: [...left, ...cut.map(writtenId).filter((id) => id !== '')] }
}

/** What is left of tracks that others have lost their end to. */
async function newlyLoose(before: BoardScene, now: BoardScene): Promise<KicadList[]> {
  // Both scenes are judged in the same way, so what led nowhere before the edit isn't blamed on
  // it. Nodes are compared by identity: a piece counts as known only while the draft still holds
  // the same node.
  const [old, loose] = await Promise.all(
    [before, now].map(async (scene) => finished(deadPieces(await finished(joinedCopper(asIfFilled(scene)))))),
  )
  return [...loose!.keys()].filter((node) => !old!.has(node))
}

/** A net by its name, with or without the sheets before it. */
const netsOf =
  ({ nets, parts }: BoardScene, names: NetNames) =>
  (asked: string): string => {
    // An exact name wins over an ending. If "SDA" is asked for and the nets are "/A/SDA" and
    // "/B/SDA", both match and the error asks which one; a net called just "SDA" would have been
    // taken at once.
    const found = nets.includes(asked) ? [asked] : nets.filter((name) => name.endsWith(`/${asked}`))
    // The default is worked out only when nothing was found, so a real net always comes before a
    // name given to an unnamed one.
    const [only = unnamedNet(names, asked, parts)] = found
    if (found.length < 2 && only !== undefined) return only
    const joined = parts.flatMap(({ pads }) => pads.map(({ net }) => net))
    throw new Error(found.length > 1 ? `Which one: ${found.join(', ')}?` : noNet(asked, joined))
  }
