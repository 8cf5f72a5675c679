import type { BoardSourceSelection } from '@orvenix/model/assembly'

/** One board of several, as tools take it: with the digest of the PCB that the user was looking at. */
export interface MemberBoard {
  board: BoardSourceSelection
  expectedSourceSha256: string
}

/** A run whose result waits for the user: routing never changes a board by itself. */
export const routeArguments = (projectId: string, member?: MemberBoard | null, router?: string | null) => ({
  projectId,
  applyPolicy: 'manual',
  ...member,
  ...(router && { router }),
})

/** Without a schematic only the board's own rules can be checked. */
export const drcArguments = (projectId: string, hasSchematic: boolean) => ({
  projectId,
  ...(!hasSchematic && { schematicParity: false }),
})
