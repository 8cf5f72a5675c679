import { directoryPrefix } from '@orvenix/common/project-paths'
import type { BoardSourceSelection } from '@orvenix/model/assembly'

/** One board of a project: the one at its root, or a member of its assembly. Made where a board is chosen. */
export interface BoardRef {
  projectId: string
  /** Its folder in the project; "." for the root. */
  directory: string
  /** Names a member, at the revision of the assembly at which it was chosen. Absent for the board at the root. */
  selection?: BoardSourceSelection | undefined
}

export const rootBoard = (projectId: string): BoardRef => ({ projectId, directory: '.' })

/** Where a file of the board lies in the project. */
export const boardPath = ({ directory }: BoardRef, path: string): string => directoryPrefix(directory) + path

/** What a tool is told of the board on which it is to work. */
export const boardArguments = ({ projectId, selection }: BoardRef) => ({
  projectId,
  ...(selection && { board: selection }),
})
