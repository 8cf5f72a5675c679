import { sha256 } from '@orvenix/common/node/sha256'
import { BoardCase } from '@orvenix/model/board-case'
import { ENCLOSURE_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { doubtsAbout } from '@orvenix/model/standing'
import { misfits } from '../board/case/misfits.ts'
import { placeBoard } from '../board/case/placed-board.ts'
import type { MadeFile } from '../board/fabrication/made-file.ts'
import type { Board } from '../projects/boards.ts'
import type { Project } from '../projects/project.ts'
import { caseBoard } from './case-boards.ts'

/** Where a board, its case and the record of that lie, from the board's folder. All files of the case begin with `stem`. */
export interface CasePlace {
  pcbName: string
  spec: string
  stem: string
}

/** For the board on which the project works. */
export const OWN_CASE: CasePlace = { pcbName: PCB_PATH, spec: ENCLOSURE_PATH, stem: 'exports/enclosure' }

/** The record of a case that knows its solids again. */
export const caseFile = (about: BoardCase, stem: string, files: MadeFile[]): string => {
  const solids = files.filter(({ name }) => /\.(stl|step)$/.test(name))
  const record: BoardCase = {
    ...about,
    files: solids.map(({ name, data }) => ({ path: stem + name, sha256: sha256(data) })),
  }
  return JSON.stringify(record, null, 2)
}

/** A case as it was made, and whether it still is one for its board. */
export interface CaseStanding {
  /** Undefined when other files lie in its place: what is known of it is no more true of them. */
  made?: BoardCase
  /** What is the matter, in sentences. */
  issues: string[]
  /** Whether that comes from a change of the board. */
  isOutdated: boolean
}

/** How a case that was made here stands to its board as it is saved now; undefined where there is none. */
export async function caseStanding(
  board: Board,
  { spec, pcbName, stem } = OWN_CASE,
): Promise<CaseStanding | undefined> {
  const made = await board.findRecord(spec, BoardCase)
  if (!made || !(await board.has(`${stem}.stl`))) return undefined
  const doubts = await doubtsAbout(board, { outputs: made.files ?? [], sources: [] })
  const replaced = doubts.filter(({ why }) => why === 'damaged').map(({ path }) => board.prefix + path)
  if (replaced.length > 0) {
    const issues = replaced.map(
      (file) => `${file} isn't the file that was made for this board: nobody can tell whether it fits.`,
    )
    return { issues, isOutdated: false }
  }
  const { project, prefix } = board
  const [own, ...others] = await Promise.all([
    fitOf(made, project, prefix + pcbName),
    ...(made.others ?? []).map(async ({ boardPath, ...other }) => {
      const fit = await fitOf(other, project, boardPath)
      return { ...fit, issues: fit.issues.map((message) => `${boardPath}: ${message}`) }
    }),
  ])
  const misfitting = [own, ...others].filter(({ issues }) => issues.length > 0)
  return {
    made,
    issues: misfitting.flatMap(({ issues }) => issues),
    isOutdated: misfitting.some(({ isChanged }) => isChanged),
  }
}

/** How one of the boards in a case fits it now, and whether it has changed since. */
async function fitOf(made: BoardCase, project: Project, path: string) {
  const seen = await caseBoard(project, path)
  if (!seen) return { issues: ['The board of this case is missing.'], isChanged: true }
  const { features, fit } = seen
  const issues = misfits(made, made.placement ? placeBoard(features, made.placement) : features)
  return { issues, isChanged: fit.pcbRevision !== made.pcbRevision }
}
