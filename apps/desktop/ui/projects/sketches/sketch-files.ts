import { computerOf } from '@orvenix/common/loopback'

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

/** The place of a drawing that isn't saved yet. */
export const sketchRecoveryKey = (baseUrl: string, projectId: string | null, threadId: string | null): string =>
  JSON.stringify(['tallvine.sketch.v1', computerOf(baseUrl), projectId, threadId])

/** Tells whether a name stands for the same place. Earlier ones name the port that a core service of this computer had. */
export const isSketchOf = (key: string) => (name: string) => {
  const [version, baseUrl, ...place] = JSON.parse(name) as [string, string, ...unknown[]]
  return JSON.stringify([version, computerOf(baseUrl), ...place]) === key
}

interface SketchElement {
  id: string
  version: number
  versionNonce: number
  isDeleted: boolean
}

/** Changes with the drawing, not with the view of it. */
export const sketchRecoverySignature = (elements: readonly SketchElement[]): string =>
  JSON.stringify(elements.map(({ id, version, versionNonce, isDeleted }) => [id, version, versionNonce, isDeleted]))
