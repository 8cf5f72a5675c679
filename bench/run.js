// npm run bench [KERNEL ...]: measures our code beside physical floors and, where they are installed, the best libraries.
// Each kernel is built as the page is and runs in a browser of its own, under the page's ban on generated code. Those of the
// core service run in Node.
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { build, preview, runnerImport } from 'vite'
import { measureStart } from './start.js'

const here = import.meta.dirname
process.env['NODE_ENV'] = 'production' // else Vite builds for development after its first import below
const ofCore = ['place', 'route']
const known = [...readdirSync(join(here, 'kernels')).map((file) => file.replace(/\.tsx?$/, '')), 'start']
const chosen = process.argv.slice(2)
const unknown = chosen.filter((kernel) => !known.includes(kernel))
if (unknown.length > 0) {
  console.error(`There is no kernel ${unknown.join(', ')}. Choose from: ${known.join(', ')}.`)
  process.exit(1)
}

const prepared = existsSync(join(here, 'node_modules'))
if (!prepared) console.log('Without other libraries: "node bench/prepare.js" installs them.')
/** @type {{ module: typeof import('../common/node/browser.ts') }} */
const { module: browsers } = await runnerImport(join(here, '../common/node/browser.ts'))
/** @type {{ module: typeof import('../apps/desktop/vite.config.ts') }} */
const { module: page } = await runnerImport(join(here, '../apps/desktop/vite.config.ts'))

const executablePath = browsers.findBrowser()
if (!executablePath) throw new Error('The benchmarks need Chromium, Chrome or Edge.')

for (const kernel of chosen.length > 0 ? chosen : known) {
  if (kernel === 'start') await measureStart(executablePath)
  else if (ofCore.includes(kernel)) await measureInNode(kernel)
  else await measure(kernel, executablePath)
}

/** @param {string} kernel */
async function measureInNode(kernel) {
  /** @type {{ module: { default: () => Promise<void> } }} */
  const { module } = await runnerImport(join(here, 'kernels', `${kernel}.ts`))
  await module.default()
}

/** @param {string} kernel @param {string} executablePath */
async function measure(kernel, executablePath) {
  const outDir = mkdtempSync(join(tmpdir(), 'orvenix-bench-'))
  const peers = join(here, 'peers', `${kernel}.js`)
  const config = {
    configFile: /** @type {const} */ (false),
    root: here,
    logLevel: /** @type {const} */ ('error'),
    plugins: page.pagePlugins,
    resolve: {
      alias: {
        'bench:kernel': join(here, 'kernels', kernel),
        'bench:peers': prepared && existsSync(peers) ? peers : join(here, 'no-peers.ts'),
      },
    },
    build: { ...page.pageCode.build, outDir, emptyOutDir: true, assetsInlineLimit: 0 },
    worker: page.pageCode.worker,
  }
  await build(config)
  const server = await preview({
    ...config,
    preview: {
      host: '127.0.0.1',
      port: 0,
      headers: {
        'Content-Security-Policy': "script-src 'self'; worker-src 'self' blob:",
        // Both together make the browser's clock exact.
        'Cross-Origin-Opener-Policy': 'same-origin',
        'Cross-Origin-Embedder-Policy': 'require-corp',
      },
    },
  })
  const browser = await chromium.launch({
    executablePath,
    args: ['--js-flags=--expose-gc --max-old-space-size=4096', '--disable-frame-rate-limit', '--disable-gpu-vsync'],
  })
  try {
    const tab = await browser.newPage({ viewport: { width: 1440, height: 900 } })
    tab.on('console', (message) => console.log(message.text()))
    tab.on('pageerror', (error) => console.error(error))
    await tab.goto(server.resolvedUrls?.local[0] ?? '')
    await tab.evaluate('measure()')
  } finally {
    await browser.close()
    await server.close()
    rmSync(outDir, { recursive: true })
  }
}
