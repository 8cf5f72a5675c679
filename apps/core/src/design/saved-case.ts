import { sha256 } from '@orvenix/common/node/sha256'
import type { BoardCase } from '@orvenix/model/board-case'
import { doubtsAbout } from '@orvenix/model/standing'
import type { MadeFile } from '../board/fabrication/made-file.ts'
import type { Board } from '../projects/boards.ts'

/** The record of a case that knows its solids again. `stem` is what the names of its files begin with. */
export const caseFile = (about: BoardCase, stem: string, files: MadeFile[]): string => {
  const solids = files.filter(({ name }) => /\.(stl|step)$/.test(name))
  const record: BoardCase = {
    ...about,
    files: solids.map(({ name, data }) => ({ path: stem + name, sha256: sha256(data) })),
  }
  return JSON.stringify(record, null, 2)
}

/** The files of a case that somebody has put in the place of those that were made: its record tells nothing of them. */
export async function replacedFiles({ project, prefix }: Board, { files = [] }: BoardCase): Promise<string[]> {
  const now = { digest: async (path: string) => (await project.sha256(prefix + path)) ?? null, text: () => null }
  const doubts = await doubtsAbout(now, { outputs: files, sources: [] })
  return doubts.filter(({ why }) => why === 'damaged').map(({ path }) => prefix + path)
}
