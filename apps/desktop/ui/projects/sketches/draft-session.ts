import { createSharedTask } from '@orvenix/common/tasks'

/** What saving needs of the core service. */
export interface SketchCore {
  createIdeaDraft: () => Promise<{ id: string }>
  uploadSketch: (projectId: string, data: Blob, name: string) => Promise<{ path: string }>
}

/** Saves the drawings and pictures of one open sketch pad. The first of them makes a project where there is none. */
export function createSketchDraftSession(
  core: SketchCore,
  initialProjectId: string | null,
  onProjectCreated: (projectId: string) => void,
) {
  let projectId = initialProjectId
  const creation = createSharedTask<string>()
  const sources = new WeakMap<File, Promise<string>>()

  const ensureProject = async () =>
    projectId ??
    creation(async () => {
      const { id } = await core.createIdeaDraft()
      projectId = id
      onProjectCreated(id)
      return id
    })

  /** An imported drawing is saved once, however often the picture of it is. */
  function saveSource(project: string, { file, name }: { file: File; name: string }): Promise<string> {
    const saved =
      sources.get(file) ??
      core.uploadSketch(project, file, name).then(
        ({ path }) => path,
        (error: unknown) => {
          sources.delete(file)
          throw error
        },
      )
    sources.set(file, saved)
    return saved
  }

  return {
    get projectId() {
      return projectId
    },
    async save(data: Blob, name: string, source?: { file: File; name: string }) {
      const project = await ensureProject()
      const sourcePath = source && (await saveSource(project, source))
      const { path } = await core.uploadSketch(project, data, name)
      return { path, projectId: project, sourcePath }
    },
  }
}
