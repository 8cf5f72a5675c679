import { record } from '@orvenix/common/record'
import {
  BoardCheckpoint,
  type BoardDiffFiles,
  BoardDiffReport,
  BoardRevisionList,
  type RevisionEntry,
} from '@orvenix/model/board-diff'

export type DiffDrawing = 'pcb' | 'schematic'
export type DiffMode = 'structured' | 'overlay' | 'side-by-side'

/** By which key a report names each drawing. */
export const FILE_KEYS = {
  pcb: { structured: 'pcbStructured', overlay: 'pcbOverlay', 'side-by-side': 'pcbSideBySide' },
  schematic: { structured: 'schematicStructured', overlay: 'schematicOverlay', 'side-by-side': 'schematicSideBySide' },
} as const satisfies Record<DiffDrawing, Record<DiffMode, keyof BoardDiffFiles>>

/** The last comparison, as its file holds it; null when that is no report at all. */
export const asReport = (json: unknown): BoardDiffReport | null =>
  record(json) && (BoardDiffReport.safeParse(json).data ?? null)

/** What the core service has listed. Anything else is an empty list. */
export const revisionsFrom = (result: unknown): RevisionEntry[] =>
  BoardRevisionList.safeParse(answerIn(result)).data?.revisions ?? []

/** Why it can't tell of others. */
export const unlistedFrom = (result: unknown): string[] =>
  BoardRevisionList.safeParse(answerIn(result)).data?.problems ?? []

/** The point that the core service has saved. */
export const savedPointFrom = (result: unknown): RevisionEntry | undefined =>
  BoardCheckpoint.pick({ revision: true }).safeParse(answerIn(result)).data?.revision

function answerIn(result: unknown): unknown {
  const envelope = record(result)
  return envelope && 'json' in envelope ? envelope.json : result
}

const LABELS: Record<string, string> = { worktree: 'Current files', HEAD: 'Latest commit' }
const SAVED = 'saved:'
const SHORT = 8

/** What a revision is called in lists. */
export function shortRef(ref: string): string {
  if (Object.hasOwn(LABELS, ref)) return LABELS[ref] ?? ref
  if (ref.startsWith(SAVED)) return `Saved point · ${ref.slice(SAVED.length, SAVED.length + SHORT)}`
  return /^[a-f\d]{7,40}$/i.test(ref) ? ref.slice(0, SHORT) : ref
}
