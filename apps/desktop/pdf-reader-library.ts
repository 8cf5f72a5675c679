import { createReadStream, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const DECODERS = join(dirname(fileURLToPath(import.meta.resolve('pdfjs-dist/package.json'))), 'wasm')
const FOLDER = 'pdf-decoders/'
const FILES = ['jbig2_nowasm_fallback.js', 'openjpeg_nowasm_fallback.js']

/** The reader of PDFs loads its decoders of rare pictures by address. This ships those that do without WebAssembly. */
export function pdfReaderLibrary(): Plugin {
  return {
    name: 'pdf-reader-library',
    config: () => ({ assetsInclude: ['**/*.bcmap', '**/*.pfb'] }),
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const name = FILES.find((file) => request.url?.endsWith(`/${FOLDER}${file}`))
        if (!name) return next()
        response.setHeader('content-type', 'text/javascript')
        createReadStream(join(DECODERS, name)).on('error', next).pipe(response)
      })
    },
    generateBundle() {
      for (const name of FILES) {
        this.emitFile({ type: 'asset', fileName: FOLDER + name, source: readFileSync(join(DECODERS, name)) })
      }
    },
  }
}
