/*
 * Acts as an outside program that controls the running application over HTTP. The address comes
 * from app-bridge.json and the token from daemon.json, and the requests go through one helper that
 * turns a refusal into an error. A form put into the page gives clicks, keys and texts a target
 * whose reactions can be read back. The second test starts the application with automation
 * switched off and expects neither the file nor the globals.
 */
import { existsSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { once } from 'node:events'
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { test } from './window.ts'

/**
 * Each control leaves a trace of the event it got: the button writes the click count into its
 * text, the select copies its value into its title, and a key press puts the key and the Ctrl
 * state into the form's title. The form covers the whole window, so that a click at a position
 * meets it and not the page below.
 */
const FORM = `
  const form = document.createElement('form')
  form.style = 'position: fixed; inset: 0; z-index: 99; background: white'
  form.innerHTML = '<textarea aria-label="Notes for the maker">Mind</textarea><button type="button">Order now</button>' +
    '<select id="colour"><option>Green</option><option value="red">Red</option></select>'
  form.querySelector('button').onclick = (event) => { event.target.textContent = 'Ordered ' + event.detail }
  form.querySelector('select').onchange = (event) => { event.target.title = event.target.value }
  form.onkeydown = (event) => { form.title = event.key + event.ctrlKey }
  document.body.append(form)`

test('another program reads the page, finds its controls, and clicks and types as a user would', async ({
  desktop,
}) => {
  const host = desktop.start()
  const readJson = async (name: string) =>
    JSON.parse(await readFile(join(desktop.folder, name), 'utf8')) as Record<string, string>
  // Both files appear some time after the start. Until then readJson throws, and vi.waitFor tries
  // again.
  const { url } = await vi.waitFor(() => readJson('app-bridge.json'))
  const { token } = await vi.waitFor(() => readJson('daemon.json'))
  expect((await stat(join(desktop.folder, 'app-bridge.json'))).mode & 0o777).toBe(0o600)

  // With a body it sends a POST, without one a GET. The given headers are spread last, so that a
  // test can replace the valid token, as the guessed one does. The thrown message joins status and
  // error text, which the rejections below match.
  async function ask<Answer>(route: string, body?: object, headers = {}): Promise<Answer> {
    const response = await fetch(`${url}/${route}`, {
      method: body ? 'POST' : 'GET',
      headers: { authorization: `Bearer ${token}`, ...headers },
      body: body && JSON.stringify(body),
    })
    const answer = (await response.json()) as Answer & { error?: string }
    if (!response.ok) throw new Error(`${response.status} ${answer.error}`)
    return answer
  }
  await expect(ask('state', undefined, { authorization: 'Bearer guessed' })).rejects.toThrow('401 unauthorized')
  await expect(ask('state', undefined, { origin: 'https://evil.example' })).rejects.toThrow('403 foreign origin')

  // The state is asked for until the composer is mounted, as one that came later could take the
  // focus from the textarea while the test types.
  const state = await vi.waitFor(async () => {
    const answer = await ask<{ ui: object | null }>('state')
    expect(answer.ui).toMatchObject({
      core: { status: { state: 'ready' } },
      composer: { mounted: true }, // it takes the focus, once
    })
    return answer
  })
  expect(state).toMatchObject({
    ok: true,
    app: { mode: 'dev', pid: host.pid },
    windows: [{ id: 1 }],
    ui: { boardTab: 'pcb', activeProjectId: null, composer: { draft: '' } },
  })
  expect(JSON.stringify(state)).not.toContain(token)

  await ask('eval', { code: FORM })
  const find = async (query: string) => {
    const { matches } = await ask<{ matches: { ref: string }[] }>(`find?query=${query}`)
    return matches[0]?.ref
  }
  const valueOf = async (expression: string) => (await ask<{ result: unknown }>('eval', { code: expression })).result

  const button = await find('order')
  // The browser counts clicks in event.detail, so a double click ends with 'Ordered 2'. Finding
  // that text must give the same ref: it belongs to the element, not to its label.
  expect(await ask('click', { selector: button, clickCount: 2 })).toMatchObject({ tag: 'button', synthetic: false })
  expect(await find('Ordered%202')).toBe(button)
  // The text has 12 characters, with the line break and the Ö counted as one each, and it lands
  // behind the 'Mind' that is already there.
  expect(await ask('type', { selector: await find('notes'), text: ' the gap.\nÖ?' })).toMatchObject({
    typed: 12,
    focused: { tag: 'textarea', focused: true },
  })
  expect(await valueOf(`document.querySelector('form textarea').value`)).toBe('Mind the gap.\nÖ?')
  await ask('key', { key: 'Ctrl+Shift+K' })
  expect(await valueOf(`document.querySelector('form').title`)).toBe('Ktrue')

  const choice = await ask('click', { selector: '#colour option:nth-child(2)' })
  expect(choice).toMatchObject({ synthetic: true, value: 'red' })
  expect(await valueOf(`document.querySelector('#colour').title`)).toBe('red')
  await expect(ask('click', { selector: '#nothing' })).rejects.toThrow('404 no element matches #nothing')
  await expect(ask('click', { selector: '##' })).rejects.toThrow('400 bad selector: ')

  const region = { x: 10, y: 10, width: 300, height: 200 }
  // Half the scale turns 300 × 200 into 150 × 100, and a JPEG file begins with the bytes ffd8ff.
  const shot = await ask<{ base64: string }>('screenshot', { region, scale: 0.5, format: 'jpeg' })
  expect(shot).toMatchObject({ mime: 'image/jpeg', width: 150, height: 100, windowId: 1 })
  expect(Buffer.from(shot.base64, 'base64').subarray(0, 3).toString('hex')).toBe('ffd8ff')

  const act = (action: string, ...args: unknown[]) => ask('ui', { action, args })
  expect(await act('openTab', 'schematic')).toMatchObject({ result: { boardTab: 'schematic' } })
  expect(await act('waitFor', 'state.boardTab === "schematic"')).toMatchObject({ result: { ok: true, value: true } })
  await expect(act('openTab', 'kitchen')).rejects.toThrow('500 Error: unknown board tab "kitchen"')

  host.kill()
  await once(host, 'exit')
  expect(existsSync(join(desktop.folder, 'app-bridge.json'))).toBe(false)
})

test('nobody drives an application that was told not to allow it', async ({ desktop }) => {
  desktop.start({ env: { ORVENIX_AUTOMATION: '0' } })
  const page = await desktop.page()
  // Waits until the page has drawn something, since the globals could be missing from an empty
  // page for that reason alone.
  await page.locator('#root > *').first().waitFor()
  expect(await page.evaluate(() => ['__orvenixApp' in window, '__orvenixRuntime' in window])).toEqual([false, false])
  expect(existsSync(join(desktop.folder, 'app-bridge.json'))).toBe(false)
})
