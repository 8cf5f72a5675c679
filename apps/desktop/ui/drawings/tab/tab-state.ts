import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { ProjectDetail } from '@orvenix/model/projects'

/** What counts of an answer that the screen waits for. */
interface Answer<Data> {
  data: Data | undefined
  isError: boolean
}

export interface TabFacts {
  projectId: string | null
  project: Answer<Pick<ProjectDetail, 'files'>>
  boards: Answer<Pick<ProjectBoardSources, 'mode'>>
  /** The saved drawing; null when there is none. */
  saved: Answer<string | null>
  /** The chosen sheet, for schematics. */
  sheet: Answer<unknown> | null
  scopeReady: boolean
  drawing: string | null
  /** The KiCad file that is drawn. */
  source: string
}

export type TabState =
  | 'no-project'
  | 'loading'
  | 'project-failed'
  | 'boards-failed'
  | 'assembly'
  | 'drawing-failed'
  | 'sheet-failed'
  | 'drawing'
  | 'missing-source'
  | 'preparing'

/** What the drawing tab shows. What has come once stays when it can't be read again. */
export function tabState({
  projectId,
  project,
  boards,
  saved,
  sheet,
  scopeReady,
  drawing,
  source,
}: TabFacts): TabState {
  if (projectId === null) return 'no-project'
  if (!project.data) return project.isError ? 'project-failed' : 'loading'
  if (!boards.data) return boards.isError ? 'boards-failed' : 'loading'
  if (boards.data.mode === 'assembly') return 'assembly'
  if (saved.data === undefined) return saved.isError ? 'drawing-failed' : 'loading'
  if (sheet && sheet.data === undefined) {
    if (sheet.isError) return 'sheet-failed'
    if (scopeReady) return 'loading'
  }
  if (drawing !== null) return 'drawing'
  return project.data.files.some(({ path }) => path === source) ? 'preparing' : 'missing-source'
}
