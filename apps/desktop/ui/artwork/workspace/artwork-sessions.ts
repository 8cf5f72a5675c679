import { computerOf } from '@orvenix/common/loopback'
import type { BoardArtworkView } from '@orvenix/model/board-artwork'
import type { ArtworkSettings } from './artwork-state.ts'

/** Artwork as its screen has left it. */
export interface ArtworkSession {
  image: Blob
  name: string
  settings: ArtworkSettings
  view: BoardArtworkView
  /** The text of the saved record on which it is based; null when there is none. */
  baseText: string | null
  /** The image and the settings and view that were saved last. */
  savedImage: Blob | null
  savedSettings: string | null
  /** It was being shown on the saved drawing of the board. */
  boardPreview: boolean
  /** The project that was made to save it, when it had none. */
  pendingProjectId?: string
}

/** What the page remembers of artwork, for as long as it lives. Copies go in and out, but an image stays the same object. */
export function createArtworkSessionStore() {
  const sessions = new Map<string, ArtworkSession>()
  // A core service that is started again may answer at another port.
  const keyOf = (endpoint: string, projectId: string | null) => JSON.stringify([computerOf(endpoint), projectId])
  const copy = (session: ArtworkSession): ArtworkSession => ({
    ...session,
    settings: structuredClone(session.settings),
    view: { ...session.view },
  })
  return {
    get(endpoint: string, projectId: string | null): ArtworkSession | null {
      const session = sessions.get(keyOf(endpoint, projectId))
      return session ? copy(session) : null
    },
    set(endpoint: string, projectId: string | null, session: ArtworkSession): void {
      sessions.set(keyOf(endpoint, projectId), copy(session))
    },
    remove(endpoint: string, projectId: string | null): void {
      sessions.delete(keyOf(endpoint, projectId))
    },
  }
}

export const artworkSessions = createArtworkSessionStore()
