import { compareReferences } from '@orvenix/common/collate'
import { type Box, distanceToBox } from '@orvenix/common/polygons'
import { isConnectorPart } from '../pcb/connector-parts.ts'
import { boardSize } from '../pcb/drawn-parts.ts'
import { numberedName, partsByOwnName } from '../pcb/part-names.ts'
import type { BoardPart, BoardScene } from '../pcb/scene.ts'
import { type SchematicNet, schematicNets } from '../schematic/schematic-nets.ts'
import type { Schematic, SchematicSymbol } from '../schematic/schematic.ts'

/** Which parts and nets somebody asks about; without any, all parts in short. */
export interface DesignQuestion {
  references?: string[] | undefined
  nets?: string[] | undefined
  near?: { x: number; y: number; radius: number } | undefined
}

/** As much as an agent reads at once. */
const MOST_LINES = 60
const MOST_NETS = 12

/** What a saved design says of its parts and nets, a line each: from the board, and from the schematic where that says more. */
export function designLines(question: DesignQuestion, scene?: BoardScene, schematic?: Schematic): string {
  const { references, nets, near } = question
  const known = partsOf(scene, schematic)
  const lines: string[] = []
  const isAsked = references ?? near ?? nets
  if (!isAsked) lines.push(...designSummary(scene, schematic))
  const named = (references ?? []).flatMap(
    (ref) => known.get(ref) ?? alike(known, ref) ?? known.get(ref.toUpperCase()) ?? ref,
  )
  for (const part of named) lines.push(typeof part === 'string' ? `There is no part ${part}.` : partLine(part, true))
  // It may stand on one of these sheets.
  if (named.some((part) => typeof part === 'string'))
    lines.push(...(schematic?.issues ?? []).map(({ detail }) => detail))
  if (near) {
    const far = ({ placed }: Part) => (placed ? distanceToBox(placed.box, near.x, near.y) : Infinity)
    const around = [...known.values()].filter((part) => far(part) <= near.radius)
    if (around.length === 0) lines.push('No part reaches into this circle.')
    for (const part of around.toSorted((a, b) => far(a) - far(b)))
      if (!named.includes(part)) lines.push(partLine(part, true))
  }
  if (!isAsked) lines.push(...overview([...known.values()]))
  const all = schematic && nets ? schematicNets(schematic) : []
  for (const net of nets ?? []) lines.push(...netLines(net, known, scene, all))
  const rest = lines.length - MOST_LINES
  return rest > 0
    ? [...lines.slice(0, MOST_LINES), `And ${rest} more. Name "references" or "nets", or a place to look "near".`].join(
        '\n',
      )
    : lines.join('\n')
}

interface Part {
  ref: string
  placed?: BoardPart
  /** One for each unit that is drawn. */
  symbols: SchematicSymbol[]
  sheet: string
}

function partsOf(scene?: BoardScene, schematic?: Schematic): Map<string, Part> {
  const parts = new Map<string, Part>()
  for (const { hierarchyPath, symbols } of schematic?.sheets ?? []) {
    for (const symbol of symbols) {
      if (symbol.power) continue
      const part = parts.get(symbol.ref) ?? { ref: symbol.ref, symbols: [], sheet: hierarchyPath }
      part.symbols.push(symbol)
      parts.set(symbol.ref, part)
    }
  }
  for (const [ref, placed] of partsByOwnName(scene?.parts ?? [])) {
    const drawn = parts.get(placed.ref) ?? { symbols: [], sheet: '' }
    if (ref !== placed.ref) parts.delete(placed.ref)
    parts.set(ref, { ...drawn, ref, placed })
  }
  return new Map([...parts].toSorted(([a], [b]) => compareReferences(a, b)))
}

/** All parts that share a reference, when nobody says which of them is meant. */
function alike(parts: Map<string, Part>, ref: string): Part[] | undefined {
  const found = [...parts.values()].filter((part) => numberedName(part.ref)?.ref === ref)
  return found.length > 0 ? found : undefined
}

