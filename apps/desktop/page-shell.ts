import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { rolldown } from 'rolldown'
import { type Plugin, runnerImport } from 'vite'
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
          const [style, boot, screen] = await Promise.all([firstPaintStyle(), bootScript(), startScreen()])
          return html
            .replace('<!--first-paint-->', `<style>${style}</style>`)
            .replace('<!--boot-->', () => `<script>${boot}</script>`) // as a plain text its "$" would have a meaning
            .replace('<!--start-screen-->', () => screen)
        },
      },
    },
    {
      name: 'page-policy',
      transformIndexHtml: {
        order: 'post',
        handler(html) {
          const page = filesLast(html.replace(/\r\n?/g, '\n')) // the browser hashes scripts with plain line feeds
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

async function firstPaintStyle(): Promise<string> {
  const themes = THEME_IDS.map((id) => {
    const root = `html${themeIsDark(id) ? '.dark' : ''}${themeSkin(id) === 'plain' ? '[data-skin="plain"]' : ''}`
    const colors = `background:${THEME_BACKGROUNDS[id]};color:${THEME_FOREGROUNDS[id]}`
    return `${root},${root} body,${root} #root{${colors};color-scheme:${themeIsDark(id) ? 'dark' : 'light'}}`
  })
  // The product's name at its later place. In a layer: the style sheet's own rules win as soon as they are there.
  const bar = `@layer first-paint{
    .zq-header,.zq-brand{display:flex;align-items:center;gap:8px}
    .zq-header{height:58px;padding-inline:24px}
    .zq-brand{font:600 14px/21px system-ui}
    .zq-late{animation:first-late 1s backwards}
  }@keyframes first-late{from,to{display:none}}`
  const layers = await readFile(join(import.meta.dirname, 'ui/kit/styles/layers.css'), 'utf8')
  return ['html,body,#root{height:100%;margin:0}', ...themes, bar, layers].join('')
}

/** The page's files after its content, which is drawn without waiting for them. A script in the page itself keeps its place. */
function filesLast(html: string): string {
  const files = /^ *<(?:script type="module".* src=|link rel="(?:modulepreload|stylesheet)").*\n/gm
  return html.replace(files, '').replace('</body>', `${(html.match(files) ?? []).join('')}</body>`)
}

/** What the page shows until its code has run: the same as while it waits for the core service. */
async function startScreen(): Promise<string> {
  const file = join(import.meta.dirname, 'ui/shell/start/core-status-screen.tsx')
  const { module } = await runnerImport<typeof import('./ui/shell/start/core-status-screen.tsx')>(file)
  return renderToStaticMarkup(createElement(module.CoreStatusScreen, { status: null }))
}

async function bootScript(): Promise<string> {
  const bundle = await rolldown({ input: join(import.meta.dirname, 'ui/shell/boot.ts'), platform: 'browser' })
  const { output } = await bundle.generate({ format: 'iife', minify: true })
  await bundle.close()
  return output[0].code.trim()
}
