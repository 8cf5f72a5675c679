/*
 * Starts the desktop application and tests the shell around the page: who gets the bridge object
 * `window.orvenix`, which keys and menu entries reach the page, and how crashes, quitting and
 * repeated starts end. Most steps wait for the bridge first, since it shows that the page is ready
 * to be used. Crashes are caused through the DevTools protocol, and leftover processes are found
 * by the test's own folder, which keeps programs of other tests out of the count.
 */
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright'
import { describe, expect, vi } from 'vitest'
import { writeProgram } from '../program.ts'
import { type Desktop, test } from './window.ts'

/**
 * Hands out the page only when its bridge is there, so callers can use `window.orvenix` at once.
 * The host comes along for tests that kill it or wait for its exit.
 */
const started = async (desktop: Desktop): Promise<[ChildProcess, Page]> => {
  const host = desktop.start()
  const page = await desktop.page()
  await page.waitForFunction(() => window.orvenix)
  return [host, page]
}

async function crashBrowser(page: Page): Promise<void> {
  const browser = page.context().browser()
  const protocol = await browser?.newBrowserCDPSession()
  protocol?.send('Browser.crash').catch(() => {}) // nobody is left to answer
  // The listener is added in the same turn as the command is sent, so the disconnection can't slip
  // by before it.
  await new Promise((resolve) => browser?.once('disconnected', resolve))
}

/** The programs that still run with this folder on their command line or in their environment. */
function programsOf(folder: string): string[] {
  // Relies on Linux's /proc, where each process has a folder named by its id. A process that
  // matches gives one entry, and all others give an empty list that flatMap drops.
  return readdirSync('/proc').flatMap((id) => {
    try {
      const command = readFileSync(`/proc/${id}/cmdline`, 'utf8')
      return `${command}${readFileSync(`/proc/${id}/environ`, 'utf8')}`.includes(folder) ? [command] : []
    } catch {
      return [] // it has just ended, or isn't a program
    }
  })
}

/** Follows an address, until the page has refused to, or the window has, or something else is there. */
async function follow(page: Page, address: string): Promise<void> {
  // Both listeners have to be there before the navigation begins, or a quick end would be missed.
  // The first of the two events settles the promise.
  const ended = new Promise((resolve) => page.once('requestfailed', resolve).once('framenavigated', resolve))
  const refused = await page.evaluate((url) => {
    let prevented = false
    // location.assign fires this event before it returns, so `prevented` is known on the next
    // line. Being added after the page's own listeners, this one sees what they have decided.
    navigation.addEventListener('navigate', (event) => (prevented = event.defaultPrevented), { once: true })
    location.assign(url)
    return prevented
  }, address)
  // A navigation that the page has prevented causes neither event, and waiting for one would hang.
  if (!refused) await ended
}

