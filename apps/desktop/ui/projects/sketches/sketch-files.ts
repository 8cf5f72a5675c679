interface ProjectFile {
  path: string
}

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
