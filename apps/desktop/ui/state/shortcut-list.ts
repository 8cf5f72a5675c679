import { isMac, isWindows } from '../../bridge/adapters.ts'
import type { AppHost } from '../../bridge/contract/app-host.ts'

/** All shortcuts as the settings show them, also those that other screens listen to. */
export function shortcutList(platform: AppHost['platform']): { keys: string; label: string }[] {
  const mac = isMac(platform)
  const mod = mac ? '⌘' : 'Ctrl + '
  const shift = mac ? '⇧' : 'Shift + '
  const voice = isWindows() ? 'Ctrl + Shift + Space' : mac ? '⌥Space' : 'Alt + Space'
  return [
    { keys: `${mod}K`, label: 'Command palette' },
    { keys: `${mod}${shift}O`, label: 'New chat' },
    { keys: `${mod}B`, label: 'Toggle sidebar' },
    { keys: `${mod}${shift}B`, label: 'Toggle board panel' },
    { keys: `${mod}↵`, label: 'Send message' },
    { keys: `${mod}.`, label: 'Abort run' },
    { keys: `${mod}${shift}P`, label: 'Pin / unpin chat' },
    { keys: `${mod}${shift}D`, label: 'Branch chat' },
    { keys: `${mod}${shift}S`, label: 'Sketch pad' },
    { keys: `${mod}1…9`, label: 'Board tabs' },
    { keys: `${mod}/`, label: 'Agent & model' },
    { keys: `${mod},`, label: 'Settings' },
    { keys: voice, label: 'Speak to the agent (hold or toggle)' },
    { keys: 'Space', label: 'Cinema: play / pause' },
    { keys: '[ / ]', label: 'Cinema: previous / next frame' },
    { keys: 'Home / End', label: 'Cinema: first frame / live' },
  ]
}
