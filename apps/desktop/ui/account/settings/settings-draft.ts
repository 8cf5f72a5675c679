import { messageOf } from '@orvenix/common/message-of'
import { AgentSettings, type Settings } from '@orvenix/model/settings'
import { errorPayload } from '../../../data/connection/error-help.ts'
import { CoreHttpError } from '../../../data/connection/http-error.ts'

/**
 * What is saved at once where it is changed, also while the dialog is open: by the routers, the access from elsewhere and
 * the account. The dialog neither compares nor sends it, else it would bring back older values.
 */
const SAVED_ELSEWHERE = [
  'preferredRouter',
  'wirewrightManifestUrl',
  'krtDir',
  'autoInstallEngines',
  'remote',
  'notifications',
  'cloudOrgId',
] as const satisfies (keyof Settings)[]

/** What the dialog saves of a draft. */
export function patchOf(draft: Settings): Partial<Settings> {
  const patch: Partial<Settings> = { ...draft }
  for (const key of SAVED_ELSEWHERE) delete patch[key]
  return patch
}

/** Key by key: a setting that wasn't there before stands last in the draft, but not in the core's answer. */
export function isChanged(draft: Settings, saved: Settings): boolean {
  const [ours, theirs] = [patchOf(draft), patchOf(saved)]
  const keys = Object.keys({ ...ours, ...theirs }) as (keyof Settings)[]
  return keys.some((key) => JSON.stringify(ours[key]) !== JSON.stringify(theirs[key]))
}

/** An agent without settings gets the defaults with its first change. */
export function withAgent({ agents }: Settings, id: string, change: Partial<AgentSettings>): Pick<Settings, 'agents'> {
  return { agents: { ...agents, [id]: { ...(agents[id] ?? AgentSettings.parse({})), ...change } } }
}

/** The models that a list names, as the user writes it: "a, ,b ," names two. */
export const modelsIn = (text: string): string[] =>
  text
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)

const MODIFIERS = { ctrlKey: 'Ctrl', altKey: 'Alt', shiftKey: 'Shift', metaKey: 'Meta' } as const

/** The shortcut that a press of keys stands for; null while only modifiers are held, and for keys that lead out. */
export function shortcutPressed(press: Pick<KeyboardEvent, 'key' | keyof typeof MODIFIERS>): string | null {
  const { key } = press
  if (['Escape', 'Tab', 'Control', 'Alt', 'Shift', 'Meta'].includes(key)) return null
  const held = Object.entries(MODIFIERS).flatMap(([flag, name]) => (press[flag as keyof typeof MODIFIERS] ? name : []))
  return [...held, key === ' ' ? 'Space' : key.length === 1 ? key.toUpperCase() : key].join('+')
}

/** Failures of which the core service says more than the general sentence: which value, or which other service. */
const TOLD_BY_THE_CORE = ['invalid_args', 'service_unreachable', 'service_refused', 'checksum_mismatch']

/** Why the core service has refused a value, or couldn't do what was asked. */
export function refusalOf(error: unknown): string {
  if (!(error instanceof CoreHttpError) || !TOLD_BY_THE_CORE.includes(error.code ?? '')) return messageOf(error)
  return errorPayload(error.rawMessage)
    .message.replaceAll(/^✖ (.*)\s+→ at (\S+)/gm, (_, reason: string, path: string) => `${fieldName(path)}: ${reason}`)
    .replaceAll(/^✖ /gm, '')
}

/** "voice.pushToTalkShortcut" is "Push to talk shortcut" to the user. */
function fieldName(path: string): string {
  const name = path.slice(path.lastIndexOf('.') + 1).replaceAll(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`)
  return name.slice(0, 1).toUpperCase() + name.slice(1)
}
