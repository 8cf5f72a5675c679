import { ENCLOSURE_DESIGN_PATH } from '@orvenix/model/enclosure'
import type { ProjectDetail } from '@orvenix/model/projects'
import { fileVersion } from '../../../data/inspections/file-version.ts'
import { designedFiles } from '../geometry/board-files.ts'
import type { EnclosureDesigner } from './designer.ts'

type Files = ProjectDetail['files']

/** When a preview, and what was built of it, no longer shows the boards as they are. */
export const PREVIEW_GONE = {
  preview: null,
  archive: null,
  notice: 'The design changed. Preview again before applying.',
}

/** Boards, cases and the design itself are saved elsewhere too, and the core service may be away for a while. */
export class ProjectFiles {
  private seen: Files | null = null
  private readAt: number | null = null
  private readonly designer: EnclosureDesigner

  constructor(designer: EnclosureDesigner) {
    this.designer = designer
  }

  /** Is to be called whenever the project was read, and when an operation has ended: until then nothing is taken in. */
  async follow(project: ProjectDetail, readAt: number): Promise<void> {
    const { files } = project
    const { reload, update, view } = this.designer
    const { busy, design, error, fitError } = view.getState()
    const isNews = readAt !== this.readAt
    this.readAt = readAt
    if (busy) return
    if (!design) return isNews && error ? reload() : undefined
    const before = this.seen
    this.seen = files
    update({ files: designedFiles(project) })
    const hasChanged = (path: string) => before !== null && fileVersion(before, path) !== fileVersion(files, path)
    const isOutdated = [...design.boards.map(({ path }) => path), design.source?.path ?? ''].some(hasChanged)
    if (!isOutdated && !fitError && !hasChanged(ENCLOSURE_DESIGN_PATH)) return
    if (!(await this.catchUp(isOutdated))) this.seen = before ?? files
  }

  /** Tells whether the news was taken in: if not, it still is news when the project is read once more. */
  private async catchUp(isOutdated: boolean): Promise<boolean> {
    const { call, reload, update, view } = this.designer
    try {
      const { board = null, designRevision = null } = await call('status')
      const { busy, design, dirty, pendingRecovery, preview, revision } = view.getState()
      if (busy) return false
      if (designRevision !== revision && !dirty && !pendingRecovery) {
        await reload()
        return true
      }
      update({ board }) // and so the design is checked, unless there is a preview
      if (!isOutdated || !preview) return true
      // Whoever saves a board unchanged, or touches its file, leaves the preview and what was built of it as they are.
      const { revision: now } = await call('check', { design })
      const { busy: isBusyNow, preview: shown } = view.getState()
      if (isBusyNow) return false
      if (shown === preview && now !== preview.revision) {
        update({ ...PREVIEW_GONE, baseReport: null, fitBoards: null })
      }
      return true
    } catch {
      return false
    }
  }
}
