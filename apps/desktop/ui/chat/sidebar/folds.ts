import type { ThreadRecord } from '@orvenix/model/threads'
import { useState } from 'react'
import { useUiStore } from '../../state/ui-store.ts'

export interface Folds {
  isOpen: (projectId: string) => boolean
  set: (projectId: string, isOpen: boolean) => void
}

/** Which projects of the sidebar show their chats: the open one, those that the user has unfolded, and that of a chat just opened. */
export function useFolds(threads: readonly ThreadRecord[] | undefined): Folds {
  const [choices, setChoices] = useState<Record<string, boolean>>({})
  const activeProjectId = useUiStore((ui) => ui.activeProjectId)
  const activeThreadId = useUiStore((ui) => ui.activeThreadId)
  const set = (projectId: string, isOpen: boolean) => setChoices((others) => ({ ...others, [projectId]: isOpen }))

  // Once for each chat, so that the user can fold its project again.
  const [unfoldedFor, setUnfoldedFor] = useState<string | null>(null)
  const opened = threads?.find(({ id }) => id === activeThreadId)
  if (activeThreadId === null && unfoldedFor !== null) setUnfoldedFor(null)
  if (opened && opened.id !== unfoldedFor) {
    setUnfoldedFor(opened.id)
    if (opened.projectId) set(opened.projectId, true)
  }

  return { isOpen: (projectId) => choices[projectId] ?? projectId === activeProjectId, set }
}
