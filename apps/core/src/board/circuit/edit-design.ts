/*
 * Changes parts on the sheets of a schematic and has the board follow. All edits of a sheet gather
 * in one draft; the changed sheets are turned into text and read again, and the nets before and
 * after are compared. If a pin that nobody named has changed its net, an error comes before any
 * file is returned. Only then are supplies settled and the board brought in line by `followed`,
 * which works from both schematics. The result is texts and notes, and writing them is left to the
 * caller.
 */
import { child, children } from '@orvenix/common/kicad/tree'
import { KICAD_PROJECT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { notOne, numberedName, partsByOwnName } from '../pcb/part-names.ts'
import { designRules } from '../pcb/rules.ts'
import { BoardDraft } from '../route/board-draft.ts'
import { namesOnSheet, schematicNets } from '../schematic/schematic-nets.ts'
import { noPart, readSchematic, type Schematic } from '../schematic/schematic.ts'
import { textOf } from '../read.ts'
import type { PartSources } from './build-circuit.ts'
import { drawnOnce } from './chosen-sheet.ts'
import { schematicNames } from './board/board-nets.ts'
import type { PartChange } from './board/changed-parts.ts'
import { besideNote, circuitBoard, liftedNote } from './board/circuit-board.ts'
import { withRenamedNets } from './board/net-widths.ts'
import { settledBoard } from './board/settled-board.ts'
import { type Exchange, oldNumbers, oldPins } from './old-numbers.ts'
import { FootprintLibrary } from './parts/footprint-library.ts'
import { KINDS } from './parts/own-symbols.ts'
import { savedCircuit } from './saved-circuit.ts'
import { settleSupplies, unfedNotes } from './sheet/fed-supplies.ts'
import { type PinMark, SheetDraft } from './sheet/sheet-draft.ts'
import { pinNumbers, SymbolLibrary } from './parts/symbol-library.ts'
import { loosePads } from './parts/loose-pads.ts'
import { otherNumbers } from './parts/other-numbers.ts'
import { outgrown } from './parts/usual-size.ts'
import { refuseUnknownNames } from './parts/unknown-names.ts'

/** What changes about a part that is drawn already. */
export interface PartEdit {
  /**
   * A part with nothing but its reference isn't changed on its sheet: the board takes over what
   * the schematic says about it. A value left undefined stays as it is.
   */
  ref: string
  value?: string | undefined
  footprint?: string | undefined
  symbol?: string | undefined
  fields?: Record<string, string> | undefined
  dnp?: boolean | undefined
  /** The new net of single pins by their numbers; null leaves a pin open. */
  pins?: Record<string, string | null> | undefined
}

export interface DesignEdit {
  parts: PartEdit[]
  /**
   * Parts that are only on the board can be removed as well, under their own name there, which may
   * have a number after the reference.
   */
  remove: string[]
  /** Names for nets that have none, by one of their pins: "U1 3". */
  names: Record<string, string>
  /** Pins whose nets get a flag, which tells KiCad that something feeds them: "U1 3". */
  feed?: string[] | undefined
}

/** `left` are the ids of parts to which the next routing fits old tracks. */
interface EditedDesign {
  files: Record<string, string>
  notes: string[]
  left: string[]
}

/**
 * Changes parts where they are drawn, whoever has drawn them, and has the board follow. Nothing is written when another pin
 * would change its net.
 */
export async function editDesign(
  { parts, remove, names, feed = [] }: DesignEdit,
  read: (path: string) => Promise<string | undefined>,
  libraries: PartSources,
): Promise<EditedDesign> {
  const before = await readSchematic(read)
  // Symbols already drawn on the sheets are offered to the library along with its own source. A
  // sheet without such a section adds none.
  const drawn = before.sheets.flatMap(({ root }) => children(child(root, 'lib_symbols') ?? [], 'symbol'))
  const symbols = new SymbolLibrary(libraries.symbols, drawn)
  const pcb = await read(PCB_PATH)
  const given = pcb === undefined ? undefined : BoardDraft.ofSaved(pcb)
  const footprints = new FootprintLibrary(libraries.footprint, given?.scene)
  // Comes before any draft is touched. The entries are passed as a function, so they are fetched
  // only if they are asked for.
  await refuseUnknownNames(parts, new Set(parts.map(({ ref }) => ref)), symbols, footprints, () => libraries.entries())

  const onBoard = partsByOwnName(given?.scene.parts ?? [])
  const [top] = before.sheets
  // One draft for each sheet, shared by all edits. With a second draft for the same file, one of
  // the two would overwrite the other. `changed` decides which of them are turned into text.
  const drafts = new Map(before.sheets.map((sheet) => [sheet, new SheetDraft(sheet)]))
  const changed = new Set<SheetDraft>()
  /** The sheets on which a part is drawn; one with several units may stand on several. */
  const draftsOf = (ref: string) => {
    // Power symbols have references, too, but aren't parts that can be edited.
    const sheets = before.sheets.filter((sheet) => sheet.symbols.some((symbol) => symbol.ref === ref && !symbol.power))
    if (sheets.length === 0) {
      // The order of the errors matters: when a sheet couldn't be read properly, the part may
      // stand there, so nothing is said yet about the board.
      const alike = given?.scene.parts.filter((part) => part.ref === ref).length ?? 0
      if (before.issues.length > 0) throw new Error(noPart(ref, before))
      if (alike > 1) throw new Error(notOne(ref, alike))
      throw new Error(onBoard.has(ref) ? `${ref} has no symbol of its own. Change it in KiCad.` : noPart(ref, before))
    }
    return sheets.map((sheet) => {
      const draft = drafts.get(drawnOnce(before, sheet)) as SheetDraft
      // Looking a part up is enough to mark its sheet, so `draftsOf` is called only for what is
      // edited or has to exist.
      changed.add(draft)
      return { sheet, draft }
    })
  }
  const nets = schematicNets(before)
  // Leads from the name a net has on the board to its name in the schematic, so either may be used
  // for a pin.
  const called = given ? schematicNames(given.scene, nets) : new Map<string, string>()
  // Keys look like "U1 3", and null means the pin was asked to be left open. The checks of nets
  // and of open pins both rely on this map being complete.
  const moved = new Map<string, string | null>()
  const notes: string[] = []
  const exchanges: Exchange[] = []
  /** Somebody says which parts these are, but whoever has drawn them has left them out of lists. */
  const unlisted: string[] = []
  /** As the board is to follow them. */
  const edits: PartEdit[] = []
  // For a part with several units the last one read stands for all, so use it only for what the
  // units share.
  const drawnParts = new Map(before.sheets.flatMap((sheet) => sheet.symbols.map((part) => [part.ref, part] as const)))
  /** Holes and marks often have no symbol. With a sheet missing, nobody can tell. */
  const isOnlyOnBoard = (ref: string) => !drawnParts.has(ref) && before.issues.length === 0 && onBoard.has(ref)
  // A part without a symbol has no sheet to change; `followed` gets the same list and takes it off
  // the board.
  for (const ref of remove) if (!isOnlyOnBoard(ref)) for (const { draft } of draftsOf(ref)) draft.remove(ref)
  for (const part of parts) {
    const { ref, value, footprint, symbol, dnp, pins = {} } = part
    // Only a part whose own name is its plain reference goes on here. A numbered one such as
    // "REF** (2)" falls through to `draftsOf`, which refuses it.
    if (isOnlyOnBoard(ref) && onBoard.get(ref)?.ref === ref) {
      if (footprint === undefined || [value, symbol, part.fields, dnp, part.pins].some((one) => one !== undefined))
        throw new Error(`${ref} is only on the board: it has no symbol. Its footprint can be changed.`)
      edits.push(part)
      continue
    }
    // Nothing changes on the sheet, so its file isn't touched and only the board gets the part. If
    // it isn't drawn, it goes on and `draftsOf` reports it.
    if (isOnlyNamed(part) && drawnParts.has(ref)) {
      edits.push(part)
      continue
    }
    // Short names of kinds are accepted in any case; everything else is taken as the name of a
    // symbol.
    const found = symbol ? await symbols.find(KINDS[symbol.toLowerCase()] ?? symbol) : undefined
    const old = drawnParts.get(ref)
    const oldSymbol = old && textOf(old.node, 'lib_id')
    const isOther = found && found.id !== oldSymbol
    // A new symbol brings its own datasheet and description, or the old ones would describe
    // another part. What the edit itself says comes last and wins.
    const fields = isOther ? { Datasheet: found.datasheet, Description: found.about, ...part.fields } : part.fields
    // The completed fields are passed on instead of the given ones, so the board takes the new
    // datasheet and description, too.
    edits.push({ ...part, fields })
    if (old) {
      const known = { ...old, symbol: oldSymbol, fields: Object.fromEntries(old.fields) }
      const now = {
        value: value ?? old.value,
        footprint: footprint ?? old.footprint,
        symbol: found?.id ?? oldSymbol,
        fields: { ...known.fields, ...fields },
      }
      exchanges.push({ ref, old: known, now })
      if (footprint === undefined) notes.push(...outgrown(ref, old.footprint, value, old.value))
      // Pins and pads can only stop matching when the footprint or the symbol changes. If the
      // symbol stays, the drawn one is looked up again to get its pins.
      if (footprint !== undefined || isOther) {
        const drawn = found ?? (oldSymbol ? await symbols.find(oldSymbol) : undefined)
        notes.push(...(await otherNumbers({ ref, ...now }, footprints)))
        if (drawn) {
          const known = pinNumbers(drawn)
          // All pins of the symbol count as joined here, whether or not they have a net.
          const chip = { ref, footprint: now.footprint, joined: known, known, madeFor: drawn.footprint }
          notes.push(...(await loosePads(chip, footprints)))
        }
      }
      const isChosen = [footprint, symbol, part.fields].some((one) => one !== undefined)
      // Parts without pins are passed over, so a drawn mark that is on no list for good reason
      // causes no note.
      if (isChosen && !old.inBom && old.pins.length > 0) unlisted.push(ref)
    }
    // Keys that weren't asked for are left out altogether, so no field is set to undefined.
    // `value` and `footprint` come after the fields and win over entries of the same name.
    const texts = {
      ...fields,
      ...(value !== undefined && { Value: value }),
      ...(footprint !== undefined && { Footprint: footprint }),
    }
    for (const { sheet, draft } of draftsOf(ref)) {
      draft.setFields(ref, texts)
      // Where the top sheet keeps a list of all symbols, value and footprint are written there as
      // well. Left out, that list would contradict the sheet.
      if (top && child(top.root, 'symbol_instances')) {
        const root = drafts.get(top) as SheetDraft
        root.setInstances(sheet, ref, { value, footprint })
        changed.add(root)
      }
      if (found) draft.setSymbol(ref, found)
      if (dnp !== undefined) draft.setDnp(ref, dnp)
      // Numbers of the pins drawn on this sheet. A pin of another unit is skipped here and handled
      // when its own sheet has its turn.
      const own = new Set(sheet.symbols.flatMap((one) => (one.ref === ref ? one.pins.map(({ number }) => number) : [])))
      for (const [pin, net] of Object.entries(pins)) {
        if (!own.has(pin)) continue
        // The name is looked up in the schematic as it was, so a net that comes into being in this
        // same edit isn't known yet.
        draft.move(ref, pin, markFor(before, sheet, net === null ? null : (called.get(net) ?? net)))
        moved.set(`${ref} ${pin}`, net)
      }
    }
    // Can be told only after all sheets of the part, since each of them skips pins it doesn't
    // have.
    const unknown = Object.keys(pins).filter((pin) => !moved.has(`${ref} ${pin}`))
    if (unknown.length > 0) throw new Error(`${ref} has no pin ${unknown.join(', ')}: name them by their numbers.`)
  }
  const pinAt = (pin: string) => {
    // "U1 3" gives the reference "U1" and the number "3". Without a space the number is empty, and
    // the error below names no pin.
    const [ref = '', number = ''] = pin.split(' ')
    const owner = draftsOf(ref).find(({ sheet }) =>
      sheet.symbols.some((symbol) => symbol.ref === ref && symbol.pins.some((own) => own.number === number)),
    )
    if (!owner) throw new Error(`${ref} has no pin ${number}.`)
    return { draft: owner.draft, ref, number }
  }
  for (const [pin, name] of Object.entries(names)) {
    const { draft, ref, number } = pinAt(pin)
    const net = nets.find((one) => one.pins.some((own) => own.symbol.ref === ref && own.pin.number === number))
    if (net?.named)
      throw new Error(
        `The net at ${pin} has a name already: ${net.name}. To give it another one, change its labels in the file of the sheet, then name ${ref} alone in "parts": the board follows.`,
      )
    draft.name(ref, number, name)
  }
  for (const pin of feed) pinAt(pin) // refuses what isn't there

  const files: Record<string, string> = {}
  for (const [{ file }, draft] of drafts) if (changed.has(draft)) files[file] = draft.text((await read(file)) ?? '')
  // Reads changed sheets from memory and the rest from the project, as if everything had been
  // saved, so the nets are judged by the real text.
  const after = await readSchematic(async (path) => files[path] ?? (await read(path)))
  refuseOtherNets(before, after, moved, remove)
  const flag = await symbols.power('PWR_FLAG')
  const supplies = settleSupplies(before, after, new Set(moved.keys()), flag, new Set(feed))
  // Goes on from the text that is already changed, if there is one. Starting from the saved file
  // would lose the edits made above.
  for (const [{ file }, draft] of supplies.drafts) files[file] = draft.text(files[file] ?? (await read(file)) ?? '')
  notes.push(...oldNumbers(exchanges), ...oldPins(exchanges), ...unfedNotes(supplies))
  if (unlisted.length > 0)
    notes.push(
      `On no parts list, as the schematic says: ${unlisted.join(', ')}. Change that in KiCad for what is bought.`,
    )
  const board = given
    ? await followed(given, { parts: edits, remove }, { before, after }, footprints, read)
    : { files: {}, notes: [], left: [] }
  return {
    files: { ...files, ...board.files },
    notes: [...notes, ...openPins(before, after, moved), ...board.notes],
    left: board.left,
  }
}

/** The board after some parts of its schematic have changed. */
async function followed(
  given: BoardDraft,
  { parts, remove }: Pick<DesignEdit, 'parts' | 'remove'>,
  { before, after }: Record<'before' | 'after', Schematic>,
  footprints: FootprintLibrary,
  read: (path: string) => Promise<string | undefined>,
): Promise<EditedDesign> {
  const onBoard = new Set(given.scene.parts.map(({ ref }) => ref))
  // Symbols that the schematic keeps off the board. An edit never brings these onto it.
  const offBoard = new Set(
    after.sheets.flatMap(({ symbols: all }) => all.flatMap((symbol) => (symbol.onBoard ? [] : [symbol.ref]))),
  )
  const changes = new Map(
    parts.flatMap((part) => {
      const change = changeOf(part)
      // A part that isn't on the board yet comes onto it only when it is just named or gets a
      // footprint. If R5 is missing there, a new value alone is ignored for the board, while a
      // footprint brings R5 in.
      const comes = change.texts === undefined || change.footprint !== undefined
      return !offBoard.has(part.ref) && (onBoard.has(part.ref) || comes) ? [[part.ref, change] as const] : []
    }),
  )
  const circuit = savedCircuit(after, {}, after.sheets[0]!)
  const savedProject = (await read(KICAD_PROJECT_PATH)) ?? '{}'
  const order = { circuit, schematic: { before, after }, changes, remove }
  const board = await circuitBoard(given, order, footprints, JSON.parse(savedProject))
  // Nets are renamed in the project before the rules are read from it. Otherwise rules kept under
  // an old name would miss the renamed net.
  const project = withRenamedNets(savedProject, board.renamed)
  const rules = designRules(board.draft.scene.root, JSON.parse(project))
  // Tells `settledBoard` what was meant to change. Numbered names are cut down to their reference,
  // so "REF** (2)" counts as "REF**".
  const spoken = {
    parts: new Set([...changes.keys(), ...remove.map((name) => numberedName(name)?.ref ?? name)]),
    copper: ({ net }: { net: string }) => board.left.has(net),
  }
  const { text, notes } = await settledBoard(given.scene, board.draft, rules, spoken, board.renamed)
  return {
    files: {
      ...(text !== (await read(PCB_PATH)) && { [PCB_PATH]: text }),
      ...(project !== savedProject && { [KICAD_PROJECT_PATH]: project }),
    },
    notes: [
      ...(board.added.length > 0 ? [`${board.added.join(', ')} came onto the board.`] : []),
      ...(board.beside.length > 0 ? [besideNote(board.beside)] : []),
      ...(board.lifted > 0 ? [liftedNote(board.lifted)] : []),
      ...notes,
    ],
    left: board.moved,
  }
}

/** What of a part the board takes over: just what is asked, or everything for a part that is only named. */
function changeOf(part: PartEdit): PartChange {
  if (isOnlyNamed(part)) return { takesNames: true }
  // `texts` holds only names, as the board takes the contents from the changed schematic. A new
  // value and a field "MPN" give ["Value", "MPN"].
  const { value, footprint, fields, dnp, pins } = part
  return {
    footprint,
    texts: [...(value === undefined ? [] : ['Value']), ...Object.keys(fields ?? {})],
    use: dnp !== undefined,
    pins: Object.keys(pins ?? {}),
  }
}

/**
 * Only undefined counts as not asked: an empty `pins` or an empty value already makes it an edit.
 */
const isOnlyNamed = ({ value, footprint, symbol, fields, dnp, pins }: PartEdit) =>
  [value, footprint, symbol, fields, dnp, pins].every((one) => one === undefined)

/** How a pin on this sheet gets onto a net, which may be called as on the board or as on the sheet. */
function markFor(schematic: Schematic, sheet: Schematic['sheets'][number], net: string | null): PinMark {
  if (net === null) return { open: true }
  // Pairs of a net's full name and the text it has on this sheet; either may be asked for.
  const here = [...namesOnSheet(schematic, sheet)]
  const known = here.find(([name, text]) => name === net || text === net)
  // A full name that starts with a slash belongs to a sheet, so "/SDA" gets a local label and
  // "GND" a global one.
  if (known) return { net: known[1], isGlobal: !known[0].startsWith('/') }
  const all = schematicNets(schematic)
  const elsewhere = all.find(({ name }) => name === net || name.endsWith(`/${net}`))
  // Nobody has this net yet, so it starts as a local one. The leading slash goes, since KiCad adds
  // the sheet to a local name itself: "/SDA" is written as "SDA".
  if (!elsewhere) return { net: net.replace(/^\//, ''), isGlobal: false }
  // A global name may be used on any sheet. What remains is a net that is local to another sheet
  // or has no name, and a label here couldn't join either.
  if (elsewhere.named && !elsewhere.name.startsWith('/')) return { net, isGlobal: true }
  const [pin] = elsewhere.pins
  throw new Error(
    elsewhere.named
      ? `${net} is a net of another sheet. Join the sheets in KiCad.`
      : `${net} has no name on the sheet. Give it one: "names": {"${pin?.symbol.ref} ${pin?.pin.number}": …}.`,
  )
}

/**
 * The same form as the keys of `moved`, so both can be compared directly.
 */
const pinKey = ({ symbol, pin }: { symbol: { ref: string }; pin: { number: string } }) => `${symbol.ref} ${pin.number}`

/** Only pins that are named may come to another net. */
function refuseOtherNets(before: Schematic, after: Schematic, moved: ReadonlyMap<string, unknown>, gone: string[]) {
  // The pins of each net without those that were moved or removed. If C1 1 leaves a net with R1 1
  // and R2 1, the group is R1 1 and R2 1 both before and after.
  const groups = (schematic: Schematic) =>
    schematicNets(schematic).flatMap(({ pins }) => {
      const own = pins.filter((pin) => !moved.has(pinKey(pin)) && !gone.includes(pin.symbol.ref)).map(pinKey)
      // Sorted and without doubles, so the text of a group doesn't depend on the order of reading.
      // A single pin says nothing about a connection and is left out.
      return own.length > 1 ? [[...new Set(own)].toSorted()] : []
    })
  // Parts that share a reference have alike nets.
  const known = new Set(groups(before).map(String))
  const now = groups(after)
  const wrong = now.find((pins) => !known.has(String(pins)))
  // An unknown group means that nets were merged or partly split. One that fell apart into single
  // pins leaves no group at all, and only the count shows it: a lone net of R1 1 and R2 1 gives
  // one group before and none after.
  if (wrong ?? known.size !== new Set(now.map(String)).size)
    throw new Error(
      `That would change the nets of other parts${wrong ? `: ${wrong.slice(0, 6).join(', ')}` : ''}. Change it in KiCad, or remove the part and draw the new one with circuit_build.`,
    )
}

/** Pins that have lost the last other pin of their net. */
function openPins(before: Schematic, after: Schematic, moved: ReadonlyMap<string, string | null>): string[] {
  // Pins that were alone before the edit are left out, so only what this edit has cut off is told.
  const joined = new Set(schematicNets(before).flatMap(({ pins }) => (pins.length > 1 ? pins.map(pinKey) : [])))
  // A pin that was to be left open isn't reported. One moved onto a net of its own is, because its
  // entry is a name and not null.
  const open = schematicNets(after).flatMap(({ pins: [pin, ...others] }) =>
    pin && others.length === 0 && joined.has(pinKey(pin)) && moved.get(pinKey(pin)) !== null ? [pinKey(pin)] : [],
  )
  return open.length > 0 ? [`These pins lead nowhere now: ${open.join(', ')}.`] : []
}