/** Boards have so many of them that one line for each would hide all else, as with test points and holes. */
const PASSIVE = /^(?:[RCL]|FB)\d+$/

/** So many of a value are named in one line, too, such as the keys of a keyboard. */
const MANY = 4

/** All parts in short: what has most pins first, then a line for all small ones of a value, resistors and the like last. */
function overview(parts: Part[]): string[] {
  const pinsOn = ({ placed, symbols }: Part) =>
    placed ? new Set(placed.pads.map(({ number }) => number)).size : symbols.flatMap(({ pins }) => pins).length
  const values = new Map<string, Part[]>()
  for (const part of parts) {
    const value = part.placed?.value ?? part.symbols[0]?.value ?? ''
    const alike = values.get(value) ?? []
    alike.push(part)
    values.set(value, alike)
  }
  const isSmall = (part: Part) => PASSIVE.test(part.ref) || pinsOn(part) < 2
  const [single, several, passive] = [[] as Part[], [] as string[], [] as string[]]
  for (const [value, alike] of values) {
    const some = alike.filter((part) => value && (alike.length >= MANY || isSmall(part)))
    const lines = some.every(({ ref }) => PASSIVE.test(ref)) ? passive : several
    if (some.length > 0) lines.push(`${value}: ${some.map(({ ref }) => ref).join(', ')}`)
    single.push(...alike.filter((part) => !some.includes(part)))
  }
  return [
    ...single.toSorted((a, b) => pinsOn(b) - pinsOn(a)).map((part) => partLine(part, false)),
    ...several,
    ...passive,
  ]
}

/** How large a design is. */
export function designSummary(scene?: BoardScene, schematic?: Schematic): string[] {
  const size = scene && boardSize(scene)
  const lines: string[] = []
  if (scene)
    lines.push(
      `Board: ${size ? `${mm(size.width)} x ${mm(size.height)} mm, ${room(scene.box)}` : 'no edge yet'}, ${scene.copper.length} copper layers, ${scene.parts.length} parts, ${scene.tracks.length} tracks.`,
    )
  if (schematic) {
    const counts = schematic.sheets.map(({ hierarchyPath, symbols }) => {
      const parts = new Set(symbols.flatMap(({ ref, power }) => (power ? [] : [ref])))
      return `${hierarchyPath} (${parts.size} parts)`
    })
    const issues = schematic.issues.map(({ path, detail }) =>
      detail.startsWith(path) ? detail : `${detail} (${path})`,
    )
    const found =
      counts.length > 0 ? [`${counts.join(', ')}.`, ...(issues.length > 0 ? ["It isn't complete."] : [])] : []
    lines.push(`Schematic: ${[...found, ...issues].join(' ')}`)
  }
  return lines
}

function partLine({ ref, placed, symbols, sheet }: Part, isWhole: boolean): string {
  const [symbol] = symbols
  const place = placed
    ? `${placed.flipped ? 'back' : 'front'} ${mm(placed.x)}, ${mm(placed.y)}, ${mm(placed.angle)}°${placed.locked ? ', locked' : ''}`
    : 'not on the board'
  const about = [
    ref,
    placed?.value ?? symbol?.value ?? '',
    placed?.footprint ?? symbol?.footprint ?? '',
    place,
    ...(isWhole && placed ? [room(placed.box)] : []),
    ...(isWhole && sheet.length > 1 ? [`sheet ${sheet}`] : []),
  ]
  return [...about, ...(isWhole ? [pinsOf(placed, symbols)] : [])].filter(Boolean).join(' | ')
}

