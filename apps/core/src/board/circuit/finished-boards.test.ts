import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { buildCircuit, type CircuitOrder } from './build-circuit.ts'
import { editDesign, type PartEdit } from './edit-design.ts'

const file = (name: string) =>
  readFileSync(new URL(`../../../samples/projects/USB timer/${name}`, import.meta.url), 'utf8')
const saved = file('board.kicad_pcb')
/** As boards are that were made with an older version of KiCad: nets have names after other pins. */
const older = saved.replaceAll(/"Net-\((\w+)-\w+\)"/g, '"Net-($1-Pad9)"')
const libraries = {
  symbols: () => Promise.resolve(undefined),
  footprint: () => Promise.resolve(undefined),
  entries: () => Promise.resolve([]),
}

const filesOf = (board: string) => (path: string) =>
  Promise.resolve(path === 'board.kicad_pcb' ? board : path === 'board.net-names.json' ? undefined : file(path))

async function edited(board: string, edit: { parts?: PartEdit[]; remove?: string[]; names?: Record<string, string> }) {
  const { files, notes } = await editDesign({ parts: [], remove: [], names: {}, ...edit }, filesOf(board), libraries)
  return { text: files['board.kicad_pcb'], notes, files }
}

/** The nets of a board by the pads that they join, whatever they are called. */
const joined = (text = '', but: string[] = []) => {
  const nets = new Map<string, string[]>()
  for (const { ref, pads } of readBoard(text).parts)
    for (const { number, net } of pads)
      if (net && !but.includes(ref)) nets.set(net, [...(nets.get(net) ?? []), `${ref}.${number}`])
  return [...nets.values()].map(String).toSorted()
}

/** The lines of a text that another hasn't at the same place. */
const changedLines = (text = '', other: string) => {
  const lines = other.split('\n')
  return text.split('\n').flatMap((line, index) => (line === lines[index] ? [] : [line.trim()]))
}

test.each([
  ['as it is', saved, '(property "Value" "5K6"'],
  ['with older names of nets', older, '(property "Value" "5K6"'],
  [
    'whose parts have no fields, as in KiCad 6',
    older.replaceAll('(property "Value"', '(fp_text value').replaceAll('(property "Reference"', '(fp_text reference'),
    '(fp_text value "5K6"',
  ],
])('a new value changes one text of a board %s', async (_what, board, line) => {
  const { text, notes } = await edited(board, { parts: [{ ref: 'R7', value: '5K6' }] })
  expect([changedLines(text, board), notes]).toEqual([[line], []])
})

test('a part that goes takes along only the tracks that led to it', async () => {
  const { text, notes } = await edited(older, { remove: ['R7'] })
  expect(joined(text)).toEqual(joined(older, ['R7']))
  expect(notes).toEqual(['These pins lead nowhere now: D3 2.', 'Tracks and vias that led only there are gone: 9.'])
})

test('a pin gets another net, and its tracks those that still lead somewhere', async () => {
  const { text, notes } = await edited(older, { parts: [{ ref: 'R7', pins: { 1: 'VBUS' } }] })
  const net = (ref: string, pin: string) =>
    readBoard(text ?? '')
      .parts.find((part) => part.ref === ref)
      ?.pads.find(({ number }) => number === pin)?.net
  expect([net('R7', '1'), net('R7', '2')]).toEqual(['VBUS', 'Net-(D3-Pad9)'])
  expect(notes).toEqual([
    expect.stringMatching(/^Tracks and vias that led only there are gone/),
    'Open now: VBUS. Route the board.',
  ])
})

test('a net goes by the name that the board gives it, too', async () => {
  const edit = edited(older, { parts: [{ ref: 'R6', pins: { 1: 'Net-(J2-Pad9)' } }] })
  await expect(edit).rejects.toThrow(/has no name on the sheet. Give it one: "names": {"Q1 3"/)
})

test('a net that gets a name has it on the whole board', async () => {
  const { text, files, notes } = await edited(older, { names: { 'D1 2': 'LAMP' } })
  expect(joined(text)).toEqual(joined(older))
  expect(text).toBe(older.replaceAll('Net-(D1-Pad9)', '/Power/LAMP'))
  expect([notes, Object.keys(files)]).toEqual([[], ['power.kicad_sch', 'board.kicad_pcb']])
})

const built = (order: Partial<CircuitOrder>) =>
  buildCircuit({ date: '2027-01-01', parts: [], remove: [], ...order }, filesOf(saved), libraries)

test('parts that somebody else has drawn are not arranged anew, and their tracks stay', async () => {
  await expect(built({ arrange: true, size: { width: 60, height: 35 } })).rejects.toThrow(/pcb_place.*pcb_edit/)
})

test('a current for which no track is wide enough is named', async () => {
  const { notes } = await built({ amps: { VBUS: 20 } })
  expect(notes).toContainEqual(expect.stringMatching(/^VBUS carries 20 A: .* 18.8 mm/))
})
