/*
 * Subscribes to the host's menu and maps each command it sends to an app action or a change in the
 * UI store.
 */
import { useEffect } from 'react'
import type { AppHost } from '../../../bridge/contract/app-host.ts'
import type { MenuCommand } from '../../../bridge/contract/channels.ts'
import type { AppActions } from './app-actions.ts'
import { togglePalette } from './shortcuts.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** Answers the application's menu while the calling screen is shown. */
export function useMenuCommands(host: AppHost, actions: Pick<AppActions, 'newChat' | 'openSettings'>): void {
  useEffect(() => {
    const commands: Record<MenuCommand, () => void> = {
      'new-chat': actions.newChat,
      palette: togglePalette,
      settings: actions.openSettings,
      sidebar: () => useUiStore.getState().toggleSidebar(),
      board: () => useUiStore.getState().toggleBoard(),
    }
    // What onMenu returns becomes the effect's cleanup; a host without a menu gives undefined, so
    // there is nothing to undo.
    return host.onMenu?.((command) => {
      // Own keys only, so a name like `toString` finds no inherited function. Nothing runs while
      // the profile is open.
      if (!useUiStore.getState().profileOpen && Object.hasOwn(commands, command)) commands[command as MenuCommand]()
    })
  }, [host, actions])
}
