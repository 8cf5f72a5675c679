import type { ProjectDetail } from '@orvenix/model/projects'
import { fileVersion } from '../../mechanical/assembly/default-items.ts'
import type { EnclosureDesigner } from './designer.ts'

type Files = ProjectDetail['files']

/** Boards and cases are saved elsewhere too, and the core service may be away for a while: the design is checked anew then. */
export class ProjectFiles {
  private seen: Files | null = null
  private readAt: number | null = null
  private readonly designer: EnclosureDesigner

  constructor(designer: EnclosureDesigner) {
    this.designer = designer
  }

  /** Is to be called whenever the project was read, and when an operation has ended: until then nothing is taken in. */
  async follow(files: Files, readAt: number): Promise<void> {
    const { reload, update, view } = this.designer
    const { busy, design, error, fitError } = view.getState()
    const isNews = readAt !== this.readAt
    this.readAt = readAt
    if (busy) return
    if (!design) return isNews && error ? reload() : undefined
    const before = this.seen
    this.seen = files
    update({ files: files.map(({ path }) => path) })
    const used = [...design.boards.map(({ path }) => path), design.source?.path ?? '']
    const hasChanged = before && used.some((path) => fileVersion(before, path) !== fileVersion(files, path))
    if (hasChanged || fitError) await this.catchUp()
  }

  private async catchUp(): Promise<void> {
    const { call, update, view } = this.designer
    try {
      const { board = null } = await call('status')
      const { archive, busy, preview } = view.getState()
      if (busy) return
      update({ board }) // and so the design is checked, unless there is a preview
      if (!preview || archive) return // what was built remains what it is
      const notice = 'The design changed. Preview again before applying.'
      update({ preview: null, baseReport: null, fitBoards: null, notice })
    } catch {
      // It is away: the project will be read once more when it is back.
    }
  }
}
