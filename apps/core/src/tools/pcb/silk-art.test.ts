/*
 * Runs `silk_art` in a served app and compares its board with one that `buildBoardArt` makes
 * directly of the same single pixel and options. The shared `artwork` serves both as the expected
 * board and as the exported package. The first test takes one project through several calls, each
 * building on the files that the earlier ones left. The second gives each unusable package a
 * project of its own.
 */
import { buildZip } from '@orvenix/common/zip'
import sharp from 'sharp'
import { expect } from 'vitest'
import { test } from '../../../../../tests/served-routes.ts'
import { toolAnswer } from '../../../../../tests/tool-answer.ts'
import { buildBoardArt } from '../../../../desktop/ui/artwork/geometry/package/board-art.ts'
import type { RawArtOptions } from '@orvenix/model/artwork/options'

const PACKAGE = 'board-art/artwork.zip'
const PCB = 'board.kicad_pcb'

const options: RawArtOptions = { widthMm: 30, heightMm: 20, color: 'green', outline: 'rounded', style: 'realistic' }
/**
 * One opaque black pixel, as gray and as RGBA; `cat` below is the same picture as a PNG.
 */
const black = { width: 1, height: 1, pixels: new Uint8Array([0]), rgba: new Uint8Array([0, 0, 0, 255]) }
const artwork = buildBoardArt(black, options)

const packed = (files: Record<string, string>) =>
  buildZip(Object.entries(files).map(([name, text]) => ({ name, data: new TextEncoder().encode(text) })))

test('a picture becomes the same board as in the Artwork view, until there are parts on it', async ({ app }) => {
  const { client } = app
  const { id } = await client.createProject('Art cat.png')
  const cat = await sharp({ create: { width: 1, height: 1, channels: 3, background: 'black' } })
    .png()
    .toBuffer()
  await client.writeFile(id, 'sketches/cat.png', new Blob([Uint8Array.from(cat)]))
  const make = (wishes: object) => toolAnswer(client, 'silk_art', { projectId: id, ...options, ...wishes })
  const image = 'sketches/cat.png'
  expect(await make({ image })).toMatchObject({ json: { files: [PCB, 'board.kicad_pro', 'renders/top.svg'] } })
  // The tool adds a stackup that the direct board lacks, so that block is cut out before the two
  // are compared.
  const drawn = (await client.readFile(id, PCB)).replace(/\t\t\(stackup\n[^]*?\n\t\t\)\n/, '')
  // Compared to a boolean, so a failure doesn't print two whole boards.
  expect(drawn === artwork.kicadPcb).toBe(true)
  expect(await toolAnswer(client, 'verify_drc', { projectId: id })).toMatchObject({
    json: { counts: { errors: 0 } },
  })

  await client.writeFile(id, PACKAGE, new Blob([artwork.zip]))
  // Without an image the package is taken, and the board from the first call is kept aside.
  expect(await make({})).toMatchObject({ json: { kept: expect.stringContaining('before-artwork') } })
  expect(await client.readFile(id, PCB)).toBe(artwork.kicadPcb)
  // Inverted, the only pixel counts as light, so nothing is left to draw.
  expect(await make({ image, invert: true })).toMatchObject({ json: { notes: [expect.stringContaining('Nothing')] } })

  // The last parenthesis of the file gives way to a footprint and a new closing one.
  const edited = artwork.kicadPcb.replace(/\)\s*$/, '(footprint "Lamp" (layer "F.Cu") (at 5 5)))')
  await client.writeFile(id, PCB, edited)
  expect(await make({ image })).toMatchObject({ isError: true, text: expect.stringContaining('board_add') })
  expect(await client.readFile(id, PCB)).toBe(edited)
  expect(await make({ image: 'cat.png' })).toMatchObject({ text: 'There is no picture cat.png in this project.' })
})

// Without content no package is written. In the third case the board lies under "../", so the name
// asked for isn't found.
test.for<[why: string, content: Uint8Array<ArrayBuffer> | undefined, sentence: string]>([
  ['nothing was exported', undefined, 'There is no artwork yet.'],
  ['the file is cut off', artwork.zip.slice(0, -9), 'is damaged'],
  ['it holds other files', packed({ [`../${PCB}`]: artwork.kicadPcb, 'board.kicad_pro': '{}' }), 'is damaged'],
  ['its board is none', packed({ [PCB]: '<svg/>', 'board.kicad_pro': '{}' }), 'is damaged'],
  ['it is in colors', buildBoardArt(black, { ...options, colorMode: 'multicolor' }).zip, 'in colors'],
])('no board is made when %s', async ([, content, sentence], { app: { client } }) => {
  const { id } = await client.createProject('Art')
  if (content) await client.writeFile(id, PACKAGE, new Blob([content]))
  const answer = await toolAnswer(client, 'silk_art', { projectId: id })
  expect(answer).toMatchObject({ isError: true, text: expect.stringContaining(sentence) })
  const { files } = await client.getProject(id)
  // A refusal has to come before anything is written, so neither board nor settings may appear.
  expect(files.filter(({ path }) => path.includes('.kicad_'))).toEqual([])
})
