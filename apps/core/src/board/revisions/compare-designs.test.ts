import { expect, test } from 'vitest'
import { withoutFills } from '../pcb/file/written-lists.ts'
import { compareDesigns, type RevisionFiles } from './compare-designs.ts'
import { revisionReader } from './revision-reader.ts'

const board = (...lists: string[]) =>
  `(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user)) ${lists.join(' ')})`
const part = (ref: string, at = '10 10', net = 'GND') =>
  `(footprint "R" (layer F.Cu) (at ${at}) (property Reference ${JSON.stringify(ref)}) (property Value 1k)
    (pad 1 smd rect (at 0 0) (size 1 1) (layers F.Cu) (net ${JSON.stringify(net)})))`
const area = (filled: string) =>
  `(zone (net_name GND) (layer F.Cu) (polygon (pts (xy 0 0) (xy 9 0) (xy 9 9))) (filled_polygon (layer F.Cu) (pts ${filled})))`

function compare(older: string | undefined, newer: string) {
  const read = revisionReader()
  const revision = (pcb: string | undefined): RevisionFiles => {
    return {
      title: '',
      pcb: pcb === undefined ? undefined : Buffer.from(pcb),
      schematic: undefined,
      settings: undefined,
      isWhole: true,
    }
  }
  return compareDesigns([revision(older), revision(newer)], {
    board: (data) => read(withoutFills(Buffer.from(data))),
    sheet: () => Promise.resolve(undefined),
  })
}

/** What a drawing shows in a colour. */
const drawnIn = (colour: string, svg = '') => svg.split(`<g fill="${colour}"`)[1]?.split('<g fill="#')[0] ?? ''
const [GREEN, RED] = ['#16a34a', '#dc2626']

test('areas that were only filled anew are the same', async () => {
  const { summary, drawings } = await compare(board(area('(xy 0 0)')), board(area('(xy 1 1) (xy 2 2) (xy 3 1)')))
  expect(Object.values(summary).every((count) => count === 0)).toBe(true)
  expect(drawings.pcbStructured).toContain('data-net="GND"')
  for (const colour of [GREEN, RED]) expect(drawnIn(colour, drawings.pcbStructured)).not.toContain('<path')
})

test('a board that was not there before is new as a whole, where it lies', async () => {
  const { diff, drawings } = await compare(undefined, board(part('R1', '200 200'), part('R2', '210 200')))
  expect(diff.components.added).toEqual([
    { ref: 'R1', value: '1k' },
    { ref: 'R2', value: '1k' },
  ])
  expect(drawnIn(GREEN, drawings.pcbStructured)).toContain('data-ref="R2"')
  expect(drawings.pcbStructured).toMatch(/viewBox="19\d/)
})

test('whatever a board calls its parts, and wherever it puts them, a drawing stays a drawing', async () => {
  const ref = `R1"><script>alert('1')</script>`
  const { drawings } = await compare(
    board(),
    board(part(ref, '10 10', '"/><a href="//x">'), part('R2', 'NaN 1e300'), part('R3')),
  )
  for (const svg of Object.values(drawings)) {
    expect(svg).not.toMatch(/<script|<a |NaN|Infinity|e\+/)
    expect(svg).toContain('data-ref="R1&quot;&gt;&lt;script&gt;alert(&apos;1&apos;)&lt;/script&gt;"')
  }
})

test('what both revisions lack is told once', async () => {
  const sheet = (name: string) =>
    `(sheet (at 0 0) (size 9 9) (uuid ${name}) (property Sheetname ${name}) (property Sheetfile ${name}.kicad_sch))`
  const schematics = [sheet('left') + sheet('right'), sheet('left')].map(
    (sheets) => `(kicad_sch (uuid root) ${sheets})`,
  )
  const revision = (title: string): RevisionFiles => ({
    title,
    pcb: undefined,
    schematic: 'board.kicad_sch',
    settings: undefined,
    isWhole: true,
  })
  const { problems } = await compareDesigns([revision('Before'), revision('Now')], {
    board: () => expect.unreachable(),
    sheet: (index, path) => Promise.resolve(path === 'board.kicad_sch' ? schematics[index] : undefined),
  })
  expect(problems).toEqual([
    'The file of the sheet "left" is missing.',
    'Before: The file of the sheet "right" is missing.',
  ])
})
