import { messageOf } from '@orvenix/common/message-of'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { buildCircuit, type CircuitOrder } from '../../board/circuit/build-circuit.ts'
import { type BoardEdit, editBoard } from '../../board/circuit/edit-board.ts'
import { type DesignEdit, editDesign, type PartEdit } from '../../board/circuit/edit-design.ts'
import { designLines, designSummary, type DesignQuestion } from '../../board/circuit/design-lines.ts'
import { NET_NAMES_PATH, savedNames, unnamedNet } from '../../board/circuit/saved-circuit.ts'
import { partAbout, searchParts } from '../../board/circuit/parts/part-about.ts'
import { withoutFills } from '../../board/pcb/file/written-lists.ts'
import { compareDesigns, type RevisionFiles } from '../../board/revisions/compare-designs.ts'
import type { Schematic } from '../../board/schematic/schematic.ts'
import { Libraries } from '../../kicad/libraries.ts'
import { type Ruled, type At, bytesOf, readerOf, schematicOf, readRevision, revisionOf } from './inputs.ts'

/** Board and schematic, as far as they are there. Of one that can't be read, nothing is known but why. */
async function designOf({ settings, data }: Ruled & { data: Uint8Array | undefined }, at: At) {
  const hasSheets = (await readerOf(at)(SCHEMATIC_PATH)) !== undefined
  const schematic = hasSheets ? await schematicOf(at, settings).catch(unreadable) : undefined
  return [data && revisionOf({ data, path: PCB_PATH }), schematic] as const
}

const unreadable = (error: unknown): Schematic => {
  const issue = { kind: 'invalid' as const, path: SCHEMATIC_PATH, detail: messageOf(error) }
  return { sheets: [], files: [], busAliases: new Map(), issues: [issue] }
}

interface InLibraries {
  /** What lies in the board's folder, the program whose libraries are there, and where lists of these are kept. */
  libraries: { files: string[]; kicad: string | undefined; keptIn: string }
}

const librariesOf = (libraries: InLibraries['libraries'], at: At) => new Libraries(readerOf(at), libraries)

/** Schematics and what is told of them, and circuits that agents write. */
export const designs = {
  buildCircuit: ({ order, libraries }: InLibraries & { order: CircuitOrder }, at: At) =>
    buildCircuit(order, readerOf(at), librariesOf(libraries, at)),

  editDesign: ({ edit, libraries }: InLibraries & { edit: DesignEdit }, at: At) =>
    editDesign(edit, readerOf(at), librariesOf(libraries, at)),

  editBoard: ({ edit }: InLibraries & { edit: BoardEdit }, at: At) => editBoard(edit, readerOf(at)),

  /** Gives parts other footprints and puts them on other sides, or changes nothing at all. */
  async exchangeParts(
    { footprints, sides, libraries }: InLibraries & Pick<BoardEdit, 'sides'> & { footprints: PartEdit[] },
    at: At,
  ) {
    const read = readerOf(at)
    const edit = { parts: footprints, remove: [], names: {} }
    const design = footprints.length > 0 ? await editDesign(edit, read, librariesOf(libraries, at)) : undefined
    if (sides.length === 0 && design) return design
    const readChanged = (path: string) => {
      const changed = design?.files[path]
      return changed === undefined ? read(path) : Promise.resolve(changed)
    }
    const board = await editBoard({ widths: [], unroute: [], deadEnds: false, sides }, readChanged)
    return {
      files: { ...design?.files, ...board.files },
      notes: [...new Set([...(design?.notes ?? []), ...board.notes])],
      left: [...(design?.left ?? []), ...board.left],
    }
  },

  /** Reads KiCad's libraries once, so that nobody waits for it later. */
  async listLibraries({ libraries }: InLibraries, at: At) {
    await librariesOf(libraries, at).entries()
  },

  searchParts: ({ query, libraries }: InLibraries & { query: string }, at: At) =>
    searchParts(query, librariesOf(libraries, at)),

  describePart: ({ id, libraries }: InLibraries & { id: string }, at: At) => partAbout(id, librariesOf(libraries, at)),

  async describeDesign(
    { settings, question, data }: Ruled & { data: Uint8Array | undefined; question: DesignQuestion },
    at: At,
  ) {
    const [scene, schematic] = await designOf({ settings, data }, at)
    const names = savedNames(await readerOf(at)(NET_NAMES_PATH))
    const nets = question.nets?.map((net) => unnamedNet(names, net, scene?.parts ?? []) ?? net)
    return designLines({ ...question, nets }, scene, schematic)
  },

  sumUpDesign: async (design: Ruled & { data: Uint8Array | undefined }, at: At) =>
    designSummary(...(await designOf(design, at))),

  /** The files of a schematic, as far as they can be read. */
  listSheets: async (_input: object, at: At) => (await schematicOf(at, undefined)).files,

  /** Sheets are asked for by the place of their revision, "0/" or "1/", and their path. */
  compareDesigns: ({ revisions }: { revisions: [RevisionFiles, RevisionFiles] }, at: At) =>
    compareDesigns(revisions, {
      board: (data) => readRevision(withoutFills(bytesOf({ data }))),
      sheet: (revision, path) => readerOf(at)(`${revision}/${path}`),
    }),
}
