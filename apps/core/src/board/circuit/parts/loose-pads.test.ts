import { expect, test } from 'vitest'
import { FootprintLibrary } from './footprint-library.ts'
import { loosePads } from './loose-pads.ts'

/** Eight small pads in two rows, and a large one between them. */
const chip = `(footprint "Chip" ${Array.from({ length: 8 }, (_, pin) => `(pad "${pin + 1}" smd rect (at ${pin} 0) (size 0.3 1))`).join(' ')}
  (pad "9" smd rect (at 0 3) (size 3 2)) (pad "" np_thru_hole circle (at 9 9) (size 3 3)))`
const lamp = (width: number) =>
  `(footprint "Lamp" ${[1, 1, width].map((own, pin) => `(pad "${pin + 1}" smd rect (at ${pin} 0) (size ${own} 2))`).join(' ')})`
const footprints = new FootprintLibrary(() => Promise.resolve(chip))
const pads = (...numbers: number[]) => new Set(numbers.map(String))

test.each<[ref: string, joined: Set<string>, known: Set<string> | undefined, said: string[], madeFor?: string]>([
  ['U1', pads(1, 2, 9), pads(1, 2, 3, 4, 5, 6, 7, 8, 9), []],
  ['U1', pads(1, 2, 9), undefined, []],
  ['U1', pads(1, 2), undefined, ['large pad 9 leads nowhere']],
  ['U1', pads(1, 2, 9), pads(1, 2, 3, 4, 5, 6, 9), ['no pins for the pads 7, 8 of Own:Chip']],
  ['U1', pads(1, 2, 9), pads(1, 2, 3, 4, 5, 6, 9), [], 'Own:Chip'],
  ['J1', pads(1, 2), pads(1, 2), []],
])('pads of %s that nothing can lead to are told', async (ref, joined, known, said, madeFor) => {
  const notes = await loosePads({ ref, footprint: 'Own:Chip', joined, known, madeFor }, footprints)
  expect(notes).toEqual(said.map((text) => expect.stringContaining(text)))
})

test.each([
  ['that cools it', 2.6, pads(1, 2), 1],
  ['that cools it, joined to ground', 2.6, pads(1, 2, 3), 0],
  ['like its others', 1, pads(1, 2), 0],
])('a third pad of an LED %s', async (_what, width, joined, said) => {
  const lamps = new FootprintLibrary(() => Promise.resolve(lamp(width)))
  expect(await loosePads({ ref: 'D1', footprint: 'Own:Lamp', joined }, lamps)).toHaveLength(said)
})
