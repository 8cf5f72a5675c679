import type { KicadNode } from '@orvenix/common/kicad/tree'
import { apart } from '@orvenix/common/polygons'
import { KICAD_PROJECT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { kicadText } from '../kicad-text.ts'
import { type DesignRules, designRules } from '../pcb/rules.ts'
import type { BoardPart, BoardScene } from '../pcb/scene.ts'
import type { BoardDraft } from '../route/board-draft.ts'
import { narrowNote, widerTracks } from '../route/wider-tracks.ts'
import type { Schematic } from '../schematic/schematic.ts'
import type { Asked } from './asked.ts'
import { refuseCutOff } from './board/board-size.ts'
import { besideNote, type BuiltBoard, circuitBoard, liftedNote } from './board/circuit-board.ts'
import { mainsNote } from './board/mains.ts'
import { type NetWidth, widthFor, withNetWidths, withRenamedNets } from './board/net-widths.ts'
import { newSettings, withFittingTracks } from './board/new-settings.ts'
import { settledBoard } from './board/settled-board.ts'
import type { Circuit } from './circuit.ts'
import type { FootprintLibrary } from './parts/footprint-library.ts'
import type { SavedCircuit } from './saved-circuit.ts'
import { drawnSheet } from './sheet/kept-sheet.ts'

/** In millimetres: how much larger a board becomes that is too small for its parts, and how often. */
const [LARGER, MOST_LARGER] = [5, 4]

/** What somebody asks for that only the board shows. */
export interface BoardWishes {
  /** Of the board, in millimetres. */
  size?: { width: number; height: number } | undefined
  /** Whether the parts on the board get new places. */
  arrange?: boolean | undefined
  /** What nets carry, in amperes. */
  amps?: Record<string, number> | undefined
}

interface DrawnCircuit {
  circuit: Circuit
  schematic: { before: Schematic | undefined; after: Schematic }
  saved: SavedCircuit | undefined
}

/** The board of a circuit that is drawn, or what becomes of the one that is there. */
export async function buildBoard(
  given: BoardDraft | undefined,
  { size, arrange, amps = {}, remove, parts }: BoardWishes & Pick<Asked, 'remove' | 'parts'>,
  { circuit, schematic, saved }: DrawnCircuit,
  footprints: FootprintLibrary,
  savedProject: string | undefined,
): Promise<{ board: BuiltBoard; files: Record<string, string>; notes: string[] }> {
  const own = circuit.parts.filter(({ ref }) => !saved?.foreign.has(ref))
  const placed = new Map(given?.scene.parts.map((part) => [part.ref, part]))
  const asked = new Set(parts.map(({ ref }) => ref))
  const changes = new Map(
    own.flatMap(({ ref, footprint }) => (asked.has(ref) || !placed.has(ref) ? [[ref, { footprint }] as const] : [])),
  )
  const moving = new Set(arrange && given ? movableParts(schematic.after, placed, given.scene.box) : [])
  const notes: string[] = []
  const boardOf = (wanted: BoardWishes['size']) =>
    circuitBoard(
      given,
      { circuit, schematic, changes, remove, moving, size: wanted },
      footprints,
      JSON.parse(savedProject ?? '{}'),
    )
  let board = await boardOf(size)
  if (board.newSize && !size) {
    for (let step = 1; board.newSize && board.beside.length > 0 && step <= MOST_LARGER; step++)
      board = await boardOf({ width: board.newSize.width + LARGER, height: board.newSize.height + LARGER })
    notes.push(`The board measures ${board.newSize?.width} x ${board.newSize?.height} mm.`)
  }
  if (board.beside.length > 0) notes.push(besideNote(board.beside))
  if (board.lifted > 0) notes.push(liftedNote(board.lifted))
  if (board.idle.length > 0) notes.push(`No pin of ${board.idle.join(', ')} leads anywhere.`)

  const widths = Object.entries(amps).map(([net, current]): Loaded => {
    const name = netOnBoard(circuit, board.draft.scene, saved?.called.get(net) ?? net)
    if (name === undefined) throw new Error(`"amps": there is no net ${net}.`)
    return { net: name, called: net, current, ...widthFor(current) }
  })
  const { scene } = board.draft
  const known = withFittingTracks(withRenamedNets(savedProject ?? newSettings(scene), board.renamed), scene)
  const project = widths.length > 0 ? withNetWidths(known, widths, rulesOf(board.draft, known)) : known
  const rules = rulesOf(board.draft, project)
  const names = new Set(circuit.parts.flatMap(({ pins }) => [...pins.values()]))
  const onBoard = (name: string) => netOnBoard(circuit, scene, name) ?? name
  notes.push(...mainsNote([...names], onBoard, (net) => rules.of(net).clearance))
  if (given && size && !board.wasEmpty) refuseCutOff(given.scene, board.draft.scene, size)
  const widened = await withWidths(board.draft, widths, rules)
  const nets = new Set(widths.map(({ net }) => net))
  const settled =
    given && !board.wasEmpty
      ? await settledBoard(
          given.scene,
          widened.draft,
          rules,
          {
            parts: new Set([...changes.keys(), ...remove, ...moving]),
            copper: ({ net }) => board.left.has(net) || nets.has(net),
            edge: size !== undefined,
          },
          board.renamed,
        )
      : { text: kicadText((await widened.draft.withFilledZones(rules)).text()), notes: [] }
  return {
    board,
    files: { [PCB_PATH]: settled.text, ...(project !== savedProject && { [KICAD_PROJECT_PATH]: project }) },
    notes: [...notes, ...widened.notes, ...settled.notes],
  }
}

const rulesOf = ({ scene }: BoardDraft, project: string) => designRules(scene.root, JSON.parse(project))

/** Parts that can get another place: those that were drawn here, but for locked ones and those that stand on the back. */
function movableParts({ sheets }: Schematic, placed: ReadonlyMap<string, BoardPart>, board: BoardScene['box']) {
  const movable = sheets.flatMap(({ root, symbols }) => {
    const ours = new Set<KicadNode>(drawnSheet(root).blocks.flatMap(({ items }) => items))
    return symbols.flatMap(({ ref, node }) => {
      const part = placed.get(ref)
      const mayMove = part && !part.locked && (!part.flipped || apart(part.box, board))
      return ours.has(node) && mayMove ? [ref] : []
    })
  })
  if (movable.length > 0) return movable
  throw new Error(
    'No part of this board can be arranged anew: somebody else has drawn them, or they are locked. Move them with pcb_place. For a smaller board, pcb_edit takes "size" and "arrange".',
  )
}

/** What a board calls a net of its circuit. */
function netOnBoard({ parts }: Circuit, scene: BoardScene, net: string): string | undefined {
  const pins = new Set(
    parts.flatMap(({ ref, pins: own }) => [...own].flatMap(([pin, name]) => (name === net ? [`${ref} ${pin}`] : []))),
  )
  const pads = scene.parts.flatMap(({ ref, pads: own }) => own.filter(({ number }) => pins.has(`${ref} ${number}`)))
  return pads.find((pad) => pad.net !== '')?.net
}

/** A net of which somebody has said what it carries. */
interface Loaded extends NetWidth {
  /** As it was asked for. */
  called: string
  current: number
  /** In millimetres: what the current needs. */
  asked: number
}

/** The tracks of some nets as wide as they are to be, as far as there is room. */
async function withWidths(draft: BoardDraft, nets: Loaded[], rules: DesignRules) {
  const notes: string[] = []
  let now = draft
  for (const { net, called, current, asked, width } of nets) {
    const wider = await widerTracks(now.scene, rules, { net, width })
    now = now.withTracks(wider.tracks)
    const narrow = narrowNote(wider, width)
    if (narrow) notes.push(`${called}: ${narrow}`)
    if (asked > width)
      notes.push(
        `${called} carries ${current} A: its tracks would have to be ${asked} mm wide, and get ${width} mm at the most. Fill an area for it in KiCad.`,
      )
  }
  return { draft: now, notes }
}
