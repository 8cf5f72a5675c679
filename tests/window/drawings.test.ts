/*
 * Follows a chosen component through the board and its schematic. Two tests pick a part on the
 * board and expect it highlighted on the sheet, one moves a part through the core service and
 * checks which files the page fetches again, and one kills the core service during an unsaved
 * move. Where a test changes data behind the page's back, it uses the address and token from
 * coreInfo.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from 'vitest'
import { test } from './window.ts'

test('a part of a large board is found on its sheet', async ({ desktop }) => {
  desktop.start()
  const page = await desktop.page()
  // The path is relative, so the tests have to be run from the folder that holds apps.
  const sample = 'apps/core/samples/projects/USB timer'
  const read = (name: string) => readFile(join(sample, name), 'utf8')
  const files = {
    'board.kicad_pcb': (await read('board.kicad_pcb')) + ' '.repeat(1_000_000), // as large as those read beside the page
    'board.kicad_sch': await read('board.kicad_sch'),
    'power.kicad_sch': await read('power.kicad_sch'),
  }
  await page.getByRole('banner').waitFor()
  // The contents go in as an argument, since the function runs in the page and sees no variables
  // of the test. The answer to the first request brings the id under which the files are then
  // stored, one after another.
  await page.evaluate(async (contents) => {
    const { url, token } = (await window.orvenix?.coreInfo()) ?? {}
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
    const created = await fetch(`${url}/projects`, { method: 'POST', headers, body: '{"name":"Timer"}' })
    const { id } = (await created.json()) as { id: string }
    for (const [path, body] of Object.entries(contents)) {
      await fetch(`${url}/projects/${id}/files/${path}`, { method: 'PUT', headers, body })
    }
  }, files)
  await page.getByRole('button', { name: /^Timer/ }).click()
  await page.getByRole('combobox', { name: 'Selected component across views' }).selectOption('J1')
  await page.locator('canvas[data-selected-component="J1"]').waitFor()
  await page.getByRole('tab', { name: 'Schematic' }).click()
  await page.getByRole('img', { name: 'J1 highlighted' }).waitFor()
})

test('a part is found on one of several boards, and in its schematic', async ({ desktop }) => {
  desktop.start()
  const page = await desktop.page()
  await page.getByRole('button', { name: 'View all projects' }).click()
  await page.getByRole('button', { name: /^Weather station/ }).click()
  await page.getByRole('button', { name: /^Controller\. Source/ }).click()
  await page.getByRole('button', { name: 'Open board', exact: true }).click()
  await page.getByRole('combobox', { name: 'Selected component across views' }).selectOption('U1')
  await page.locator('canvas[data-selected-component="U1"]').waitFor()
  await page.getByRole('tab', { name: 'Schematic' }).click()
  await page.getByRole('img', { name: 'U1 highlighted' }).waitFor()
})

test('of a board on which a part has moved only that is read which has changed', async ({ desktop }) => {
  desktop.start()
  const page = await desktop.page()
  await page.getByRole('button', { name: /^USB timer/ }).click()
  const pictures = ['renders/board-layers.json', 'renders/board.glb', 'renders/pcb.svg']
  // Takes what stands between /files/ and a question mark out of each address the page has loaded,
  // so that '/files/renders/pcb.svg?v=1' would give 'renders/pcb.svg'. Other addresses give an
  // empty string and are dropped, and the result does not depend on repeats or order.
  const filesRead = () =>
    page.evaluate(() => {
      const names = performance.getEntriesByType('resource').map(({ name }) => /\/files\/([^?]+)/.exec(name)?.[1] ?? '')
      return [...new Set(names.filter(Boolean))].sort()
    })
  await expect.poll(filesRead).toEqual(expect.arrayContaining(pictures))
  await page.getByRole('combobox', { name: 'Selected component across views' }).selectOption('C1')

  await page.evaluate(async () => {
    // Forgets what was read for the first display, so that only later reads are listed. The
    // requests made here are recorded too, but their addresses have no /files/ in them.
    performance.clearResourceTimings()
    const { url, token } = (await window.orvenix?.coreInfo()) ?? {}
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
    const projects = (await (await fetch(`${url}/projects`, { headers })).json()) as { id: string; name: string }[]
    const project = projects.find(({ name }) => name === 'USB timer')?.id
    const args = { placements: [{ reference: 'C1', position: { x: 117, y: 78 }, rotation: 0 }] }
    await fetch(`${url}/tools/pcb_place`, { method: 'POST', headers, body: JSON.stringify({ project, args }) })
  })
  await expect.poll(filesRead).toEqual(expect.arrayContaining(pictures))
  // The poll before allows more files than the pictures and only waits for them to arrive. This
  // line then demands the exact list, so a needless read, such as that of the schematic, makes the
  // test fail.
  expect(await filesRead()).toEqual(['board.kicad_pcb', ...pictures])
})

test('a part that is being moved waits at its new place while the core service is started again', async ({
  desktop,
}) => {
  desktop.start()
  const page = await desktop.page()
  const button = (name: string, state = {}) => page.getByRole('button', { name, exact: true, ...state })
  await page.getByRole('button', { name: /^USB timer/ }).click()
  await page.getByLabel('More board tools').click()
  await button('PCB drawing & comments').click()
  await page.getByRole('combobox', { name: 'Selected component across views' }).selectOption('C1')
  await button('Actions').click()
  await page.getByRole('button', { name: /^Drag C1 position target/ }).press('ArrowRight')
  // The whole text, position included, is kept to be looked for again after the restart. That it
  // ends in 'not saved' shows that the move so far exists in the page alone.
  const moved = await page.getByText(/^C1 · .* · not saved$/).innerText()

  const corePid = () => page.evaluate(async () => (await window.orvenix?.coreInfo())?.status.pid)
  const pid = await corePid()
  process.kill(Number(pid), 'SIGKILL')
  // While no service runs the pid may be missing, which also differs from the old one; hence the
  // second question, whether there is a pid at all.
  await expect.poll(async () => Boolean(pid !== (await corePid()) && (await corePid()))).toBe(true)
  await page.getByText(moved).waitFor()
  await button('Apply position').click()
  await button('Revert last position').waitFor()
})
