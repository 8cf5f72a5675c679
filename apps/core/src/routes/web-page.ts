import { createHash } from 'node:crypto'
import type { Context } from 'hono'
import { html, raw } from 'hono/html'

const STYLE = `
:root { color-scheme: light dark; background: light-dark(#fff, #121513); --line: light-dark(#d9dedb, #343b38); --muted: light-dark(#5c6662, #a2aca8); --accent: light-dark(#0b6e4f, #5cc9a0); }
body { max-width: 60rem; margin: 0 auto; padding: 2rem 1rem 4rem; font: 1rem/1.5 system-ui, sans-serif; overflow-wrap: break-word; }
body.narrow { max-width: 26rem; padding-top: 15vh; }
h1 { margin: 0 0 .25rem; font-size: 1.6rem; line-height: 1.25; }
h2 { margin: 0 0 .25rem; font-size: 1.2rem; }
p { margin: .5rem 0; }
a { color: var(--accent); }
small, .muted { color: var(--muted); }
small { display: block; }
button small { color: inherit; }
section { margin-top: 2rem; padding-top: 1.5rem; border-top: 1px solid var(--line); }
.picture { display: block; margin: .75rem 0; padding: 1rem; border: 1px solid var(--line); border-radius: .5rem; text-align: center; }
.picture img { max-width: 100%; max-height: 70vh; }
.model { aspect-ratio: 4 / 3; max-height: 70vh; margin: .75rem 0; border: 1px solid var(--line); border-radius: .5rem; overflow: hidden; position: relative; touch-action: none; }
.model canvas { display: block; width: 100%; height: 100%; }
ul { margin: 1rem 0; padding: 0; list-style: none; }
li { padding: .75rem 0; border-top: 1px solid var(--line); }
form { max-width: 26rem; margin: .5rem 0; }
form.row { display: flex; max-width: none; flex-wrap: wrap; gap: .5rem; align-items: center; }
input, select, button { box-sizing: border-box; min-height: 2.75rem; padding: .5rem .75rem; font: inherit; text-align: left; }
input, .narrow button { display: block; width: 100%; margin: .5rem 0; }
`

/** Whole, since the policy names it by its digest: not even a blank may come in between. */
const STYLE_ELEMENT = raw(`<style>${STYLE}</style>`)

/** Nothing but what this page brings along is shown or run, also if somebody's text should ever get through as code. */
const POLICY = [
  "default-src 'none'",
  `style-src 'sha256-${createHash('sha256').update(STYLE).digest('base64')}'`,
  "script-src 'self'",
  "connect-src 'self' blob:",
  "img-src 'self' blob: data:",
  "form-action 'self'",
  "base-uri 'none'",
  "frame-ancestors 'none'",
].join('; ')

const HEADERS = {
  'content-security-policy': POLICY,
  'x-frame-options': 'DENY', // no other page may lay itself over the buttons
  'x-content-type-options': 'nosniff',
  'cross-origin-resource-policy': 'same-origin',
  'referrer-policy': 'same-origin', // some addresses here are secrets
  'x-robots-tag': 'noindex',
  'cache-control': 'no-store', // what is withdrawn is gone
}

/** For everything that belongs to somebody. */
export function guard(c: Context): void {
  for (const [name, value] of Object.entries(HEADERS)) c.header(name, value)
}

interface Shown {
  look?: 'narrow' | 'wide'
  status?: number
}

/** Answers with a whole page. Texts in `content` are escaped by the template that they stand in. */
export function webPage(c: Context, title: string, content: unknown, { look = 'narrow', status = 200 }: Shown = {}) {
  guard(c)
  const page = html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>${title}</title>
        <link rel="icon" href="data:," />
        ${STYLE_ELEMENT}
      </head>
      <body class="${look}">
        <main>
          <h1>${title}</h1>
          ${content}
        </main>
      </body>
    </html>`
  return c.html(page, status as 200)
}
