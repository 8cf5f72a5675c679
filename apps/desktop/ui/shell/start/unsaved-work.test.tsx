import { expect, onTestFinished } from 'vitest'
import type * as Editors from '../../../../../tests/editors.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { openWindow } from '../../../../../tests/page-window.ts'
import { PLACEMENT_BOARD } from '../../../../../tests/placement-board.ts'
import { CoreClient } from '../../../data/connection/client.ts'

test.for([
  { name: 'placement', hasSavedFile: true },
  { name: 'enclosure', hasSavedFile: true },
  { name: 'artwork', hasSavedFile: true },
  { name: 'sketch', hasSavedFile: false },
] as const)('two windows, a crash, both find their work: $name', async ({ name, hasSavedFile }, { core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Timer')
  await client.writeFile(id, 'board.kicad_pcb', PLACEMENT_BOARD)
  const open = async ({ isCutOff = false } = {}) => {
    const { window, load, crash } = openWindow()
    onTestFinished(crash)
    const { openEditor } = await load<typeof Editors>(new URL('../../../../../tests/editors.ts', import.meta.url))
    const editor = await openEditor(name, core, id, isCutOff)
    // A window asks before it closes as long as something would be lost.
    const isSafe = () => window.dispatchEvent(new window.Event('beforeunload', { cancelable: true }))
    return { ...editor, crash, isSafe }
  }
  const windows = [await open({ isCutOff: true }), await open({ isCutOff: true })]
  for (const [index, { change, isSafe }] of windows.entries()) {
    await change(111 + index)
    await expect.poll(isSafe).toBe(true)
  }
  for (const { crash } of windows) crash()

  const first = await open()
  const found = first.shown()
  expect([111, 112]).toContain(found)
  await first.save()

  const second = await open()
  const other = 223 - found!
  expect(second.shown()).toBe(hasSavedFile ? found : other)
  await second.takeUp()
  expect(second.shown()).toBe(other)
})
