import { readFileSync } from 'node:fs'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { captionsOf } from './captions.ts'
import { cutFilm } from './film.ts'
import { type Film, sceneMaker } from './frames.ts'
import { makeModel } from './model.ts'
import { moments } from './moves.ts'
import { readSegment } from './mp4.ts'

const lamp = readFileSync(new URL('../fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
const [WIDTH, HEIGHT, COUNT] = [96, 64, 6]

test('scenes painted apart join to one film in each format, which players can search', async () => {
  const board = readBoard(lamp)
  const model = await makeModel(board, WIDTH, 8)
  const film: Film = {
    model,
    look: { width: WIDTH, height: HEIGHT, background: 'transparent', passes: 4, shaded: 1 },
    formats: ['mp4', 'webm', 'gif'],
    rate: 30,
    captions: await captionsOf(board, 'Lamp', 'light', WIDTH, HEIGHT),
    gif: { every: 2, width: WIDTH },
  }
  const shots = moments('review', COUNT, model, WIDTH, HEIGHT, true)
  const make = sceneMaker(film, () => {})
  const takes = [
    await make({ start: 0, shots: shots.slice(0, 4), poster: true }),
    await make({ start: 4, shots: shots.slice(4), poster: false }),
  ]
  const { videos, poster } = await cutFilm(takes, film)
  const [mp4, webm, gif] = videos.map(({ data }) => Buffer.from(data))

  expect(readSegment(mp4!).samples).toHaveLength(COUNT)
  const keys = mp4!.indexOf('stss') + 8 // after its flags: how many, and which
  expect([0, 4, 8].map((at) => mp4!.readUInt32BE(keys + at))).toEqual([2, 1, 5])
  expect([webm!.readUInt32BE(0), webm!.includes('V_VP8')]).toEqual([0x1a45dfa3, true])
  expect(await sharp(gif).metadata()).toMatchObject({ width: WIDTH, pages: COUNT / 2, hasAlpha: true })
  expect(await sharp(poster).metadata()).toMatchObject({ width: WIDTH, height: HEIGHT })
})
