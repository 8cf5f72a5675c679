import { type Changes, changesBetween, withChanges } from '@orvenix/common/changes'
import { messageOf } from '@orvenix/common/message-of'
import type { Settings } from '@orvenix/model/settings'
import { errorPayload } from '../../../data/connection/error-help.ts'
import { CoreHttpError } from '../../../data/connection/http-error.ts'

/** The changes with one more, as far as they differ from what is saved, by now perhaps by others. */
export const changesWith = (
  saved: Settings,
  changes: Changes<Settings>,
  more: Changes<Settings> = {},
): Changes<Settings> => changesBetween(saved, withChanges(withChanges(saved, changes), more))

/** The models that a list names, as the user writes it: "a, ,b ," names two. */
export const modelsIn = (text: string): string[] =>
  text
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)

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
