import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Hono } from 'hono'
import { mediaType } from '../base/media-types.ts'
import type { Env } from '../base/request.ts'

/** Beside the core service's own program. */
const FOLDER = join(import.meta.dirname, '../page')
const PAGE_TYPES: Record<string, string> = {
  js: 'text/javascript',
  css: 'text/css',
  woff2: 'font/woff2',
  ttf: 'font/ttf',
}

/** The application's page for browsers on other computers. */
export const pageFiles = () =>
  new Hono<Env>()
    .get('/pair/', (c) => c.redirect(`/pair${new URL(c.req.url).search}`)) // the page's files lie beside "/pair"
    .on('GET', ['/', '/pair'], async (c) => {
      const page = await readFile(join(FOLDER, 'index.html'), 'utf8')
      // In the window it talks to this computer alone; here, to any that it was paired with.
      const policy = page
        .replace(/connect-src [^;]*/, "connect-src 'self' http: https:")
        .replace(/img-src [^;]*/, "img-src 'self' data: blob: http: https:")
      return c.html(policy, 200, { 'cache-control': 'no-store', 'x-frame-options': 'DENY' })
    })
    .get('/:file{(?:[\\w.-]+/)*[\\w-][\\w.-]*\\.\\w+}', async (c, next) => {
      const path = c.req.param('file')
      if (path.split('/').some((name) => name.startsWith('.'))) return next()
      const file = await readFile(join(FOLDER, path)).catch(() => undefined)
      if (!file) return next()
      const type = PAGE_TYPES[path.slice(path.lastIndexOf('.') + 1)] ?? mediaType(path)
      return c.body(new Uint8Array(file), 200, { 'content-type': type, 'cache-control': 'max-age=3600' })
    })
