import type { StoreApi } from 'zustand/vanilla'
import type { ArtworkCore } from '../../../data/accessors/artwork.ts'
import type { ToolRunState } from '../../../data/inspections/tool-reply.ts'
import type { ArtworkState } from './artwork-state.ts'
import type { ArtDraftStore } from './draft-store.ts'

export interface ArtworkOptions {
  core: ArtworkCore
  projectId: string | null
  /** Runs a tool of the core service, and tells how it has ended. */
  runTool: (name: string, args: object) => Promise<ToolRunState>
  refreshProject: (projectId: string) => void
}

/** What the parts of an artwork's workspace share. */
export interface ArtworkDesk extends ArtworkOptions {
  view: StoreApi<ArtworkState>
  set: (change: Partial<ArtworkState>) => void
  drafts: ArtDraftStore
  /**
   * Begins to load something, or to take it away. What was being loaded before is dropped: the function that this returns tells
   * whether it still counts.
   */
  beginLoad: () => () => boolean
  /** Tells whether anything has been loaded since this was asked for. */
  watchLoads: () => () => boolean
  /** Board, colours and other settings stay. */
  clearImage: () => void
}
