import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { listed } from './library-list.ts'

test('libraries that are installed while somebody works are found', async () => {
  const root = await mkdtemp(join(tmpdir(), 'libraries-'))
  const footprints = join(root, 'footprints')
  expect(await listed(footprints, 'footprints', root)).toEqual([])
  await mkdir(join(footprints, 'Resistor.pretty'), { recursive: true })
  await writeFile(join(footprints, 'Resistor.pretty', 'R_0603.kicad_mod'), '')
  expect(await listed(footprints, 'footprints', root)).toMatchObject([{ id: 'Resistor:R_0603' }])
  await rm(root, { recursive: true })
})
