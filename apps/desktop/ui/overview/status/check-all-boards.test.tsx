/*
 * Renders the button for checking all boards against a fake core and clicks it once. Of three
 * boards one is damaged, one can be checked and one is missing. The test shows that an error reply
 * for the first doesn't keep the second from being checked.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { CheckAllBoards } from './check-all-boards.tsx'

/**
 * Cable has no pcbPath and is filtered out. None has a schematicPath, so each remaining board gets
 * a single run, the drc one.
 */
const boards = {
  projectId: 'p',
  mode: 'assembly',
  manifestSha256: 'a'.repeat(64),
  sources: ['Base', 'Lamp', 'Cable'].map((name) => ({
    source: { id: name, name, location: 'project' },
    ...(name === 'Cable' ? { status: 'missing' } : { status: 'available', pcbPath: `${name}/board.kicad_pcb` }),
  })),
} as unknown as ProjectBoardSources

test('every board that is there is checked, also after one that could not be', async () => {
  const checked: unknown[] = []
  const core = coreThat((request, body) => {
    // Other requests get an empty list and aren't recorded.
    if (!request.startsWith('POST')) return []
    const name = /"sourceId":"(\w+)"/.exec(JSON.stringify(body))?.[1]
    checked.push(name)
    return { result: name === 'Base' ? { isError: true, text: 'The board is damaged.' } : { json: {} } }
  })
  const onChecked = vi.fn<() => void>()
  await render(<CheckAllBoards boards={boards} disabled={false} onChecked={onChecked} />, core.options)
  await page.getByRole('button', { name: 'Check all boards' }).click()
  await expect.element(page.getByText('Some boards could not be checked')).toBeVisible()
  await expect.element(page.getByText('Base: The board is damaged.')).toBeVisible()
  expect(checked).toEqual(['Base', 'Lamp'])
  // Once for Base, although its check failed, and once for Lamp.
  expect(onChecked).toHaveBeenCalledTimes(2)
})