/** "1 VCC=+3V3": pins that lead nowhere are only counted. */
function pinsOf(placed: BoardPart | undefined, symbols: SchematicSymbol[]): string {
  const names = new Map(symbols.flatMap(({ pins }) => pins.map(({ number, name }) => [number, name] as const)))
  const nets = new Map((placed?.pads ?? []).filter(({ number }) => number).map(({ number, net }) => [number, net]))
  const numbers = [...new Set(placed ? nets.keys() : names.keys())].toSorted(compareReferences)
  const isOpen = (number: string) => !nets.get(number) || nets.get(number)?.startsWith('unconnected-')
  const joined = numbers.filter((number) => !isOpen(number))
  const called = (number: string) => {
    const name = names.get(number)
    return name && name !== '~' && name !== number ? `${number} ${name}` : number
  }
  // Whoever plugs two boards together has to know where each pin is.
  const places = new Map(placed && isConnectorPart(placed) ? placed.pads.map((pad) => [pad.number, pad]) : [])
  const at = (number: string) => {
    const pad = places.get(number)
    return pad ? ` at ${mm(pad.x)}, ${mm(pad.y)}` : ''
  }
  const pins = placed
    ? joined.map((number) => `${called(number)}=${nets.get(number)}${at(number)}`)
    : numbers.map(called)
  const open = placed ? numbers.filter(isOpen).map((number) => `${called(number)}${at(number)}`) : []
  return [pins.join(', '), open.length > 0 && `open: ${open.join(', ')}`].filter(Boolean).join('; ')
}

/** The slashes before a net's name tell its sheet. Most people leave them out. */
function netLines(
  asked: string,
  parts: Map<string, Part>,
  scene: BoardScene | undefined,
  all: SchematicNet[],
): string[] {
  const isMeant = (name: string) => name === asked || name.endsWith(`/${asked}`)
  const found = new Map<string, string[]>()
  for (const { ref, placed } of parts.values())
    for (const { net, number } of placed?.pads ?? [])
      if (isMeant(net)) found.set(net, [...new Set([...(found.get(net) ?? []), `${ref} ${number}`])])
  if (!scene) {
    for (const { name, pins } of all)
      if (isMeant(name))
        found.set(
          name,
          pins.map(({ symbol, pin }) => `${symbol.ref} ${pin.number}`),
        )
  }
  if (found.size === 0) {
    const pads = [...parts.values()].flatMap(({ placed }) => placed?.pads ?? [])
    const names = scene ? pads.map(({ net }) => net) : all.flatMap(({ name, pins }) => pins.map(() => name))
    return [noNet(asked, names)]
  }
  return [...found].map(([net, pins]) => {
    const tracks = scene?.tracks.filter((track) => track.net === net) ?? []
    const widths = [...new Set(tracks.map(({ width }) => mm(width)))]
    const vias = scene?.vias.filter((via) => via.net === net).length ?? 0
    const copper =
      tracks.length > 0 ? `${tracks.length} tracks ${widths.join(', ')} mm wide, ${vias} vias` : 'no tracks'
    const fills = scene?.zones.flatMap((zone) => (zone.net === net ? zone.fills : [])) ?? []
    const layers = scene?.copper.filter((name) => fills.some(({ layer }) => layer === name)) ?? []
    const areas = layers.length > 0 ? `, filled areas on ${layers.join(', ')}` : ''
    return `${net}: ${pins.join(', ')}${scene ? ` | ${copper}${areas}` : ''}`
  })
}

/** Why a net can't be found, and what it may be called. */
export const noNet = (asked: string, names: string[]): string =>
  `There is no net ${asked}. ${names.some(Boolean) ? `Those with most pins: ${mostOf(names).join(', ')}.` : 'No pin is on a net.'}`

/** The supplies are among them, which people call by many names. */
function mostOf(names: string[]): string[] {
  const counts = new Map<string, number>()
  for (const name of names) if (name) counts.set(name, (counts.get(name) ?? 0) + 1)
  return [...counts]
    .toSorted(([, a], [, b]) => b - a)
    .slice(0, MOST_NETS)
    .map(([name]) => name)
}

const mm = (value: number) => String(Math.round(value * 1000) / 1000)
const room = ({ minX, minY, maxX, maxY }: Box) =>
  `from ${[minX, minY].map((value) => value.toFixed(1)).join(', ')} to ${[maxX, maxY].map((value) => value.toFixed(1)).join(', ')}`
