import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import { CoreHttpError } from '../../../data/connection/http-error.ts'
import { isRefusal, refusalText } from '../../../data/inspections/tool-reply.ts'
import { draftFromParams, type PlacementEnclosureDraft } from './enclosure-draft.ts'

/** What is known of the case for a draft. */
export interface PlacementEnclosureView {
  exists: boolean
  /** The board has changed since the case was made. */
  stale: boolean
  /** There is a case, and it fits. */
  ok: boolean
  summary: string
  sizeLabel?: string
  /** Why the CAD model isn't up to date. */
  cadError?: string
  issues: string[]
  cutouts: { ref: string; edge: string }[]
  holes: number
  /** In the project, the case's record first. */
  files: string[]
  vents: number
  clips: number
  /** With which the case was made. */
  draft: PlacementEnclosureDraft
  previewSvg?: string
}

const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)
const countOf = (value: unknown): number => (typeof value === 'number' ? value : 0)
const recordsOf = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.map(record).filter((item) => item !== null) : []

/** The tool's data lie in the answer itself, or up to two levels below it. */
function dataOf(answer: Record<string, unknown>): Record<string, unknown> {
  const body = record(answer['json'])
  return record(body?.['json']) ?? body ?? answer
}

/** Reads an answer of "cad_enclosure". A refusal is a failure with the tool's own sentence. */
export function enclosureFromTool(reply: unknown): PlacementEnclosureView {
  if (isRefusal(reply)) throw new Error(refusalText(reply) || 'The case could not be made.')
  const answer = record(reply) ?? {}
  const data = dataOf(answer)
  const alignment = record(data['alignment'])
  const issues = recordsOf(alignment?.['issues']).flatMap(({ message }) => textOf(message) ?? [])
  const files = ['spec', 'stl', 'lidStl', 'step', 'preview'].flatMap((name) => textOf(data[name]) ?? [])
  const isThere = data['exists'] !== false
  const [sizeLabel, cadError, previewSvg] = [
    enclosureSizeLabel(data['outerMm']),
    textOf(data['cadError']),
    textOf(data['previewSvg']),
  ]
  return {
    exists: isThere && (alignment !== null || files.length > 0),
    stale: alignment?.['stale'] === true,
    ok: isThere && alignment?.['ok'] !== false && issues.length === 0,
    summary: firstLine(textOf(answer['text']) ?? '') || (isThere ? 'Enclosure' : 'No enclosure yet.'),
    ...(sizeLabel && { sizeLabel }),
    ...(cadError && { cadError }),
    issues,
    cutouts: recordsOf(data['cutouts']).flatMap(({ ref, edge }) =>
      typeof ref === 'string' ? { ref, edge: textOf(edge) ?? '' } : [],
    ),
    holes: countOf((record(data['features']) ?? record(data['board']))?.['holes']),
    files,
    vents: countOf(data['vents']),
    clips: countOf(data['clips']),
    draft: draftFromParams(record(data['params'])),
    ...(previewSvg && { previewSvg }),
  }
}

export const firstLine = (text: string): string => text.split('\n').find((line) => line.trim()) ?? ''

export function enclosureSizeLabel(outerMm: unknown): string | undefined {
  const { width, depth, height } = record(outerMm) ?? {}
  const sizes = [width, depth, height].filter((size) => typeof size === 'number' && Number.isFinite(size) && size > 0)
  if (sizes.length < 3) return undefined
  return `${(sizes as number[]).map(sizeText).join(' × ')} mm`
}

/** Three decimals, but never a size of nothing. */
const sizeText = (mm: number): string =>
  mm < 0.001 ? mm.toFixed(20).replace(/0+$/, '') : String(Number(mm.toFixed(3)))

/** Adds the drawing that was saved with the case, if there is one. */
export async function enclosureWithSavedPreview(
  view: PlacementEnclosureView,
  readFile: (path: string) => Promise<string>,
): Promise<PlacementEnclosureView> {
  const path = view.files.find((file) => /\.svg$/i.test(file))
  if (!view.exists || view.previewSvg || !path) return view
  const previewSvg = await readFile(path).catch(() => '')
  return previewSvg.trim() ? { ...view, previewSvg } : view
}

/** What a failed call says, or the answer that it brings all the same. */
export function enclosureFailure(failure: unknown): { result?: Record<string, unknown>; message: string } {
  const raw = failure instanceof CoreHttpError ? failure.rawMessage : messageOf(failure)
  let answer: Record<string, unknown> | null
  try {
    answer = record(JSON.parse(raw))
  } catch {
    return { message: messageOf(failure) }
  }
  if (answer && record(answer['json'])) return { result: answer, message: '' }
  return { message: textOf(answer?.['error']) ?? textOf(answer?.['text']) ?? messageOf(failure) }
}
