import type { ProjectDetail } from '@orvenix/model/projects'
import type { StoreApi } from 'zustand/vanilla'
import type { CanvasCallbacks } from '../canvas/inputs.ts'
import type { PlacementSource } from '../drafts/placement-source.ts'
import type { PlacementSession } from '../geometry/board/session.ts'
import type { PlacementEdit } from '../geometry/moves/jobs.ts'
import type { InspectorTab, PlacementChoices, PlacementState } from './workspace-state.ts'

/** One placement draft, as screens and canvas see it: they read `view` and call the rest. */
export interface PlacementController {
  /** The saved board that is arranged. */
  baseline: PlacementSource
  /** In the canvas layout. */
  canvas: boolean
  view: StoreApi<PlacementState>
  /** From then on it opens drafts and follows them, until the function that it returns is called. */
  open: () => () => void
  /** Tells the project's files as they are now. The first time, the draft is opened. */
  setProject: (project: ProjectDetail) => void

  set: (change: Partial<PlacementChoices>) => void
  /** Completes a swap that waits for this part. The inspector shows selected parts, once the pointer has let go of them. */
  selectParts: CanvasCallbacks['onSelection']
  /** Selects the parts and brings them into sight. */
  focusParts: (ids: readonly string[]) => void
  /** Brings these parts or this reserved area into sight, without ids the whole board. */
  fit: (ids?: readonly string[]) => void
  zoomBy: (factor: number) => void
  setInspector: (tab: InspectorTab) => void

  /** One step of the history, which nobody checks any more: an edited copy, as a drag on the canvas makes one. */
  commit: (next: PlacementSession) => void
  /** Has a copy of the session edited. When that throws, the message is shown, and the draft stays as it was. */
  change: (edit: (session: PlacementSession) => void) => void
  /** Turns what is selected by 90 degrees. */
  rotate: () => void
  reserveArea: (area: { x: number; y: number; w: number; h: number }) => void
  undo: () => void
  redo: () => void

  /** Shows what becomes of the draft as a preview. */
  propose: (edit: PlacementEdit, label: string) => Promise<void>
  applyPreview: () => void
  discardPreview: () => void
  /** Back to pointing, without swap and preview. */
  escape: () => void

  /** Asks before `open` replaces the draft. */
  replace: (open: () => void) => void
  confirmReplace: () => void
  /** Opens a file of the project in the draft, or one from outside, whose name is the path then. */
  load: (path: string, file?: File) => Promise<void>
  loadExample: (name: string) => Promise<void>

  save: () => Promise<void>
  downloadSession: () => void
  exportPcb: () => Promise<void>
  /** Asks for the name of a working copy. */
  nameCopy: () => void
  continueCopy: () => Promise<void>

  /** Back to the saved board, once the user has let go of a preview. */
  exitPlacement: () => void
  leavePreview: () => void
}
