import { record } from '@orvenix/common/record'
import { isImagePath } from '../../kit/file-kinds.ts'
import { stringifyInput } from './tool-names.ts'

/** An image that a tool has given: its data, or a file of the project. */
export interface ExtractedImage {
  kind: 'data' | 'path'
  src: string
  mime?: string
}

const DEEPEST = 8
const LONGEST_PATH = 400
/** Where tools put what they give, in the order in which it is shown. */
const MEMBERS = [
  'content',
  'result',
  'structuredContent',
  'json',
  'output',
  'images',
  'image',
  'path',
  'png',
  'svg',
  'outputs',
  'files',
]

/** All images in a tool's output. Those that the agent only looked at count with `includeInspection`. */
export function extractImages(
  output: unknown,
  depth = 0,
  includeInspection = false,
  presentation?: string,
): ExtractedImage[] {
  if (depth > DEEPEST || (presentation === 'inspection' && !includeInspection)) return []
  if (typeof output === 'string') return imageText(output)
  if (Array.isArray(output)) {
    return output.flatMap((item) => extractImages(item, depth + 1, includeInspection, presentation))
  }
  const object = record(output)
  if (!object) return []

  const own =
    object['_imagePresentation'] ??
    object['imagePresentation'] ??
    record(object['_meta'])?.['tallvine/imagePresentation'] ??
    presentation
  if (own === 'inspection' && !includeInspection) return []
  const { type, data, path, mimeType } = object
  if (type === 'image' && typeof data === 'string') {
    const mime = typeof mimeType === 'string' ? mimeType : 'image/png'
    return [{ kind: 'data', src: `data:${mime};base64,${data}`, mime }]
  }
  if (type === 'image' && typeof path === 'string') return [{ kind: 'path', src: path }]
  const passedOn = typeof own === 'string' ? own : presentation
  return MEMBERS.flatMap((member) => extractImages(object[member], depth + 1, includeInspection, passedOn))
}

function imageText(text: string): ExtractedImage[] {
  if (text.startsWith('data:image/')) return [{ kind: 'data', src: text }]
  const isPath = text.length < LONGEST_PATH && !/[\r\n]/.test(text) && isImagePath(text)
  return isPath ? [{ kind: 'path', src: text }] : []
}

/** What a tool has said, or else all that it has given. */
export function resultText(output: unknown): string {
  const content = record(output)?.['content']
  const items = Array.isArray(content) ? content.map(record) : []
  const texts = items.flatMap((item) =>
    item?.['type'] === 'text' && typeof item['text'] === 'string' ? item['text'] : [],
  )
  return texts.length > 0 ? texts.join('\n') : stringifyPretty(output)
}

const LONGEST_VALUE = 10_000

/** Any value as people can read it: of an image's megabytes of data, only the beginning. */
export function stringifyPretty(value: unknown): string {
  if (value === undefined) return 'None'
  if (typeof value === 'string') return value
  return stringifyInput(value, (_key, inner: unknown) =>
    typeof inner === 'string' && inner.length > LONGEST_VALUE
      ? `${inner.slice(0, 100)}… (${inner.length} characters)`
      : inner,
  )
}
