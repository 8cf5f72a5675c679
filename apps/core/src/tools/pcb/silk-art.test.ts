import { buildZip } from '@orvenix/common/zip'
import { expect } from 'vitest'
import { test } from '../../../../../tests/served-routes.ts'
import { runTool } from '../../../../desktop/data/connection/run-tool.ts'
import { buildBoardArt } from '../../../../desktop/ui/artwork/geometry/package/board-art.ts'
import type { RawArtOptions } from '../../../../desktop/ui/artwork/geometry/options.ts'

const PACKAGE = 'board-art/artwork.zip'
const PCB = 'board.kicad_pcb'

const options: RawArtOptions = { widthMm: 30, heightMm: 20, color: 'green', outline: 'rounded' }
const black = { width: 1, height: 1, pixels: new Uint8Array([0]), rgba: new Uint8Array([0, 0, 0, 255]) }
const artwork = buildBoardArt(black, options)

const packed = (files: Record<string, string>) =>
  buildZip(Object.entries(files).map(([name, text]) => ({ name, data: new TextEncoder().encode(text) })))

test('the exported artwork becomes the board, unless there is another one by now', async ({ app: { client } }) => {
  const { id } = await client.createProject('Art cat.png')
  await client.writeFile(id, PACKAGE, new Blob([artwork.zip]))
  const make = () => runTool(client, 'silk_art', { projectId: id, image: 'sketches/cat.png', ...options }, 'unfinished')
  for (let time = 0; time < 2; time++) {
    expect(await make()).toMatchObject({ json: { files: [PCB, ...(time === 0 ? ['board.kicad_pro'] : [])] } })
  }
  expect(await client.readFile(id, PCB)).toBe(artwork.kicadPcb)
  const { sources } = await client.inspectBoardSources(id)
  expect(sources).toMatchObject([{ status: 'available' }])

  const edited = artwork.kicadPcb.replace('board-art', 'Badge')
  await client.writeFile(id, PCB, edited)
  expect(await make()).toMatchObject({ isError: true, text: expect.stringContaining('There is a board already') })
  expect(await client.readFile(id, PCB)).toBe(edited)
})

test.for<[why: string, content: Uint8Array<ArrayBuffer> | undefined, sentence: string]>([
  ['nothing was exported', undefined, 'There is no artwork yet.'],
  ['the file is cut off', artwork.zip.slice(0, -9), 'is damaged'],
  ['it holds other files', packed({ [`../${PCB}`]: artwork.kicadPcb, 'board.kicad_pro': '{}' }), 'is damaged'],
  ['its board is none', packed({ [PCB]: '<svg/>', 'board.kicad_pro': '{}' }), 'is damaged'],
  ['it is in colors', buildBoardArt(black, { ...options, colorMode: 'multicolor' }).zip, 'in colors'],
])('no board is made when %s', async ([, content, sentence], { app: { client } }) => {
  const { id } = await client.createProject('Art')
  if (content) await client.writeFile(id, PACKAGE, new Blob([content]))
  const answer = await runTool(client, 'silk_art', { projectId: id }, 'unfinished')
  expect(answer).toMatchObject({ isError: true, text: expect.stringContaining(sentence) })
  const { files } = await client.getProject(id)
  expect(files.filter(({ path }) => path.includes('.kicad_'))).toEqual([])
})
