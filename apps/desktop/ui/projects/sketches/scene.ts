import type { ExcalidrawElement } from '@excalidraw/excalidraw/element/types'
import type { AppState, BinaryFiles } from '@excalidraw/excalidraw/types'

/** A drawing, as the canvas has it. */
export interface Scene {
  /** With those that were deleted. */
  elements: readonly ExcalidrawElement[]
  appState: Partial<AppState>
  files: BinaryFiles
}

export const hasDrawing = ({ elements }: Scene): boolean => elements.some(({ isDeleted }) => !isDeleted)

/** The canvas while it is shown. */
export interface SketchCanvasControl {
  scene: () => Scene
  /** Puts another drawing in the place of this one, and shows all of it. */
  replace: (scene: Scene) => void
  fit: () => void
  /** A tool is in use, or something is open or being written: Escape takes that back first. */
  takesEscape: () => boolean
}

/** What is done with drawings outside the canvas. It comes with the canvas, which is large: load it when it is needed. */
export interface SceneTools {
  serializeScene: (scene: Scene) => string
  /** Reads a scene, or a picture that carries one. */
  loadScene: (file: Blob) => Promise<Scene>
  /** A picture that carries the drawing, so that it can be opened again. */
  exportPicture: (scene: Scene) => Promise<Blob>
}
