import { base64ToBytes, bytesToBase64 } from '@orvenix/common/base64'
import { record } from '@orvenix/common/record'
import { BoardArtworkSettings, BoardArtworkView } from '@orvenix/model/board-artwork'
import { type RawArtOptions, resolveArtOptions } from '@orvenix/model/artwork/options'

/** What is kept of artwork beside its image while somebody works on it. */
export interface DraftSettings {
  version: 1
  /** The image's name. */
  sourceName: string | null
  options: RawArtOptions
  view?: BoardArtworkView
  lockProportions?: boolean
}

export interface BoardArtDraft extends DraftSettings {
  /** The image as it was chosen; in files it is written in base64. */
  source: Blob | null
}

/** What takes a while with a large image: reading a draft's file, writing an image as it stands in one, or copying it. */
export type DraftTask = { read: Blob } | { encode: Blob } | { copy: Blob }
export type DraftAnswer<Task extends DraftTask> = Task extends { read: Blob } ? BoardArtDraft : Blob

export async function runDraftTask<Task extends DraftTask>(task: Task): Promise<DraftAnswer<Task>> {
  return (await answerTo(task)) as DraftAnswer<Task>
}

async function answerTo(task: DraftTask): Promise<BoardArtDraft | Blob> {
  if ('read' in task) return parseArtDraft(await task.read.text())
  if ('copy' in task) return new Blob([await task.copy.arrayBuffer()])
  return new Blob([bytesToBase64(new Uint8Array(await task.encode.arrayBuffer()))])
}

const UNSUPPORTED = 'Unsupported Board Art draft.'
/** What screens and files take as it is. Drafts come with projects from elsewhere, too. */
const Choices = BoardArtworkSettings.pick({ style: true, outline: true, crop: true, invert: true, threshold: true })
  .extend({ layers: BoardArtworkSettings.shape.layers.element.array() })
  .partial()

/** Fails with a sentence for the user. */
export function parseArtDraft(text: string): BoardArtDraft {
  const draft = record(JSON.parse(text))
  const source = draft?.['source']
  if (source !== null && typeof source !== 'string') throw new Error(UNSUPPORTED)
  return { ...checkedSettings(draft), source: source === null ? null : new Blob([base64ToBytes(source)]) }
}

/** The same for a draft without its image. */
export function checkedSettings(draft: unknown): DraftSettings {
  const { version, sourceName, options, view, lockProportions } = record(draft) ?? {}
  if (version !== 1 || (sourceName !== null && typeof sourceName !== 'string') || !Choices.safeParse(options).success) {
    throw new Error(UNSUPPORTED)
  }
  resolveArtOptions(options as RawArtOptions)
  const shown = BoardArtworkView.optional().safeParse(view)
  if (!shown.success) throw new Error(UNSUPPORTED)
  if (lockProportions !== undefined && typeof lockProportions !== 'boolean') {
    throw new Error('Invalid Board Art proportion lock.')
  }
  return {
    version,
    sourceName,
    options: options as RawArtOptions,
    ...(shown.data && { view: shown.data }),
    ...(lockProportions !== undefined && { lockProportions }),
  }
}

/**
 * The file of a draft. `source` is its image as it was encoded: put together from pieces, the file takes no time however large
 * it is.
 */
export function draftFile({ version, ...settings }: DraftSettings, source: Blob | null): Blob {
  const image = source ? ['"', source, '"'] : ['null']
  const others = JSON.stringify(settings).slice(1)
  return new Blob([`{"version":${version},"source":`, ...image, ',', others], { type: 'text/plain' })
}
