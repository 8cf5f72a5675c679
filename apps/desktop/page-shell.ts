import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { rolldown } from 'rolldown'
import type { Plugin } from 'vite'
import { THEME_BACKGROUNDS, THEME_FOREGROUNDS, THEME_IDS, themeIsDark, themeSkin } from '../../common/themes.ts'

const POLICY = {
  'default-src': "'self'",
  'connect-src': 'http://127.0.0.1:* ws://127.0.0.1:* http://localhost:*',
  'img-src': "'self' data: blob: http://127.0.0.1:* https:",
  'style-src': "'self' 'unsafe-inline'",
  'font-src': "'self' data:",
  'worker-src': "'self' blob:",
  'media-src': "'self' blob:",
  'frame-src': 'http://127.0.0.1:*',
  'script-src': "'self'",
}

/**
 * Completes the page file with what must be there before the page's code: the content security policy, the colours of
 * the first paint, and the script that picks the theme. Both come from the one table of themes.
 */
export function pageShell(): Plugin[] {
  return [
    {
      name: 'page-shell',
      transformIndexHtml: {
        order: 'pre',
        async handler(html) {
          const boot = `<script>${await bootScript()}</script>`
          return html
            .replace('<!--first-paint-->', `<style>${firstPaintStyle()}</style>`)
            .replace('<!--boot-->', () => boot) // as a plain text its "$" would have a meaning
        },
      },
    },
    {
      name: 'page-policy',
      transformIndexHtml: {
        order: 'post',
        handler(html) {
          const page = html.replace(/\r\n?/g, '\n') // the browser hashes scripts with plain line feeds
          const hashes = [...page.matchAll(/<script(?![^>]*\ssrc=)[^>]*>([^]*?)<\/script>/g)].map(
            ([, script = '']) => ` 'sha256-${createHash('sha256').update(script).digest('base64')}'`,
          )
          const policy =
            Object.entries(POLICY)
              .map((entry) => entry.join(' '))
              .join('; ') + hashes.join('')
          return page.replace('<!--policy-->', `<meta http-equiv="Content-Security-Policy" content="${policy}" />`)
        },
      },
    },
  ]
}

function firstPaintStyle(): string {
  const themes = THEME_IDS.map((id) => {
    const root = `html${themeIsDark(id) ? '.dark' : ''}${themeSkin(id) === 'plain' ? '[data-skin="plain"]' : ''}`
    const colors = `background:${THEME_BACKGROUNDS[id]};color:${THEME_FOREGROUNDS[id]}`
    return `${root},${root} body,${root} #root{${colors};color-scheme:${themeIsDark(id) ? 'dark' : 'light'}}`
  })
  return ['html,body,#root{height:100%;margin:0}', ...themes].join('')
}

async function bootScript(): Promise<string> {
  const bundle = await rolldown({ input: join(import.meta.dirname, 'ui/shell/boot.ts'), platform: 'browser' })
  const { output } = await bundle.generate({ format: 'iife', minify: true })
  await bundle.close()
  return output[0].code.trim()
}
