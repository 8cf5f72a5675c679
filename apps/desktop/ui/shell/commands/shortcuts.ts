import { useEffect } from 'react'
import { isMac } from '../../../bridge/adapters.ts'
import type { AppHost } from '../../../bridge/contract/app-host.ts'
import { type AppActions, type Command, runCommand } from './app-actions.ts'
import { modalDialogs } from '../../kit/focus/focus.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { BOARD_TABS } from '../../state/view-facts.ts'

/** What the palette changes would lie behind a dialog. Only the list of conversations makes way for it. */
export const togglePalette = (): void => {
  const { paletteOpen, canvasNavigationOpen, setPaletteOpen } = useUiStore.getState()
  if (paletteOpen || modalDialogs().length <= Number(canvasNavigationOpen)) setPaletteOpen(!paletteOpen)
}

/** Listens to the whole window, text fields included, while the calling screen is shown. */
export function useShortcuts(actions: Partial<AppActions>, platform: AppHost['platform']): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const { sketchOpen, profileOpen } = useUiStore.getState()
      if (!(isMac(platform) ? event.metaKey : event.ctrlKey) || sketchOpen || profileOpen) return
      const command = shortcut(event, actions)
      if (!command) return
      event.preventDefault() // also keeps the application's menu from answering the same key
      if (!event.repeat) runCommand(command)
    }
    addEventListener('keydown', onKeyDown)
    return () => removeEventListener('keydown', onKeyDown)
  }, [actions, platform])
}

function shortcut({ key, shiftKey }: KeyboardEvent, actions: Partial<AppActions>): Command | null | undefined {
  const {
    toggleSidebar,
    toggleBoard,
    setAgentPickerOpen,
    setSketchOpen,
    setSettingsOpen,
    setBoardTab,
    canvasNavigationOpen,
  } = useUiStore.getState()
  const pressed = key.toLowerCase()
  // Where a sign lies on the keyboard, and whether it takes Shift, differs from country to country.
  const shift = shiftKey && /^[a-z0-9]$/.test(pressed)
  switch (shift ? `shift+${pressed}` : pressed) {
    case 'k':
      return togglePalette
    case 'shift+o':
      return actions.newChat
    case 'b':
      // The list of conversations would lie over a question that waits for its answer.
      return canvasNavigationOpen || modalDialogs().length === 0 ? toggleSidebar : undefined
    case 'shift+b':
      return toggleBoard
    case 'enter':
      return actions.send
    case '.':
      return actions.abort
    case 'shift+p':
      return actions.pinThread
    case 'shift+d':
      return actions.branchThread
    case 'shift+s':
      return actions.openSketch ?? (() => setSketchOpen(true))
    case '/':
      return () => setAgentPickerOpen(true)
    case ',':
      return actions.openSettings ?? (() => setSettingsOpen(true))
  }
  const tab = shift ? undefined : numberedTabs().find((_, index) => String(index + 1) === pressed)
  return tab ? () => setBoardTab(tab) : undefined
}

/** The board views that the digits 1 to 9 open. */
export const numberedTabs = () => BOARD_TABS.slice(0, 9)
