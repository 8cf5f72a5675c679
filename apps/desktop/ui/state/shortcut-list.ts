import { isMac } from '../../bridge/adapters.ts'
import type { AppHost } from '../../bridge/contract/app-host.ts'

/** Pressed together with Ctrl, on a Mac with ⌘. */
const COMMANDS: [keys: string, label: string][] = [
  ['K', 'Command palette'],
  ['Shift+O', 'New chat'],
  ['B', 'Toggle sidebar'],
  ['Shift+B', 'Toggle board panel'],
  ['Enter', 'Send message'],
  ['.', 'Abort run'],
  ['Shift+P', 'Pin / unpin chat'],
  ['Shift+D', 'Branch chat'],
  ['Shift+S', 'Sketch pad'],
  ['1…9', 'Board tabs'],
  ['/', 'Agent & model'],
  [',', 'Settings'],
]

/** All shortcuts as the settings show them, also those that other screens listen to. `voice` is the one for speaking. */
export function shortcutList(platform: AppHost['platform'], voice: string): { keys: string; label: string }[] {
  const mac = isMac(platform)
  const shown = (keys: string) =>
    (mac ? `⌘${keys}` : `Ctrl + ${keys}`).replace('Shift+', mac ? '⇧' : 'Shift + ').replace('Enter', '↵')
  return [
    ...COMMANDS.map(([keys, label]) => ({ keys: shown(keys), label })),
    { keys: mac ? voice : voice.replaceAll('+', ' + '), label: 'Speak to the agent (hold or toggle)' },
    { keys: 'Space', label: 'Cinema: play / pause' },
    { keys: '[ / ]', label: 'Cinema: previous / next frame' },
    { keys: 'Home / End', label: 'Cinema: first frame / live' },
  ]
}

interface Keys {
  /** A character or the name of a key. */
  key: string
  ctrl: boolean
  meta: boolean
  shift: boolean
}

/** What the application does itself when these keys are pressed. */
export function commandOf({ key, ctrl, meta, shift }: Keys, platform: AppHost['platform']): string | undefined {
  if (!(isMac(platform) ? meta : ctrl)) return undefined
  const isSign = key.length === 1 && !/[a-z0-9]/i.test(key) // some keyboards have them on Shift
  const name = /^[1-9]$/.test(key) ? '1…9' : key.length === 1 ? key.toUpperCase() : key
  const pressed = shift && !isSign ? `Shift+${name}` : name
  return COMMANDS.find(([keys]) => keys === pressed)?.[1]
}
