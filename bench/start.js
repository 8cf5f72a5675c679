// The time from starting a browser to the first thing that the built page shows, beside an empty page.
import { spawn } from 'node:child_process'
import { createReadStream, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'

const ROUNDS = 9
const built = join(import.meta.dirname, '../dist/page')
/** @type {Record<string, string>} */
const types = { '.js': 'text/javascript', '.css': 'text/css', '.svg': 'image/svg+xml', '.woff2': 'font/woff2' }
const reporter = `new PerformanceObserver((list) => {
  for (const { name, startTime } of list.getEntries())
    if (name === 'first-contentful-paint')
      void fetch('/painted', { method: 'POST', body: String(performance.timeOrigin + startTime) })
}).observe({ type: 'paint', buffered: true })`

/** @param {string} browser */
export async function measureStart(browser) {
  /** @type {(time: number) => void} */
  let painted = () => {}
  const server = createServer((request, response) => {
    const path = new URL(request.url ?? '/', 'http://page').pathname
    const file = join(built, path)
    if (path === '/painted') {
      request.once('data', (time) => painted(Number(time)))
      response.end()
    } else if (path === '/reporter.js') {
      response.writeHead(200, { 'content-type': 'text/javascript' }).end(reporter)
    } else if (path === '/empty' || path === '/') {
      const page = path === '/' ? readFileSync(join(built, 'index.html'), 'utf8') : '<!doctype html><head></head>Ready'
      response.writeHead(200, { 'content-type': 'text/html' })
      response.end(page.replace('<head>', '<head><script src="/reporter.js"></script>'))
    } else if (existsSync(file)) {
      response.writeHead(200, { 'content-type': types[extname(file)] ?? 'application/octet-stream' })
      createReadStream(file).pipe(response)
    } else {
      response.writeHead(404).end()
    }
  })
  await new Promise((resolve) => server.listen(0, '127.0.0.1', () => resolve(null)))
  const { port } = /** @type {import('node:net').AddressInfo} */ (server.address())
  const profile = mkdtempSync(join(tmpdir(), 'orvenix-bench-'))

  /** @param {string} path */
  async function start(path) {
    const begin = performance.timeOrigin + performance.now()
    const window = spawn(
      browser,
      [
        '--headless=new',
        '--no-sandbox',
        '--no-first-run',
        `--user-data-dir=${profile}`,
        `--app=http://127.0.0.1:${port}${path}`,
      ],
      { stdio: 'ignore' },
    )
    const closed = new Promise((resolve) => window.once('exit', resolve))
    const time = await new Promise((resolve) => {
      painted = resolve
    })
    window.kill()
    await closed
    return time - begin
  }

  try {
    await start('/empty') // a new profile starts more slowly
    const times = []
    for (let round = 0; round < ROUNDS; round++) times.push({ empty: await start('/empty'), page: await start('/') })
    const middle = (/** @type {number[]} */ values) => values.toSorted((a, b) => a - b)[ROUNDS >> 1] ?? NaN
    const empty = middle(times.map((round) => round.empty))
    const page = middle(times.map((round) => round.page))
    const ratio = middle(times.map((round) => round.page / round.empty))
    console.log(
      `\nStart to first paint: ${page.toFixed(0)} ms, an empty page ${empty.toFixed(0)} ms, ratio ${ratio.toFixed(2)}`,
    )
  } finally {
    server.close()
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  }
}
