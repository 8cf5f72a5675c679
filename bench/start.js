// The time from starting the application to its first picture and to the workspace, beside an empty window.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium } from 'playwright'

const ROUNDS = 9
const SETTLED = 1000 // ms, after which everything has been drawn and asking disturbs nothing
/** @typedef {{ first: number, whole: number }} Times in ms since the program was started */

/** @param {string} browser */
export async function measureStart(browser) {
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const shown = await Promise.race([once(screen.stdout, 'data'), once(screen, 'error').then(() => null)])
  const display = shown ? `:${String(shown[0]).trim()}` : ':none'
  try {
    if (shown) await compare('In a window', browser, display, [])
    await compare('Without a window', browser, display, ['--headless=new'])
  } finally {
    screen.kill()
  }
}

/** @param {string} title @param {string} browser @param {string} display @param {string[]} mode */
async function compare(title, browser, display, mode) {
  const folder = mkdtempSync(join(tmpdir(), 'orvenix-bench-'))
  const flags = [...mode, '--remote-debugging-port=0']
  const env = { ...process.env, DISPLAY: display, NODE_EXTRA_CA_CERTS: '' } // Node reads certificates before anything else
  const profile = join(folder, 'empty')
  const empty = ['--no-first-run', '--window-size=1440,920', `--user-data-dir=${profile}`, ...asRoot, ...flags]
  const own = {
    ORVENIX_HOME: join(folder, 'home'),
    ORVENIX_PROJECTS_DIR: join(folder, 'projects'),
    XDG_DATA_HOME: join(folder, 'data'),
    ORVENIX_CORE_RELOAD: 'off',
    ORVENIX_DEV_PORT: '0',
    ORVENIX_UPDATE_CHECK: '0',
    ORVENIX_BROWSER_FLAGS: flags.join(' '),
  }
  const startEmpty = () => time(browser, [...empty, '--app=data:text/html,Ready'], env, profile)
  const startOwn = () =>
    time(process.execPath, ['apps/desktop', `--user-data-dir=${folder}`], { ...env, ...own }, join(folder, 'browser'))
  try {
    await startEmpty() // new profiles start more slowly
    await startOwn()
    /** @type {{ empty: Times, own: Times }[]} */
    const rounds = []
    for (let round = 0; round < ROUNDS; round++) rounds.push({ empty: await startEmpty(), own: await startOwn() })

    /** @param {(round: { empty: Times, own: Times }) => number} value */
    const middle = (value) => rounds.map(value).toSorted((a, b) => a - b)[ROUNDS >> 1] ?? NaN
    /** @param {keyof Times} when */
    const beside = (when) =>
      `${middle(({ own }) => own[when]).toFixed(0)} ms (${middle((round) => round.own[when] / round.empty.first).toFixed(2)})`
    console.log(
      `\n${title}: an empty page after ${middle((round) => round.empty.first).toFixed(0)} ms, ` +
        `ours after ${beside('first')}, the workspace after ${beside('whole')}`,
    )
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []

/** @param {string} program @param {string[]} args @param {NodeJS.ProcessEnv} env @param {string} profile */
async function time(program, args, env, profile) {
  rmSync(join(profile, 'DevToolsActivePort'), { force: true })
  const begin = performance.timeOrigin + performance.now()
  const running = spawn(program, args, { stdio: 'ignore', env })
  const ended = once(running, 'exit')
  try {
    await sleep(SETTLED)
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${await debuggingPort(profile)}`)
    const times = await browser.contexts()[0]?.pages()[0]?.evaluate(drawn)
    await browser.close()
    if (!times) throw new Error(`${program} has shown no page.`)
    return { first: times.first - begin, whole: times.whole - begin }
  } finally {
    running.kill()
    await ended
  }
}

/** @param {string} profile */
async function debuggingPort(profile) {
  for (let tries = 0; tries < 100; tries++) {
    try {
      return readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n')[0]
    } catch {
      await sleep(100)
    }
  }
  throw new Error(`No browser has started in ${profile}.`)
}

/** Runs in the page: when it has drawn the first thing, and the last of its large ones. */
async function drawn() {
  /** @param {string} type @returns {Promise<number>} */
  const last = (type) =>
    new Promise((resolve) => {
      const observer = new PerformanceObserver((list) =>
        resolve(performance.timeOrigin + (list.getEntries().at(-1)?.startTime ?? NaN)),
      )
      observer.observe({ type, buffered: true })
    })
  return { first: await last('paint'), whole: await last('largest-contentful-paint') }
}
