import { posix } from 'node:path'
import type { BoardPlacement } from '@orvenix/model/enclosure'
import { LatestAnswers } from '../base/latest-answers.ts'
import type { DesignBoard } from '../board/fit/design-plan.ts'
import { inWorker } from '../heavy/in-worker.ts'
import { Board } from '../projects/boards.ts'
import type { Project } from '../projects/project.ts'
import { realShapes } from './board-displays.ts'

type CaseBoard = Omit<DesignBoard, 'placement'>

/** Boards that were looked at lately: while a case is designed, each change of it asks for the same ones. */
const known = new LatestAnswers<CaseBoard>(40)

/** A board for a case, as it is saved now; nothing without its file. Without its measured parts it is known by estimates. */
export async function caseBoard(project: Project, path: string, isMeasured = true): Promise<CaseBoard | undefined> {
  const { dir, base } = posix.parse(path)
  const pcb = await new Board(project, dir || '.').find(base)
  if (!pcb) return undefined
  const shapes = isMeasured ? await realShapes(project, path, pcb.sha256) : undefined
  // Real shapes of a board are only ever added.
  const key = `${pcb.sha256} ${shapes?.refs.length ?? 0}`
  return (
    known.get(key) ?? known.keep(key, inWorker('caseBoard', { ...pcb, path, shapes }, new AbortController().signal))
  )
}

/** All boards of a design. */
export const caseBoards = (project: Project, placements: BoardPlacement[]): Promise<DesignBoard[]> =>
  Promise.all(
    placements.map(async (placement) => {
      const board = await caseBoard(project, placement.path)
      if (!board) throw new Error(`${placement.path} is missing. Take it out of the case, or bring it back.`)
      return { placement, ...board }
    }),
  )
