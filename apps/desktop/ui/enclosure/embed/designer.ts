import type { RefObject } from 'react'
import type { CadRuntimeState } from '../../../bridge/contract/channels.ts'
import type { MechanicalItem, Vector } from '../../mechanical/assembly/assembly-items.ts'
import type { WorkspaceView } from '../../mechanical/scene/scene-types.ts'
import type { MechanicalModelSource } from '../../mechanical/scene/model-source.ts'

/** What the enclosure designer shows, and how far its case has come. */
export interface EnclosureView {
  panel: 'generator' | 'connections' | 'review' | 'export'
  preview: 'none' | 'unapplied' | 'applied'
  busy: boolean
  /** Whether a case has been applied, or a design of one saved. */
  saved: boolean
  /** What went wrong last. */
  error?: string
}

/** What the mechanical workspace asks of the designer. */
export interface EnclosureController {
  /** Closes all its panels. */
  openAssembly: () => void
  openConnections: () => void
  openGenerator: () => void
  /** Takes all boards of the project; false where the user has to choose. */
  showBoards: () => boolean
  /** Both begin with the view of the assembly, which they are opened from. */
  openReview: (from?: WorkspaceView) => void
  openExport: (from?: WorkspaceView) => void
  /** Moves one of its boards, in millimetres and degrees, and saves that. */
  transformBoard: (id: string, position: Vector, rotation: Vector) => void
  undo: (redo?: boolean) => void
  saveDraft: () => void
  /** Fits the boards into an imported case; `stl` is that case in millimetres, where it stands in the assembly. */
  useImportedCase: (item: MechanicalItem, stl: Blob) => Promise<void>
}

/**
 * The enclosure designer as the mechanical workspace holds it: there for as long as the project is open, and shown while it
 * is active.
 */
export interface EnclosureDesignerProps {
  projectId: string
  active: boolean
  cadRuntime: CadRuntimeState | null
  /** Filled by the designer for as long as it is there. */
  controllerRef: RefObject<EnclosureController | null>
  onStatusChange: (status: string) => void
  /** Its boards, with ids that begin with "@fit-", and its cables. */
  onAssemblyModelsChange: (models: MechanicalModelSource[]) => void
  /** What is being designed; null for nothing in particular. */
  onContextChange: (context: string | null) => void
  /** How many things don't fit. */
  onReviewCountChange: (count: number) => void
  onConnectionsChange: (open: boolean) => void
  onHistoryChange: (history: { canUndo: boolean; canRedo: boolean }) => void
  onViewChange: (view: EnclosureView) => void
}
