/*
 * Builds the store actions for panels, full screens and dialogs. Many set a single flag, but those
 * that open something also close what would cover it, in one write, so that no state in between is
 * seen. The catalog entry, the order flow and the inventory exclude each other: opening one
 * spreads the closed values of all three first and then sets its own. In canvas mode the project
 * list is a drawer with its own flag, apart from the sidebar's.
 */
import type { ThemeId } from '@orvenix/common/themes'
import { SCREENS_CLOSED } from '../navigation-rules.ts'
import { normalizeSidebarListTab, type SettingsSection, type SidebarListTab } from '../tables.ts'
import { NO_CHANGE, type ProfileReason, type SketchMode, type UiFields, type Write } from '../ui-state.ts'

/** Which layout, panels, screens and dialogs show. */
export interface LayoutOperations {
  setThemeId: (themeId: ThemeId | null) => void
  setCanvasMode: (on: boolean) => void
  setCanvasNavigationOpen: (open: boolean) => void
  /** Shows or hides the list of projects and chats, wherever the layout has it. */
  toggleSidebar: () => void
  toggleBoard: () => void
  setSidebarOpen: (open: boolean) => void
  setBoardOpen: (open: boolean) => void
  setAssistantOpen: (open: boolean) => void
  setSidebarListTab: (tab: SidebarListTab) => void
  setActiveThread: (threadId: string | null) => void
  /** A message that the conversation is to show. */
  setFocusMessageId: (messageId: string | null) => void
  /** Opens the assistant and gives its text field the focus. */
  focusComposer: () => void
  setActiveOpenSourceId: (id: string | null) => void
  setOrderFlowOpen: (open: boolean) => void
  setInventoryOpen: (open: boolean) => void
  setProjectPickerOpen: (open: boolean) => void
  setPaletteOpen: (open: boolean) => void
  setAgentPickerOpen: (open: boolean) => void
  setWhatsNewOpen: (open: boolean) => void
  markWhatsNewSeen: (id: string) => void
  setProfileOpen: (open: boolean, reason?: ProfileReason | null) => void
  setSettingsOpen: (open: boolean, section?: SettingsSection | null) => void
  setSketchOpen: (open: boolean, mode?: SketchMode, sourcePath?: string | null) => void
}

/** The list of conversations would lie over the page. */
const PAGE_AHEAD = { ...SCREENS_CLOSED, canvasNavigationOpen: false }

export function layoutOperations(write: Write): LayoutOperations {
  return {
    setThemeId: (themeId) => write({ themeId }),
    // The drawer starts closed after a switch in either direction.
    setCanvasMode: (on) => write({ canvasMode: on, canvasNavigationOpen: false }),
    setCanvasNavigationOpen: (open) => write({ canvasNavigationOpen: open }),
    // Outside canvas mode the sidebar's flag is used only while a project or chat is open. With
    // neither, the drawer's flag is switched there, too.
    toggleSidebar: () =>
      write((state) =>
        state.canvasMode || !(state.activeProjectId || state.activeThreadId)
          ? { canvasNavigationOpen: !state.canvasNavigationOpen }
          : { sidebarOpen: !state.sidebarOpen },
      ),
    toggleBoard: () => write((state) => ({ boardOpen: !state.boardOpen })),
    setSidebarOpen: (open) => write({ sidebarOpen: open }),
    setBoardOpen: (open) => write({ boardOpen: open }),
    setAssistantOpen: (open) => write({ assistantOpen: open }),
    setSidebarListTab: (tab) => write({ sidebarListTab: normalizeSidebarListTab(tab) }),

    setActiveThread: (threadId) =>
      write((state) => {
        // Leaving a chat clears the thread alone. The assistant and the open screens stay as they
        // are.
        if (!threadId) return { activeThreadId: null }
        // While the user is being asked about closing the project, no other chat may come up
        // behind the question.
        if (state.projectExitRequested) return NO_CHANGE
        return { activeThreadId: threadId, assistantOpen: true, ...SCREENS_CLOSED, ...drawerClosed(state) }
      }),
    setFocusMessageId: (messageId) => write({ focusMessageId: messageId }),
    // A counter makes every request a change of state, even when the assistant is open already: 3
    // becomes 4, where a flag that is true would stay true.
    focusComposer: () => write((state) => ({ composerFocusNonce: state.composerFocusNonce + 1, assistantOpen: true })),

    setActiveOpenSourceId: (id) =>
      write((state) => {
        if (!id) return { activeOpenSourceId: null }
        // The id has to follow the spread, which would otherwise set it back to null. The board
        // panel opens in canvas mode and closes in the other layout, whatever it was before.
        return {
          ...SCREENS_CLOSED,
          activeOpenSourceId: id,
          activeThreadId: null,
          sidebarListTab: 'open_source',
          boardOpen: state.canvasMode,
          ...(state.canvasMode && { canvasNavigationOpen: false, assistantOpen: false }),
        }
      }),
    // Closing touches only its own flag, so it can't close another screen that has been opened
    // meanwhile.
    setOrderFlowOpen: (open) => write(open ? { ...PAGE_AHEAD, orderFlowOpen: true } : { orderFlowOpen: false }),
    setInventoryOpen: (open) => write(open ? { ...PAGE_AHEAD, inventoryOpen: true } : { inventoryOpen: false }),

    setProjectPickerOpen: (open) => write({ projectPickerOpen: open }),
    setPaletteOpen: (open) => write({ paletteOpen: open }),
    setAgentPickerOpen: (open) =>
      write(open ? { agentPickerOpen: true, assistantOpen: true } : { agentPickerOpen: false }), // it hangs on a button there
    setWhatsNewOpen: (open) => write({ whatsNewOpen: open }),
    markWhatsNewSeen: (id) => write({ whatsNewSeenId: id }),
    // A reason given while closing is dropped, so the next opening doesn't show an old one.
    setProfileOpen: (open, reason = null) => write({ profileOpen: open, profileReason: open ? reason : null }),
    // Only opening with `auth` is redirected, and it leaves the settings as they are. Closing with
    // `auth` still closes the settings and clears the section.
    setSettingsOpen: (open, section = null) =>
      write(
        // The account has left the settings for a window of its own.
        open && section === 'auth'
          ? { profileOpen: true, profileReason: null }
          : { settingsOpen: open, settingsSection: open ? section : null },
      ),
    // The path is kept only for an open sketch in draw mode. The mode is written on closing as
    // well, so a plain `setSketchOpen(false)` sets it back to `draw`.
    setSketchOpen: (open, mode = 'draw', sourcePath = null) =>
      write({ sketchOpen: open, sketchMode: mode, sketchSourcePath: open && mode === 'draw' ? sourcePath : null }),
  }
}

/** The canvas layout's drawer lies over what has just been opened. */
const drawerClosed = (state: UiFields) => (state.canvasMode ? { canvasNavigationOpen: false } : {})
