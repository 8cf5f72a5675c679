import { messageOf } from '@orvenix/common/message-of'
import { randomId } from '@orvenix/common/random-id'
import { record } from '@orvenix/common/record'
import {
  findOffboardCatalogPart,
  nextOffboardRef,
  PROJECT_PARTS_FILE,
  ProjectPartLine,
  ProjectPartsFile,
} from '@orvenix/model/offboard-parts'
import { isUnreadable } from '../../../data/connection/http-error.ts'

// The project's hardware that stands on no board, and how it is edited.

export const emptyParts: ProjectPartsFile = { schema: 1, parts: [] }

/** Only what could be read in full can be edited: whatever else the file holds stays in it. */
export type PartsFileState =
  | { status: 'ok'; parts: ProjectPartsFile; exists: boolean }
  | { status: 'loading'; parts: ProjectPartsFile }
  | { status: 'error'; parts: ProjectPartsFile; message: string }

interface FileQuery {
  /** The parsed file: undefined before the first answer, null when there is no such file. */
  data: unknown
  error: Error | null
  parseError: string | null
}

export function bomPartsState({ data, error, parseError }: FileQuery): PartsFileState {
  const unreadable = (message: string) => ({ status: 'error', parts: emptyParts, message }) as const
  if (isUnreadable({ data, error })) {
    return unreadable(`Could not read ${PROJECT_PARTS_FILE}: ${(error && messageOf(error)) || 'read failed'}`)
  }
  if (parseError !== null) return unreadable(notJson(parseError))
  if (data === undefined) return { status: 'loading', parts: emptyParts }
  if (data === null) return { status: 'ok', parts: emptyParts, exists: false }
  try {
    return { status: 'ok', parts: checkedParts(data), exists: true }
  } catch (failure) {
    return unreadable(messageOf(failure))
  }
}

/** Throws the sentence that tells what is wrong with the file. */
export function parsePartsFile(text: string): ProjectPartsFile {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch (error) {
    throw new Error(notJson(messageOf(error)), { cause: error })
  }
  return checkedParts(value)
}

/** As people and their version control like to read it. */
export const partsFileText = (file: ProjectPartsFile): string => `${JSON.stringify(file, null, 2)}\n`

const notJson = (reason: string) => `${PROJECT_PARTS_FILE} is not valid JSON: ${reason}`

function checkedParts(value: unknown): ProjectPartsFile {
  const checked = ProjectPartsFile.safeParse(value)
  if (checked.success) {
    const ids = new Set<string>()
    const twice = checked.data.parts.find(({ id }) => ids.size === ids.add(id).size)?.id
    if (twice === undefined) return checked.data
    // As after a line was copied by hand. An edit of one would change the other as well.
    throw new Error(`${PROJECT_PARTS_FILE} does not match schema 1: two lines have the id ${JSON.stringify(twice)}`)
  }
  const schema = record(value)?.['schema']
  throw new Error(
    schema === 1
      ? `${PROJECT_PARTS_FILE} does not match schema 1: ${checked.error.issues[0]?.message || 'invalid'}`
      : `${PROJECT_PARTS_FILE} uses unsupported schema ${JSON.stringify(schema)}; this version edits schema 1.`,
  )
}

export const newLineId = (): string => `line_${randomId().replaceAll('-', '').slice(0, 12)}`

/** The file with one part of the library more; null when there is no such part, or it is in there already. */
export function planAddOffboard(
  { parts }: ProjectPartsFile,
  catalogId: string,
  quantity = 1,
  makeId = newLineId,
): ProjectPartsFile | null {
  const part = findOffboardCatalogPart(catalogId)
  if (!part || parts.some((line) => line.catalogId === catalogId)) return null
  const { name, kind, mpn, manufacturer } = part
  const line: ProjectPartLine = {
    id: makeId(),
    catalogId,
    ref: nextOffboardRef(
      kind,
      parts.map(({ ref }) => ref),
    ),
    name,
    kind,
    qty: isQuantity(quantity) ? quantity : 1,
    ...(mpn && { mpn }),
    ...(manufacturer && { manufacturer }),
  }
  return { schema: 1, parts: [...parts, line] }
}

export const isQuantity = (value: number): boolean => ProjectPartLine.shape.qty.safeParse(value).success

export const withQuantity = ({ parts }: ProjectPartsFile, lineId: string, qty: number): ProjectPartsFile => ({
  schema: 1,
  parts: parts.map((line) => (line.id === lineId ? { ...line, qty } : line)),
})

export const withoutLine = ({ parts }: ProjectPartsFile, lineId: string): ProjectPartsFile => ({
  schema: 1,
  parts: parts.filter(({ id }) => id !== lineId),
})
