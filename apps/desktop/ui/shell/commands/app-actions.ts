import { useMemo } from 'react'
import { useProjectReader } from '../../../data/accessors/projects.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { useThread, useThreadMutations } from '../../../data/accessors/threads.ts'
import { useBranchThread } from '../../chat/sidebar/branch-thread.ts'
import { composerHandlers } from '../../chat/composer/composer-handlers.ts'
import { setComposerError } from '../../chat/composer/outbox.ts'
import { modalDialogs } from '../../kit/focus/focus.ts'
import { type BoardAction, runBoardAction } from './board-actions.ts'
import { shownDraftKey } from '../../state/draft-key.ts'
import { useUiStore } from '../../state/ui-store.ts'

export type Command = () => void | Promise<void>

/** The application's commands, as shortcuts, menus and the palette give them. */
export interface AppActions extends Record<BoardAction, () => Promise<void>> {
  newChat: () => void
  send: () => void
  abort: () => void
  finishIt: () => void
  pinThread: () => Promise<void>
  branchThread: () => Promise<void>
  openSketch: () => void
  openSettings: () => void
}

/** Each action reads the page's state when it runs, so one that comes right after a change sees it. */
export function useAppActions(): AppActions {
  const activeThreadId = useUiStore((state) => state.activeThreadId)
  const { data: thread } = useThread(activeThreadId)
  const { mutateAsync: patch } = useThreadMutations().patch
  const branch = useBranchThread()
  const reader = useProjectReader()
  const { run } = useRunTool()

  return useMemo(() => {
    /** The chat on show. While the next one loads, the record is still the last one's. */
    const activeThread = () => (thread?.id === useUiStore.getState().activeThreadId ? thread : undefined)
    const onBoard = (action: BoardAction) => () => runBoardAction(action, reader, run)
    return {
      newChat,
      send,
      abort: () => composerHandlers.abort?.(),
      finishIt: () => composerHandlers.finishIt?.(),
      pinThread: async () => {
        const active = activeThread()
        if (active) await patch({ id: active.id, patch: { pinned: !active.pinned } })
      },
      branchThread: async () => {
        const active = activeThread()
        if (active) await branch(active)
      },
      openSketch: () => useUiStore.getState().setSketchOpen(true),
      openSettings: () => useUiStore.getState().setSettingsOpen(true),
      routeBoard: onBoard('routeBoard'),
      runDrc: onBoard('runDrc'),
      renderBoard: onBoard('renderBoard'),
      exportStencil: onBoard('exportStencil'),
      exportLaserStencil: onBoard('exportLaserStencil'),
    }
  }, [thread, patch, branch, reader, run])
}

/** Asks for the project. */
const newChat = () => useUiStore.getState().setProjectPickerOpen(true)

/** Sends the draft, unless it is out of sight: then the user sees it first. */
function send(): void {
  if (modalDialogs().length > 0) return
  const state = useUiStore.getState()
  if (state.canvasMode) {
    if (state.inventoryOpen || state.activeOpenSourceId || state.orderFlowOpen) return
    if (state.activeProjectId && state.boardOpen && !state.assistantOpen) return state.focusComposer()
  }
  composerHandlers.send?.()
}

/** Nobody waits for a command: if it fails, that stands at the message field of the chat on show. */
export function runCommand(command: Command): void {
  const draftKey = shownDraftKey(useUiStore.getState())
  Promise.resolve(command()).catch((error: unknown) => setComposerError(draftKey, error))
}
