import { base64ToBytes } from '@orvenix/common/base64'
import { getDocument, PasswordException, PDFWorker, VerbosityLevel } from 'pdfjs-dist'
// oxlint-disable-next-line import/default -- the bundler gives the worker
import Worker from 'pdfjs-dist/build/pdf.worker.min.mjs?worker'

const DATA = import.meta.glob<string>(
  ['../../../../../../node_modules/pdfjs-dist/{cmaps/*.bcmap,standard_fonts/*.{pfb,ttf}}'],
  { query: '?inline', import: 'default' },
)

/** Character maps and standard fonts come as modules of the page: its policy lets the worker fetch nothing. */
class ModuleData {
  async fetch({ kind, filename }: { kind: string; filename: string }): Promise<Uint8Array> {
    const folder = kind === 'cMapUrl' ? 'cmaps' : 'standard_fonts'
    const load = DATA[`../../../../../../node_modules/pdfjs-dist/${folder}/${filename}`]
    if (!load) throw new Error(`There is no ${filename}.`)
    const address = await load()
    return base64ToBytes(address.slice(address.indexOf(',') + 1))
  }
}

/** The parser's thread. It doesn't end by itself with what the library makes of it. */
function startParser() {
  const thread = new Worker()
  const worker = new PDFWorker({ port: thread as never, verbosity: VerbosityLevel.ERRORS })
  return {
    worker,
    end: () => {
      worker.destroy()
      thread.terminate()
    },
  }
}

/** One that has finished with its document, for the next: most documents open faster than a parser starts. */
let idle: ReturnType<typeof startParser> | undefined
/** A parser that takes longer to let go of its document hangs in it. */
const LONGEST_CLOSING_MS = 5000

/** Opens a document, which `close` ends. No two share a parser, so that a damaged one holds up no other. */
export function openPdf(bytes: ArrayBuffer) {
  const parser = idle ?? startParser()
  idle = undefined
  const task = getDocument({
    data: bytes,
    worker: parser.worker,
    verbosity: VerbosityLevel.ERRORS,
    useWorkerFetch: false,
    useWasm: false,
    enableXfa: false,
    BinaryDataFactory: ModuleData,
    cMapUrl: 'cmaps/',
    standardFontDataUrl: 'fonts/',
    wasmUrl: new URL('./pdf-decoders/', document.baseURI).href,
  })
  async function close() {
    const giveUp = setTimeout(parser.end, LONGEST_CLOSING_MS)
    await task.destroy()
    clearTimeout(giveUp)
    if (idle || parser.worker.destroyed) parser.end()
    else idle = parser
  }
  return { document: task.promise, close: () => void close().catch(parser.end) }
}

export const needsPassword = (error: unknown): boolean => error instanceof PasswordException
