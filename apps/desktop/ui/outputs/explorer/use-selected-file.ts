import { foldersAbove } from '@orvenix/common/project-paths'
import type { FileEntry } from '@orvenix/model/projects'
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'

const NO_FOLDERS: ReadonlySet<string> = new Set()

/** Which file is selected and what the tree shows. Other screens can ask for a file to be revealed. */
export function useSelectedFile(projectId: string) {
  const [selected, setSelected] = useState(() => useUiStore.getState().selectedFileByProject[projectId] ?? null)
  const [query, setQuery] = useState('')
  const [openFolders, setOpenFolders] = useState(NO_FOLDERS)
  const [isListOpen, setListOpen] = useState(true)

  useEffect(() => {
    if (selected !== null) useUiStore.getState().rememberProjectFile(projectId, selected)
  }, [projectId, selected])

  const request = useUiStore((ui) => (ui.fileToReveal?.projectId === projectId ? ui.fileToReveal : null))
  const [served, setServed] = useState<typeof request>(null)
  const hadFocus = useRef<Element>(null)
  if (request && request !== served) {
    setServed(request)
    setSelected(request.path)
    setListOpen(true)
    setQuery('')
    setOpenFolders(new Set([...openFolders, ...foldersAbove(request.path)]))
  }
  useLayoutEffect(() => {
    hadFocus.current = request && document.activeElement
  }, [request])

  /** Gives the focus to the row of a file that was asked for, unless the user has gone elsewhere meanwhile. */
  const revealIn = useCallback(
    (tree: { focusRow: (path: string) => void } | null, files: readonly FileEntry[]) => {
      const opener = hadFocus.current
      if (!tree || !opener || !request || !files.some(({ path }) => path === request.path)) return
      hadFocus.current = null
      const focused = document.activeElement
      if (!isActiveProject(projectId) || (focused !== document.body && focused !== opener)) return
      tree.focusRow(request.path)
    },
    [projectId, request],
  )

  return { selected, setSelected, query, setQuery, openFolders, setOpenFolders, isListOpen, setListOpen, revealIn }
}

export type SelectedFile = ReturnType<typeof useSelectedFile>
