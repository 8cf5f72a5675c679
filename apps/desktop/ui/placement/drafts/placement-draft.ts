import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import type { PlacementSession } from '../geometry/board/session.ts'
import { sessionPieces } from '../geometry/board/session-text.ts'
import type { PlacementSource } from './placement-source.ts'

export const DRAFT_CONTRACT = 'tallvine.placement-draft.v1'

/** The name under which the copy on this device is opened. */
export const DEVICE_PLACEMENT_RECOVERY = 'Device recovery.placement.json'

const ANOTHER_SOURCE =
  'This draft belongs to another board or source revision. The saved file is preserved. Open its original board and project to continue.'

/** The text of a draft, as it is saved in the project, kept on this device and downloaded; in pieces, as it is long. */
export const encodePlacementDraft = (source: PlacementSource, session: PlacementSession): string[] => [
  `{"contract":"${DRAFT_CONTRACT}","source":${JSON.stringify(source)},"session":`,
  ...sessionPieces(session),
  '}',
]

/** The text of the session in a draft of exactly this source. */
export function decodePlacementDraft(text: string, expected: PlacementSource): string {
  const draft = record(JSON.parse(text))
  const source = record(draft?.['source'])
  const isExpected = (['projectId', 'path', 'sha256', 'sourceId'] as const).every(
    (field) => source?.[field] === expected[field],
  )
  if (draft?.['contract'] !== DRAFT_CONTRACT || !isExpected || !draft['session']) throw new Error(ANOTHER_SOURCE)
  return JSON.stringify(draft['session'])
}

/** The session in a draft of any source, or the text itself when it is no draft. */
export function withoutDraft(text: string): string {
  if (!isJson(text)) return text
  const draft = record(JSON.parse(text))
  return draft?.['contract'] === DRAFT_CONTRACT ? JSON.stringify(draft['session']) : text
}

/** Boards are no JSON, everything else that can be opened is. */
export const isJson = (text: string): boolean => /^\s*\{/.test(text)

/** The last segment of a path, as any system writes it. */
export const fileNameOf = (path: string): string => path.split(/[\\/]/).at(-1) ?? path

interface Restored {
  session: PlacementSession
  /** What it was opened from. */
  source: string
  /** What was tried before in vain. */
  skipped: string[]
}

interface Order {
  /** Null when there is no copy on this device. */
  recovery: () => Promise<string | null>
  read: (path: string) => Promise<string>
  parse: (text: string, name: string) => Promise<PlacementSession>
  /** In the order in which they are tried. */
  paths: readonly string[]
  signal: AbortSignal
}

/** Opens the latest state that can be opened; null when there is nothing to try. */
export async function restorePlacement({ recovery, read, parse, paths, signal }: Order): Promise<Restored | null> {
  const skipped: string[] = []
  let reason = ''
  const candidates = [
    { source: DEVICE_PLACEMENT_RECOVERY, label: 'device recovery', text: recovery },
    ...paths.map((path) => ({ source: path, label: path, text: () => read(path) })),
  ]
  for (const { source, label, text } of candidates) {
    try {
      signal.throwIfAborted()
      const found = await text()
      signal.throwIfAborted()
      if (found === null) continue
      const session = await parse(found, fileNameOf(source))
      signal.throwIfAborted()
      return { session, source, skipped }
    } catch (error) {
      if (signal.aborted) throw error
      skipped.push(label)
      reason = messageOf(error)
    }
  }
  if (skipped.length === 0) return null
  throw new Error(`Could not open ${skipped.join(', ')}. ${reason} Choose a board or session using Open.`)
}
