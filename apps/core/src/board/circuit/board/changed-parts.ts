import { boardVersion } from '@orvenix/common/kicad/pose'
import { children, clone, type KicadList, val } from '@orvenix/common/kicad/tree'
import { idOf } from '../../id-of.ts'
import type { BoardPart, BoardScene } from '../../pcb/scene.ts'
import type { Schematic } from '../../schematic/schematic.ts'
import type { Circuit } from '../circuit.ts'
import type { FootprintLibrary } from '../parts/footprint-library.ts'
import { freshPart, linkTo, setAttributes, setNet, setText } from './part-node.ts'

/** What a part on the board takes over from the schematic: everything, unless it is said. */
export interface PartChange {
  /** Without one, that of the board, or of the schematic for a new part. */
  footprint?: string | undefined
  /** The names of the texts that change. Then nothing else does, but for its use and `pins`. */
  texts?: string[]
  /** Whether it is populated and bought. */
  use?: boolean
  /** Those that may come onto other nets, by their numbers. */
  pins?: string[]
  /** Its nets are called as on the schematic then, with all that belongs to them. */
  takesNames?: boolean
}

export interface ChangedPart {
  ref: string
  /** What it belongs to, as its frame on the sheet says. */
  block: string
  /** As the board had it; nothing for a new one. */
  old: BoardPart | undefined
  /** As the board is to have it. */
  node: KicadList
  /** Whether that is another footprint. */
  isOther: boolean
  /** That as a library keeps it, as far as it is known. */
  library: KicadList | undefined
  /** A new one on which nothing is joined. */
  isIdle: boolean
}

/** Writes the parts of a board that change, come onto it or get another place. */
export async function changedParts(
  { parts, root }: BoardScene,
  {
    circuit,
    schematic,
    changes,
    moving,
  }: {
    circuit: Circuit
    schematic: Schematic
    changes: ReadonlyMap<string, PartChange>
    moving: ReadonlySet<string>
  },
  footprints: FootprintLibrary,
  /** The net that a pad is to have, by the one that it has, as the board writes it. */
  netOf: (ref: string, pin: string, now?: string) => { name: string; list: KicadList | undefined },
): Promise<ChangedPart[]> {
  const version = boardVersion(root)
  const known = new Map(circuit.parts.map((part) => [part.ref, part]))
  const mistakes: string[] = []
  const found: ChangedPart[] = []
  for (const ref of new Set([...changes.keys(), ...moving])) {
    const [old, ...others] = parts.filter((part) => part.ref === ref)
    if (others.length > 0) throw new Error(`This board has ${others.length + 1} parts called ${ref}.`)
    const part = known.get(ref)
    const units = schematic.sheets.flatMap((sheet) =>
      sheet.symbols.flatMap((symbol) => (symbol.ref === ref ? [{ symbol, sheet }] : [])),
    )
    const [drawn] = units
    const change = changes.get(ref) ?? { texts: [], pins: [] }
    const footprint = change.footprint ?? old?.footprint ?? part?.footprint ?? drawn?.symbol.footprint ?? ''
    const isOther = footprint !== old?.footprint
    const library = isOther || moving.has(ref) ? await footprints.find(footprint) : undefined
    if (isOther && !library) {
      mistakes.push(`${ref}: there is no footprint ${footprint}. Search for it.`)
      continue
    }
    const node = isOther
      ? freshPart(library!, footprint, (...name) => idOf(circuit.title, 'pcb', ref, ...name), old, version)
      : clone(old!.node)
    const isWhole = isOther || change.texts === undefined
    const texts: Record<string, string> = {
      Reference: ref,
      Value: part?.value ?? drawn?.symbol.value ?? old?.value ?? '',
      ...Object.fromEntries(drawn?.symbol.fields ?? []),
    }
    for (const name of isWhole ? Object.keys(texts) : (change.texts ?? []))
      setText(node, name, texts[name] ?? '', version)
    if (drawn && isWhole) linkTo(node, units, version)
    if (drawn && (isWhole || change.use)) setAttributes(node, drawn.symbol)

    const pads = new Set(children(node, 'pad').map((pad) => val(pad[1])))
    for (const number of pads) {
      const now = old?.pads.find((pad) => pad.number === number)?.net
      const net = netOf(ref, number, now)
      if (isOther || net.name !== now) setNet(node, number, net.list)
    }
    const lost = change.footprint === undefined ? [] : [...(part?.pins.keys() ?? [])].filter((pin) => !pads.has(pin))
    if (lost.length > 0) {
      mistakes.push(
        `${ref}: ${footprint} has no pad ${lost.join(', ')}. It has ${[...pads].filter(Boolean).join(', ')}.`,
      )
    }
    const isIdle = !old && !part?.pins.size && [...pads].some(Boolean)
    found.push({ ref, block: part?.block ?? '', old, node, isOther, library, isIdle })
  }
  if (mistakes.length > 0) throw new Error(mistakes.join('\n'))
  return found
}
