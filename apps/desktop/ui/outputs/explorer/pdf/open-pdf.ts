import { base64ToBytes } from '@orvenix/common/base64'
import { getDocument, PasswordException, PDFWorker } from 'pdfjs-dist'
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

/** Opens a document in a worker of its own; `close` ends both. */
export function openPdf(bytes: ArrayBuffer) {
  const worker = new PDFWorker({ port: new Worker() as never })
  const task = getDocument({
    data: bytes,
    worker,
    useWorkerFetch: false,
    useWasm: false,
    enableXfa: false,
    BinaryDataFactory: ModuleData,
    cMapUrl: 'cmaps/',
    standardFontDataUrl: 'fonts/',
    wasmUrl: new URL('./pdf-decoders/', document.baseURI).href,
  })
  return {
    document: task.promise,
    close: () =>
      void task
        .destroy()
        .catch(() => {})
        .finally(() => worker.destroy()),
  }
}

export const needsPassword = (error: unknown): boolean => error instanceof PasswordException
