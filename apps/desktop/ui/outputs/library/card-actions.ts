import { useLayoutEffect, useMemo, useRef } from 'react'
import type { SavedOutput } from '../saved/saved-outputs.ts'
import type { ShownCard } from './library-view.ts'

/** What can be done with a card. */
export interface CardActions {
  toggle: (card: ShownCard) => void
  open: (card: ShownCard) => void
  chooseFormat: (key: string, path: string) => void
  showInFiles: (file: SavedOutput) => void
  download: (file: SavedOutput) => void
  downloading: boolean
  moveToTrash: (file: SavedOutput) => void
  /** Why that can't be done now; null when it can. */
  removalReason: (path: string) => string | null
}

/**
 * These actions for cards that are drawn anew only when they change: the same functions every time, which do what the latest
 * ones would.
 */
export function useSteadyActions(actions: CardActions): CardActions {
  const latest = useRef(actions)
  useLayoutEffect(() => {
    latest.current = actions
  })
  const { downloading, removalReason } = actions
  return useMemo(
    () => ({
      toggle: (card) => latest.current.toggle(card),
      open: (card) => latest.current.open(card),
      chooseFormat: (key, path) => latest.current.chooseFormat(key, path),
      showInFiles: (file) => latest.current.showInFiles(file),
      download: (file) => latest.current.download(file),
      downloading,
      moveToTrash: (file) => latest.current.moveToTrash(file),
      removalReason,
    }),
    [downloading, removalReason],
  )
}