describe('the bridge object is for the application’s page alone', () => {
  const localFile = pathToFileURL('apps/desktop/index.html').href
  const attempts: [string, (page: Page) => Promise<unknown>][] = [
    ['a new window', (page) => page.evaluate(() => void window.open('about:blank'))],
    [
      'a form’s new window',
      (page) =>
        page.evaluate((action) => {
          const form = Object.assign(document.createElement('form'), { action, target: '_blank' })
          document.body.append(form)
          form.submit()
        }, localFile),
    ],
    ['another local file', (page) => follow(page, localFile)],
    ['a website', (page) => follow(page, 'http://127.0.0.1:9/')],
    [
      'a page made from memory',
      async (page) =>
        follow(page, await page.evaluate(() => URL.createObjectURL(new Blob(['x'], { type: 'text/html' })))),
    ],
  ]
  // Renaming the fixture to `page` leaves `window` free to mean the browser's global inside the
  // callbacks.
  test.for(attempts)('%s never stays', async ([, attempt], { window: page }) => {
    await page.waitForFunction(() => window.orvenix)
    const own = await page.evaluate(() => location.pathname) // its start takes what the host told it out of the address
    const protocol = await page.context().browser()?.newBrowserCDPSession()
    const pages = async () => {
      const targets = await protocol?.send('Target.getTargets') // a new window is among them before anybody sees it
      return targets?.targetInfos.filter(({ type }) => type === 'page').length
    }
    await attempt(page)
    // Polled, because a window that is being refused may still be listed for a moment.
    await expect.poll(pages).toBe(1)
    expect(await page.evaluate(() => [location.pathname, typeof window.orvenix])).toEqual([own, 'object'])
  })

  test('a frame gets none', async ({ window: page }) => {
    // The frame reports to its parent whether it sees the bridge, and which of its globals begin
    // with an underscore. The expected answer is 'undefined' and an empty list.
    const server = createServer((_request, response) => {
      response.setHeader('content-type', 'text/html')
      response.end(
        '<script>parent.postMessage([typeof orvenix, Object.keys(window).filter((n) => n[0] === "_")], "*")</script>',
      )
    }).listen(0, '127.0.0.1')
    await once(server, 'listening')
    const found = await page.evaluate(
      (src) =>
        new Promise((resolve) => {
          // Listens before the frame is added, so its message can't come too early.
          addEventListener('message', ({ data }) => resolve(data), { once: true })
          document.body.append(Object.assign(document.createElement('iframe'), { src }))
        }),
      `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    )
    server.close()
    expect(found).toEqual(['undefined', []])
  })
})

test('the stored theme is applied by the one inline script that the page allows', async ({ window: page }) => {
  const state = { state: { themeId: 'plain-dark' }, version: 7 }
  await page.evaluate((text) => localStorage.setItem('orvenix.ui', text), JSON.stringify(state))
  // The route outlasts both reloads below, so the values that shown() reads are set without any
  // bundle having run.
  await page.route('**/assets/*', (route) => route.abort()) // nothing but the page file itself
  await page.reload()
  const shown = () =>
    page.evaluate(() => {
      const { className, dataset } = document.documentElement
      const { backgroundColor } = getComputedStyle(document.body)
      return [className, dataset['theme'], dataset['skin'], backgroundColor]
    })
  // 'plain-dark' is split up: the skin is 'plain' and the theme 'dark', which is also the class.
  expect(await shown()).toEqual(['dark', 'dark', 'plain', 'rgb(23, 26, 32)'])
  // This text can't be parsed as JSON. The page has to fall back to the system's colour scheme,
  // here light, and to the skin 'tallvine' instead of failing.
  await page.evaluate(() => localStorage.setItem('orvenix.ui', '{damaged'))
  await page.emulateMedia({ colorScheme: 'light' })
  await page.reload()
  expect(await shown()).toEqual(['', 'light', 'tallvine', 'rgb(247, 248, 245)'])
  await page.unroute('**/assets/*')
  await page.reload()
})

test('menu and keys send the page its commands, and the browser’s own commands stay away', async ({ desktop }) => {
  // Without a core service the page has no shortcuts of its own that would take the keys.
  const core = await writeProgram(desktop.folder, 'core', 'setInterval(() => {}, 1000)')
  desktop.start({ env: { ORVENIX_CORE_BIN: core } })
  const page = await desktop.page()
  await page.waitForFunction(() => window.orvenix)
  // The handle keeps the array in the page, where it goes on growing; each jsonValue() copies what
  // it holds by then.
  const commands = await page.evaluateHandle(() => {
    const heard: string[] = []
    window.orvenix?.onMenu((command) => heard.push(command))
    return heard
  })
  await page.keyboard.press('Control+Shift+B')
  await page.evaluate(() => window.orvenix?.showAppMenu({ x: 10, y: 50 }))
  for (const key of ['ArrowRight', 'ArrowDown', 'Enter']) await page.keyboard.press(key) // File, Command palette…
  await expect.poll(() => commands.jsonValue()).toEqual(['board', 'palette'])
  // A key that the page has handled itself must not arrive as a command too. So Control+K adds no
  // second 'palette', N, T and U add nothing, and only B adds 'sidebar'.
  await page.evaluate(() => addEventListener('keydown', (event) => event.key === 'K' && event.preventDefault()))
  for (const keys of ['Control+K', 'Control+N', 'Control+T', 'Control+U', 'Control+B']) await page.keyboard.press(keys)
  await expect.poll(() => commands.jsonValue()).toEqual(['board', 'palette', 'sidebar'])
  // Control+N and Control+T would open a window or a tab in an ordinary browser.
  expect(page.context().pages()).toHaveLength(1)
})

test('a page that crashes comes back with its bridge', async ({ desktop }) => {
  const [, page] = await started(desktop)
  const protocol = await page.context().newCDPSession(page)
  protocol.send('Page.crash').catch(() => {}) // nobody is left to answer
  await page.waitForEvent('crash')
  const back = await desktop.page()
  await back.waitForFunction(() => window.orvenix)
  expect(await back.evaluate(() => window.orvenix?.coreInfo())).toHaveProperty('status')
})

test('a page with unsaved work is asked before the application quits', async ({ desktop }) => {
  const [host, page] = await started(desktop)
  await page.evaluate(() => addEventListener('beforeunload', (event) => event.preventDefault()))
  await page.mouse.click(300, 300) // the browser asks only for a page that the user has touched
  // Counts the questions: the first is answered with staying, any later one with leaving.
  const answers = vi.fn<() => void>()
  page.on('dialog', (dialog) => {
    answers()
    void (answers.mock.calls.length === 1 ? dialog.dismiss() : dialog.accept())
  })
  await page.keyboard.press('Control+Q')
  await vi.waitUntil(() => answers.mock.calls.length === 1)
  // After the first answer the application must still be there, with a core that can be asked.
  expect(await page.evaluate(() => window.orvenix?.coreInfo())).toHaveProperty('status')
  // Listens before the second Control+Q, as the host may end before the key press is answered.
  const exit = once(host, 'exit')
  page.keyboard.press('Control+Q').catch(() => {}) // the window closes before the keys are released
  // Code 0 and no signal mean that the host has ended by itself.
  expect(await exit).toEqual([0, null])
})

describe('nothing is left running', () => {
  test('when the host is killed', async ({ desktop }) => {
    const [host] = await started(desktop)
    // SIGKILL can't be caught, so the host has no chance to stop its children; they have to end
    // without its help.
    host.kill('SIGKILL')
    await vi.waitUntil(() => programsOf(desktop.folder).length === 0)
  })

  test('when the window’s program crashes again as soon as it was started again', async ({ desktop }) => {
    const [host, page] = await started(desktop)
    const exit = once(host, 'exit')
    await crashBrowser(page)
    const back = await desktop.page()
    await back.waitForFunction(() => window.orvenix)
    expect(await back.evaluate(() => window.orvenix?.coreInfo())).toHaveProperty('status')
    // On a busy machine one may live for too long to count as crashing again, but not one after the other.
    for (let next: Page | unknown[] = back; !Array.isArray(next); next = await Promise.race([desktop.page(), exit])) {
      // `next` is a page here. The race yields either another page, which is crashed as well, or
      // the array of the host's exit, which ends the loop.
      await crashBrowser(next)
    }
    expect(await exit).toEqual([0, null])
    await vi.waitUntil(() => programsOf(desktop.folder).length === 0)
  })
})

test('twenty starts at once make one window', async ({ desktop }) => {
  const hosts = Array.from({ length: 20 }, () => desktop.start({ stderr: 'pipe' }))
  // exitCode stays null while a process runs, so this leaves out the one that keeps the window.
  const ended = () => hosts.filter((host) => host.exitCode !== null)
  await vi.waitUntil(() => ended().length === 19)
  // The 19 starts that find the application running must end with 0, as giving way isn't an error.
  expect(ended().map((host) => host.exitCode)).toEqual(Array.from({ length: 19 }, () => 0))
  const page = await desktop.page()
  expect(page.context().pages()).toHaveLength(1)
})
