import type { SavedOutput } from '../saved/saved-outputs.ts'
import type { ShownCard } from './library-view.ts'

/** What can be done with a card. */
export interface CardActions {
  toggle: (card: ShownCard) => void
  open: (card: ShownCard) => void
  /** Whether there is anything that opens it. */
  opens: (card: ShownCard) => boolean
  chooseFormat: (key: string, path: string) => void
  /** Absent while there is no screen of the project's files. */
  showInFiles?: ((file: SavedOutput) => void) | undefined
  download: (file: SavedOutput) => void
  downloading: boolean
  moveToTrash: (file: SavedOutput) => void
  /** Why that can't be done now; null when it can. */
  removalReason: (path: string) => string | null
}
