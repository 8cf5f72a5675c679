import type { StoreApi } from 'zustand/vanilla'
import type { ArtLayer, BoardColor, ColorMode, ImageCrop, OutlineKind } from '@orvenix/model/artwork/options'
import type { ArtworkProject, ArtworkState } from './artwork-state.ts'

/** What takes the value that was chosen, and changes nothing else. */
export type ArtworkChoices = Pick<
  ArtworkState,
  | 'style'
  | 'invert'
  | 'threshold'
  | 'recolor'
  | 'printedBackground'
  | 'inkColor'
  | 'placement'
  | 'lockProportions'
  | 'placing'
  | 'savedBoardPreview'
>

/** The artwork of one project, or of none, as screens see it: they read `view` and call the rest. */
export interface ArtworkWorkspace {
  /** Null for artwork that has no project yet. */
  projectId: string | null
  view: StoreApi<ArtworkState>
  /** From then on it finds what was kept and keeps what is changed, until the function that it returns is called. */
  open: () => () => void
  setProject: (project: ArtworkProject) => void

  set: (change: Partial<ArtworkChoices>) => void
  toggleLayer: (layer: ArtLayer) => void
  resizeBoard: (widthMm: number, heightMm: number) => void
  chooseOutline: (outline: OutlineKind) => void
  chooseCrop: (crop: ImageCrop) => void
  chooseColorMode: (colorMode: ColorMode) => void
  /** The solder mask. */
  chooseColor: (color: BoardColor) => void
  fitToBoard: () => void
  /** Takes on the size of the saved board. */
  fitToPcb: (widthMm: number, heightMm: number) => void
  zoomOut: () => void
  zoomTo: (zoom: number) => void
  zoomIn: () => void
  zoomToFit: () => void

  /** Reads an image that was chosen or dropped. */
  onFile: (file: File | undefined) => Promise<void>
  /** Reads a sketch of the project. */
  onSketch: (path: string) => Promise<void>
  removeImage: () => void
  /** Looks once more for what was kept. */
  retryRestore: () => void
  retryDraftSave: () => void
  dismissNote: () => void

  /** Saves the image and its settings in the project. */
  saveDraft: () => Promise<void>
  /** Offers the artwork's package as a download. */
  downloadLocal: () => Promise<void>
  /** The same with a picture of the finished board. */
  downloadImage: () => Promise<void>
  /** Puts the package into the project. */
  saveExport: () => Promise<void>
  /** Makes a project whose board is this artwork. */
  newProject: () => Promise<void>
}
