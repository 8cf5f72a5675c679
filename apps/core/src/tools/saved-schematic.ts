import { hierarchyRevision } from '../board/schematic/schematic-inspection.ts'
import { readSchematic, type Schematic } from '../board/schematic/schematic.ts'
import type { Board } from '../boards.ts'

export interface SavedSchematic {
  schematic: Schematic
  /** The SHA-256 of every schematic file that was read, by its path. */
  hashes: Map<string, string>
  /** One hash for all of them. */
  revision: string
}

/** The board's schematic with all its sheets as they are saved now; refuses another than the expected one. */
export async function savedSchematic(board: Board, expectedRevision?: string): Promise<SavedSchematic> {
  const hashes = new Map<string, string>()
  const schematic = await readSchematic(async (path) => {
    const source = await board.find(path)
    if (source) hashes.set(path, source.sha256)
    return source?.data.toString()
  })
  const revision = await hierarchyRevision(hashes)
  if (expectedRevision !== undefined && revision !== expectedRevision) {
    throw new Error('The schematic has changed in the meantime. Look at it again.')
  }
  return { schematic, hashes, revision }
}
