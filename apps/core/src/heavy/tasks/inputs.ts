import { messageOf } from '@orvenix/common/message-of'
import type { RouteCinemaLine } from '@orvenix/model/routing'
import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { type BoardScene, readBoard } from '../../board/pcb/scene.ts'
import { revisionReader } from '../../board/revisions/revision-reader.ts'
import { readSchematic } from '../../board/schematic/schematic.ts'

/** What a task asks of whoever has it done. Tasks run in another thread, so everything here can be sent there and back. */
export interface TaskOwner {
  /** Gives a file of the schematic. */
  read?: (path: string) => Promise<string | undefined>
  progress?: (fraction: number, note: string) => void
  /** Hears each line of a routing's recording. */
  line?: (line: RouteCinemaLine) => void
}

export interface At extends TaskOwner {
  signal: AbortSignal
}

export interface Pcb {
  /** The board's file. */
  data: Uint8Array
  /** What to call it where it can't be read. */
  path?: string
}

export interface Ruled {
  /** What KiCad's project file says. */
  settings: unknown
}

/** What another thread has sent is no `Buffer` any more. */
export const bytesOf = ({ data }: Pcb) => Buffer.from(data.buffer, data.byteOffset, data.byteLength)
export const textOf = (pcb: Pcb) => bytesOf(pcb).toString()

/** What `read` makes of a board, or why it can't, with the file's name. */
function named<T>(pcb: Pcb, read: () => T): T {
  try {
    return read()
  } catch (error) {
    throw pcb.path ? new Error(`${pcb.path} can't be read: ${messageOf(error)}`, { cause: error }) : error
  }
}

export const sceneOf = (pcb: Pcb): BoardScene => named(pcb, () => readBoard(textOf(pcb)))

export const readerOf =
  ({ read }: At) =>
  (path: string) =>
    read?.(path) ?? Promise.resolve(undefined)

export const schematicOf = (at: At, settings: unknown) => readSchematic(readerOf(at), SCHEMATIC_PATH, settings)

/** Knows the revision before, which most often was read by the same thread. */
export const readRevision = revisionReader()

export const revisionOf = (pcb: Pcb): BoardScene => named(pcb, () => readRevision(bytesOf(pcb)))
