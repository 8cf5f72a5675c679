import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { hierarchyRevision } from '../board/schematic/schematic-inspection.ts'
import { readSchematic, type Schematic } from '../board/schematic/schematic.ts'
import { type Board, refuseNoBoard } from '../projects/boards.ts'
import { takeInSchematic } from '../projects/adopt-board.ts'
import { projectSettings } from './saved-pcb.ts'

export interface SavedSchematic {
  schematic: Schematic
  /** The SHA-256 of every schematic file that was read, by its path. */
  hashes: Map<string, string>
  /** One hash for all of them. */
  revision: string
}

export interface SchematicFiles {
  /** Gives a schematic file as a text, if it is there. Whoever asks for it again gets the same, also once it was saved anew. */
  read: (path: string) => Promise<string | undefined>
  /** The SHA-256 of each file that has been read. */
  hashes: Map<string, string>
  /** The sheets whose file isn't there. */
  missing: Set<string>
}

/** Tells of a board whose schematic is too old to be read, and takes in one that has been saved anew since. */
export async function oldSchematic(board: Board): Promise<string | undefined> {
  if (board.selection || (await board.has(SCHEMATIC_PATH))) return undefined
  const old = await takeInSchematic(board.project)
  return old && `There is no schematic yet: ${old} is from KiCad 5 or older. Save it once in a newer KiCad.`
}

/** The files of a board's schematic, for whoever reads it; refuses one that is too old. */
export async function schematicFiles(board: Board): Promise<SchematicFiles> {
  if (!(await board.has(SCHEMATIC_PATH))) {
    await refuseNoBoard(board)
    const old = await oldSchematic(board)
    if (old) throw new Error(old)
  }
  const hashes = new Map<string, string>()
  const missing = new Set<string>()
  const readNow = async (path: string) => {
    const source = await board.find(path)
    if (!source && path.endsWith('.kicad_sch')) missing.add(path)
    // The frame around the sheets is no part of the circuit.
    if (source && !path.endsWith('.kicad_wks')) hashes.set(path, source.sha256)
    return source?.data.toString()
  }
  const texts = new Map<string, Promise<string | undefined>>()
  const read = (path: string) => {
    const text = texts.get(path) ?? readNow(path)
    texts.set(path, text)
    return text
  }
  return { read, hashes, missing }
}

/** The board's schematic with all its sheets as they are saved now; refuses another than the expected one. */
export async function savedSchematic(board: Board, expectedRevision?: string): Promise<SavedSchematic> {
  const { read, hashes } = await schematicFiles(board)
  const schematic = await readSchematic(read, SCHEMATIC_PATH, await projectSettings(board))
  return { schematic, hashes, revision: await expectedHierarchy(hashes, expectedRevision) }
}

/** The revision of schematic files that have been read; refuses another than the expected one. */
export async function expectedHierarchy(hashes: Map<string, string>, expectedRevision?: string): Promise<string> {
  const revision = await hierarchyRevision(hashes)
  if (expectedRevision !== undefined && revision !== expectedRevision) {
    throw new Error('The schematic has changed in the meantime. Look at it again.')
  }
  return revision
}
