interface ProjectFile {
  path: string
}

export const SCENE_EXTENSION = '.excalidraw'
export const SCENE_TYPE = 'application/vnd.excalidraw+json'

/** Drawings that the sketch pad can open again: scenes, and pictures that carry theirs. */
const EDITABLE_SKETCH = /^sketches\/[^/\\]+\.excalidraw(?:(?:-\d+)?\.png)?$/i
const SKETCH_IMAGE = /^sketches\/[^/\\]+\.(?:png|jpe?g)$/i

export const editableSketchPaths = (files: readonly ProjectFile[]): string[] => newestFirst(files, EDITABLE_SKETCH)

export const projectSketchImagePaths = (files: readonly ProjectFile[]): string[] => newestFirst(files, SKETCH_IMAGE)

/** The sketch pad names its files by their time. */
const newestFirst = (files: readonly ProjectFile[], pattern: RegExp) =>
  files
    .map(({ path }) => path)
    .filter((path) => pattern.test(path))
    .toSorted()
    .toReversed()

/** The place of the one drawing that isn't saved yet. */
export const sketchRecoveryKey = (baseUrl: string, projectId: string | null, threadId: string | null): string =>
  JSON.stringify(['tallvine.sketch.v1', baseUrl, projectId, threadId])

interface SketchElement {
  id: string
  version: number
  versionNonce: number
  isDeleted: boolean
}

/** Changes with the drawing, not with the view of it. */
export const sketchRecoverySignature = (elements: readonly SketchElement[]): string =>
  JSON.stringify(elements.map(({ id, version, versionNonce, isDeleted }) => [id, version, versionNonce, isDeleted]))
