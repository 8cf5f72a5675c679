import { createReadStream, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const FONTS = join(dirname(fileURLToPath(import.meta.resolve('@excalidraw/excalidraw'))), 'fonts')
const FOLDER = 'sketch-fonts/'

/**
 * The canvas of the sketch pad loads its fonts by address while one draws: from a public server, unless told otherwise.
 * This ships them with the page. It also keeps the canvas from trying WebAssembly, which the page's policy forbids.
 */
export function sketchCanvasLibrary(): Plugin {
  const patch = {
    name: 'sketch-canvas-patch',
    transform: (code: string, id: string) =>
      /@excalidraw.excalidraw.dist/.test(id)
        ? code
            .replace(
              /("ASSETS_FALLBACK_URL",\s*)`[^]*?\/dist\/prod\/`/,
              `$1new URL("./${FOLDER}", document.baseURI).href`,
            )
            .replace(/features:\s*\["js",\s*"wasm"\]/, 'features:["js"]')
        : null,
  }
  return {
    ...patch,
    name: 'sketch-canvas-library',
    config: () => ({ optimizeDeps: { rolldownOptions: { plugins: [patch] } } }),
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const [, font] = /\/sketch-fonts\/fonts\/(\w+\/[\w-]+\.woff2)$/.exec(request.url ?? '') ?? []
        if (!font) return next()
        response.setHeader('content-type', 'font/woff2')
        createReadStream(join(FONTS, font)).on('error', next).pipe(response)
      })
    },
    generateBundle() {
      for (const file of readdirSync(FONTS, { recursive: true, encoding: 'utf8' })) {
        const fileName = `${FOLDER}fonts/${file.replaceAll('\\', '/')}`
        if (file.endsWith('.woff2')) this.emitFile({ type: 'asset', fileName, source: readFileSync(join(FONTS, file)) })
      }
    },
  }
}
