import { child, children, type KicadList, num, parse, serialize, set } from '@orvenix/common/kicad/tree'
import { readFile } from 'node:fs/promises'
import { expect } from 'vitest'
import { test } from '../../../../../tests/served-routes.ts'
import { designRules } from '../../board/pcb/rules.ts'
import { readBoard, referenceOf } from '../../board/pcb/scene.ts'
import { readSchematic } from '../../board/schematic/schematic.ts'
import type { CoreClient } from '../../../../desktop/data/connection/client.ts'
import { runTool } from '../../../../desktop/data/connection/run-tool.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'

const header = 'Connector_PinHeader_2.54mm:PinHeader_1x03_P2.54mm_Vertical'
const blinker = [
  { ref: 'J1', value: '5 V', block: 'Input', footprint: header, pins: ['+5V', 'OFF', 'GND'] },
  { ref: 'C1', value: '100n', pins: ['+5V', 'GND'] },
  {
    ref: 'U1',
    value: 'Timer',
    block: 'Blinker',
    footprint: 'Package_SO:SOIC-8_3.9x4.9mm_P1.27mm',
    pins: { '1 ~{RESET}': 'OFF', '5 OUT': 'DRIVE', '8 VCC': '+5V', '4 GND': 'GND' },
  },
  { ref: 'R1', value: '1k', pins: ['DRIVE', 'LAMP'] },
  { ref: 'D1', value: 'red LED', pins: ['GND', 'LAMP'] },
]

async function newProject(client: CoreClient) {
  const { id: projectId } = await client.createProject('Blinker')
  const result = (tool: string, args = {}) => runTool(client, tool, { projectId, ...args }, 'unfinished')
  const call = async (tool: string, args = {}) => pcbToolJson(await result(tool, args))
  /** Also for what is refused. On a busy machine the call has become a job by then, which fails with the same words. */
  const run = (tool: string, args = {}) =>
    result(tool, args).catch((error: unknown) => ({ text: (error as Error).message }))
  /** What the checks find, by kind. */
  const faults = async () => {
    const found: Record<string, number> = {}
    for (const tool of ['verify_erc', 'verify_drc']) {
      const report = JSON.parse(await client.readFile(projectId, (await call(tool))['path'] as string))
      const sheets = (report.sheets ?? []) as { violations: unknown[] }[]
      const lists = [...sheets.map(({ violations }) => violations), report.violations, report.schematic_parity]
      for (const { type } of lists.flat().filter(Boolean) as { type: string }[]) found[type] = (found[type] ?? 0) + 1
    }
    return found
  }
  const parts = async () => {
    const board = readBoard(await client.readFile(projectId, 'board.kicad_pcb'))
    return new Map(board.parts.map((part) => [part.ref, part]))
  }
  const symbols = async () => {
    const { sheets } = await readSchematic((path) => client.readFile(projectId, path))
    return new Map(sheets.flatMap((sheet) => sheet.symbols.map((symbol) => [symbol.ref, symbol])))
  }
  const editSheet = async (edit: (sheet: KicadList) => KicadList) => {
    const sheet = parse(await client.readFile(projectId, 'board.kicad_sch'))
    await client.writeFile(projectId, 'board.kicad_sch', serialize(edit(sheet)))
  }
  /** As people move a part in KiCad: without its wires. */
  const moveSymbol = (ref: string, down: number) =>
    editSheet((sheet) => {
      const symbol = children(sheet, 'symbol').find((item) => referenceOf(item) === ref) ?? []
      set(symbol, 'at', [num(symbol, 'at'), num(symbol, 'at', 2) + down, num(symbol, 'at', 3)].map(String))
      return sheet
    })
  const files = async () => (await client.getProject(projectId)).files
  return { projectId, run, call, faults, parts, symbols, editSheet, moveSymbol, files }
}

test('a circuit becomes a schematic and a board without faults, and keeps its places when it changes', async ({
  app: { client },
}) => {
  const { call, faults, parts, symbols } = await newProject(client)
  const size = { width: 60, height: 40 }
  const built = await call('circuit_build', { title: 'Blinker', parts: blinker, size })
  expect(built).toMatchObject({ parts: 5, nets: 5, notes: [] })
  expect(await faults()).toEqual({})

  const moved = { reference: 'R1', position: { x: 156, y: 116 }, rotation: 90 }
  await call('pcb_place', { placements: [moved] })
  const before = await symbols()
  // A net goes by the name that the board gives it, too.
  const lamp = (await parts()).get('D1')?.pads[1]?.net
  const changes = [
    { ref: 'R1', value: '2k2', fields: { MPN: 'RC0603' } },
    { ref: 'R2', value: '10k', pins: ['+5V', lamp], block: 'Blinker' },
  ]
  const notes = [
    'There already, with other values: R1 1k.',
    expect.stringContaining('R2 came onto the board'),
    expect.stringMatching(/^Open now: .*Route/),
  ]
  expect(await call('circuit_build', { parts: changes, remove: ['C1'] })).toMatchObject({ parts: 5, nets: 5, notes })
  expect((await parts()).get('R1')).toMatchObject({ ...moved.position, angle: moved.rotation })
  const after = await symbols()
  const places = (all: typeof before) => ['J1', 'U1', 'R1', 'D1'].map((ref) => [all.get(ref)?.x, all.get(ref)?.y])
  expect(places(after)).toEqual(places(before))
  expect([after.get('R1')?.value, after.get('R1')?.fields.get('MPN'), after.has('C1')]).toEqual([
    '2k2',
    'RC0603',
    false,
  ])
  expect(await faults()).toEqual({})
})

test('parts that were moved off their wires in KiCad are joined again where they stand', async ({
  app: { client },
}) => {
  const { call, faults, parts, symbols, moveSymbol } = await newProject(client)
  await call('circuit_build', { parts: blinker })
  /** Which pads share a net, whatever that is called. */
  const nets = async () => {
    const joined = new Map<string, string>()
    for (const { ref, pads } of (await parts()).values())
      for (const { net, number } of pads) joined.set(net, `${joined.get(net) ?? ''} ${ref}.${number}`)
    return [...joined.values()].toSorted()
  }
  const before = await nets()
  // Within its frame, and far below it.
  for (const [ref, down] of [
    ['U1', 5.08],
    ['D1', 101.6],
  ] as const) {
    const y = (await symbols()).get(ref)?.y ?? NaN
    await moveSymbol(ref, down)
    const { notes } = await call('circuit_build', { parts: [{ ref, value: 'new' }] })
    expect(notes).toContainEqual(expect.stringMatching(new RegExp(`wires were missing at .*${ref} 1`)))
    expect([(await symbols()).get(ref)?.y, (await symbols()).get(ref)?.value]).toEqual([
      expect.closeTo(y + down),
      'new',
    ])
    expect(await nets()).toEqual(before)
    expect(await faults()).toEqual({})
  }
})

test('tracks are as wide as their current asks for, also when their net gets another name', async ({
  app: { client },
}) => {
  const { projectId, call, faults, parts } = await newProject(client)
  await call('circuit_build', { parts: blinker, amps: { '+5V': 3, DRIVE: 2 } })
  const { runId } = await call('route_run')
  await call('route_apply', { runId })
  const widest = async (pin: string) => {
    const { tracks } = readBoard(await client.readFile(projectId, 'board.kicad_pcb'))
    const [ref = '', number] = pin.split(' ')
    const net = (await parts()).get(ref)?.pads.find((pad) => pad.number === number)?.net
    return Math.max(...tracks.filter((track) => track.net === net).map(({ width }) => width))
  }
  // The pins of the chip are 1.27 mm apart.
  expect([await widest('J1 1'), await widest('U1 5'), await widest('D1 2')]).toEqual([1.4, 0.8, 0.25])
  expect(await faults()).toEqual({})

  // One more pin, and the wire on the sheet has become a name.
  const test = { ref: 'J2', value: 'Test', block: 'Test', footprint: header, pins: ['DRIVE', 'GND', 'GND'] }
  await call('circuit_build', { parts: [test] })
  const settings = JSON.parse(await client.readFile(projectId, 'board.kicad_pro'))
  const rules = designRules([], settings)
  const net = (await parts()).get('J2')?.pads[0]?.net ?? ''
  expect([net, rules.of(net).trackWidth]).toEqual(['/DRIVE', 0.8])
  // The last goes by the name that was asked for, which nothing on the sheet says.
  for (const name of ['+5V', 'LAMP'])
    expect(await call('pcb_edit', { widths: [{ net: name, width: 1 }] })).toMatchObject({
      files: ['board.kicad_pcb', 'board.kicad_pro'],
    })
})

test('a knob stands where its footprint shows the edge, which stays one line, and a socket ends there', async ({
  app: { client },
}) => {
  const { projectId, call, faults, parts } = await newProject(client)
  const pad = (number: number) =>
    `(pad "${number}" thru_hole circle (at ${number * 2.5} 0) (size 1.8 1.8) (drill 1) (layers "*.Cu" "*.Mask"))`
  const line = (layer: string, from: string, to: string) =>
    `(fp_line (start ${from}) (end ${to}) (stroke (width 0.1) (type solid)) (layer "${layer}"))`
  const knob = `(footprint "Knob" (version 20241229) (generator "test") (layer "F.Cu") (attr through_hole)
    (property "Reference" "REF**" (at 0 5 0) (layer "F.SilkS") (effects (font (size 1 1))))
    ${line('Edge.Cuts', '-5 -3', '-5 3')} ${line('F.Fab', '-20 0', '8 0')} ${[1, 2, 3].map(pad).join(' ')})`
  await client.writeFile(projectId, 'parts.pretty/Knob.kicad_mod', knob)
  const table = `(fp_lib_table (lib (name "parts")(type "KiCad")(uri "\${KIPRJMOD}/parts.pretty")(options "")(descr "")))`
  await client.writeFile(projectId, 'fp-lib-table', table)
  const volume = { ref: 'J5', value: '10k', footprint: 'parts:Knob', pins: ['+5V', 'OFF', 'GND'] }
  const usb = 'Connector_USB:USB_C_Receptacle_HRO_TYPE-C-31-M-12'
  const socket = { ref: 'J6', value: 'USB-C', footprint: usb, pins: { A4: '+5V', A1: 'GND' } }
  await call('circuit_build', { parts: [...blinker, volume, socket], size: { width: 60, height: 40 } })
  const placed = await parts()
  const toEdge = ['J5', 'J6'].map((ref) => {
    const { x = 0, y = 0 } = placed.get(ref) ?? {}
    return Math.min(x - 100, 160 - x, y - 80, 120 - y)
  })
  // The socket reaches 3.65 mm from its middle.
  expect(toEdge).toEqual([5, 3.75])
  expect(await faults()).not.toHaveProperty('invalid_outline')
})

test('what others have drawn stays as it is', async ({ app: { client } }) => {
  const { projectId, call, parts, editSheet } = await newProject(client)
  await call('circuit_build', { parts: blinker })
  // Without frames nothing tells that it is ours, and nobody knows this footprint.
  await editSheet((sheet) => sheet.filter((item) => item[0] !== 'rectangle'))
  const board = (await client.readFile(projectId, 'board.kicad_pcb')).replace('Package_SO:SOIC-8', 'Mine:SOIC-8')
  await client.writeFile(projectId, 'board.kicad_pcb', board)
  const before = await parts()
  const { notes } = await call('circuit_build', { parts: [{ ref: 'R9', value: '1k', pins: ['+5V', 'OFF'] }] })
  expect(notes).toEqual([
    expect.stringMatching(/R9 came onto the board. All else is where it was.$/),
    'Open now: +5V, /OFF. Route the board.',
  ])
  const after = await parts()
  expect([...before].map(([ref]) => serialize(after.get(ref)?.node ?? []))).toEqual(
    [...before.values()].map(({ node }) => serialize(node)),
  )

  const other = await newProject(client)
  await client.writeFile(other.projectId, 'board.kicad_pcb', board)
  expect(await other.run('circuit_build', { parts: blinker })).toMatchObject({
    text: 'The schematic of this board is missing: board.kicad_sch. Ask the user for it.',
  })
})

test('a new part is drawn on the sheet that knows its nets, and all other sheets stay as they are', async ({
  app: { client },
}) => {
  const { projectId, call, run, faults, symbols } = await newProject(client)
  const timer = new URL('../../../samples/projects/USB timer/', import.meta.url)
  const names = ['board.kicad_pcb', 'board.kicad_pro', 'board.kicad_sch', 'power.kicad_sch']
  const before = await Promise.all(names.map((name) => readFile(new URL(name, timer), 'utf8')))
  for (const [index, name] of names.entries()) await client.writeFile(projectId, name, before[index] ?? '')
  const lamp = [
    { ref: 'R90', value: '1k', block: 'Lamp', pins: ['VBUS', 'LAMP'] },
    { ref: 'D90', value: 'red LED', pins: ['GND', 'LAMP'] },
  ]
  expect((await call('circuit_build', { parts: lamp }))['files']).toContain('power.kicad_sch')
  expect(await client.readFile(projectId, 'board.kicad_sch')).toBe(before[2])
  const sheet = await client.readFile(projectId, 'power.kicad_sch')
  const linesBefore = (before[3] ?? '').split('\n').map((line) => line.trim().replace(/\)+$/, ''))
  expect(linesBefore.filter((line) => !sheet.includes(line))).toEqual([])
  expect((await symbols()).get('R90')?.value).toBe('1k')
  expect(Object.keys(await faults())).toEqual([])
  const far = [{ ref: 'R91', value: '1k', pins: ['/START', 'VBUS'] }]
  expect(await run('circuit_build', { parts: far, sheet: 'Power' })).toMatchObject({
    text: 'R91: /START is a net of /. Draw the part there: "sheet".',
  })

  await client.writeFile(projectId, 'power.kicad_sch', '(kicad_sch')
  for (const [tool, args] of [
    ['schematic_edit', { remove: ['R1'] }], // which the board would follow
    ['schematic_focus', { reference: 'R1' }],
  ] as const) {
    const text = 'The schematic has no part R1. The sheet "Power" can\'t be read: Incomplete KiCad file.'
    expect(await run(tool, args)).toMatchObject({ text })
  }
})

test('parts that others have drawn change where they stand, and the board follows', async ({ app: { client } }) => {
  const { call, run, faults, parts, symbols, editSheet } = await newProject(client)
  await call('circuit_build', { parts: blinker })
  await editSheet((sheet) => sheet.filter((item) => item[0] !== 'rectangle'))
  const places = async () => [...(await symbols()).values()].map(({ ref, x, y }) => `${ref} ${x} ${y}`).toSorted()
  const before = await places()
  const drawn = [{ ref: 'R1', value: '2k2' }, { ref: 'R99' }, { ref: 'J1' }]
  expect(await run('circuit_build', { parts: drawn })).toMatchObject({
    text: 'Drawn by somebody else: R1, J1. Change them with schematic_edit, and give new parts references that are free.',
  })
  const larger = 'Resistor_SMD:R_0805_2012Metric'
  const changes = [{ ref: 'R1', value: '2k2', footprint: larger, dnp: true }]
  expect(await call('schematic_edit', { parts: changes })).toMatchObject({ notes: [] })
  expect(await call('schematic_edit', { parts: changes })).toEqual({ files: [], notes: [] })
  expect((await parts()).get('R1')).toMatchObject({ value: '2k2', footprint: larger })
  expect(await places()).toEqual(before)

  // Its wires go with it, and the pin that it leaves gets another net.
  const { notes } = await call('schematic_edit', { remove: ['R1'] })
  expect(notes).toEqual([expect.stringMatching(/^These pins lead nowhere now: .*D1 2/)])
  await call('schematic_edit', {
    parts: [
      { ref: 'D1', pins: { 2: '+5V' } },
      { ref: 'U1', pins: { 5: null } },
    ],
  })
  expect((await parts()).get('D1')?.pads.map(({ net }) => net)).toEqual(['GND', '+5V'])
  expect(await faults()).toEqual({})
})

test('a net whose labels somebody has changed on the sheet is called so on the whole board', async ({
  app: { client },
}) => {
  const { projectId, call, run, faults, parts } = await newProject(client)
  await call('circuit_build', { parts: blinker })
  expect(await run('schematic_edit', { names: { 'U1 1': 'RESET' } })).toMatchObject({
    text: expect.stringMatching(/^The net at U1 1 has a name already: \/OFF\. .* name U1 alone/),
  })
  const sheet = await client.readFile(projectId, 'board.kicad_sch')
  await client.writeFile(projectId, 'board.kicad_sch', sheet.replaceAll('label "OFF"', 'label "RESET"'))
  await call('schematic_edit', { parts: [{ ref: 'U1' }] })
  expect((await parts()).get('J1')?.pads.map(({ net }) => net)).toEqual(['+5V', '/RESET', 'GND'])
  expect(await faults()).toEqual({})
})

test('a part on the back of the board is the mirror image of itself, and comes back as it was', async ({
  app: { client },
}) => {
  const { projectId, call, run, faults, parts } = await newProject(client)
  await call('circuit_build', { parts: blinker, size: { width: 40, height: 40 } })
  const board = await client.readFile(projectId, 'board.kicad_pcb')
  const larger = { reference: 'R1', footprint: 'Resistor_SMD:R_0805_2012Metric' }
  const refused = await run('pcb_footprint', { parts: [larger, { reference: 'U9', side: 'back' }] })
  expect(refused).toMatchObject({ text: 'This board has no part U9.' })
  expect(await client.readFile(projectId, 'board.kicad_pcb')).toBe(board)
  const before = (await parts()).get('U1')
  const pads = (part = before) => part?.pads.map(({ number, x, y, net }) => [number, x.toFixed(3), y.toFixed(3), net])
  await call('pcb_footprint', { parts: [{ reference: 'U1', side: 'back' }] })
  const back = (await parts()).get('U1')
  expect(back).toMatchObject({ x: before?.x, y: before?.y, flipped: true })
  expect(back?.pads[0]?.layers).toContain('B.Cu')
  expect(pads(back)).not.toEqual(pads())
  expect(await faults()).toEqual({})
  await call('pcb_footprint', { parts: [{ reference: 'U1', side: 'front' }] })
  expect(pads((await parts()).get('U1'))).toEqual(pads())
})

test('holes for screws stand in the corners, and a board changes its size', async ({ app: { client } }) => {
  const { call, faults, parts } = await newProject(client)
  const holes = [1, 2, 3, 4].map((number) => ({
    ref: `H${number}`,
    block: 'Case',
    footprint: 'MountingHole:MountingHole_3.2mm_M3',
  }))
  await call('circuit_build', { parts: [...blinker, ...holes], size: { width: 60, height: 40 } })
  const all = await parts()
  expect(holes.map(({ ref }) => [all.get(ref)?.x, all.get(ref)?.y])).toEqual([
    [104, 84],
    [156, 116],
    [156, 84],
    [104, 116],
  ])
  const { notes } = await call('circuit_build', { size: { width: 70, height: 50 } })
  expect(notes).toEqual([
    'The board measures 70 x 50 mm now. All else is where it was.',
    expect.stringMatching(/^No longer at the edge: .*H2/),
  ])
  expect(await faults()).toEqual({})
  expect((await call('circuit_build', { size: { width: 30, height: 50 } }))['notes']).toContainEqual(
    expect.stringMatching(/^Over the edge of the board now: .*H2/),
  )
})

test('the parts of a finished board are arranged anew for another size, but for locked ones', async ({
  app: { client },
}) => {
  const { projectId, call, faults, parts } = await newProject(client)
  await call('circuit_build', { parts: blinker, size: { width: 60, height: 50 } })
  await call('route_apply', { runId: (await call('route_run'))['runId'] })
  const board = parse(await client.readFile(projectId, 'board.kicad_pcb'))
  const lamp = children(board, 'footprint').find((part) => referenceOf(part) === 'D1') ?? []
  set(lamp, 'locked', ['yes'])
  // What leads from it beyond the new edge is laid anew with the rest of its net.
  const pads = (await parts()).get('D1')?.pads ?? []
  const { x, y, node } = pads.find(({ net }) => !net.endsWith('GND'))!
  const way = `(start ${x} ${y}) (end ${x} 129) (width 0.25) (layer "F.Cu")`
  board.push(parse(`(segment ${way} (net ${String(child(node, 'net')?.[1])}))`))
  await client.writeFile(projectId, 'board.kicad_pcb', serialize(board))
  const before = (await parts()).get('D1')

  const { notes } = await call('circuit_build', { arrange: true, size: { width: 60, height: 45 } })
  expect(notes).toEqual([
    expect.stringMatching(/^The board measures 60 x 45 mm now. .* new places/),
    expect.stringMatching(/^Tracks and vias .* gone: \d+/),
    expect.stringMatching(/^Open now: \+5V \(2\), .*Route/),
  ])
  expect((await parts()).get('D1')).toMatchObject({ x: before?.x, y: before?.y })
  expect(readBoard(await client.readFile(projectId, 'board.kicad_pcb')).tracks).toEqual([])
  const { runId, open } = await call('route_run')
  expect(open).toEqual([])
  await call('route_apply', { runId })
  expect(await faults()).toEqual({})
})

test('no flag hides that nothing feeds a supply, and one comes with what may feed it', async ({ app: { client } }) => {
  const { call, symbols } = await newProject(client)
  const build = async (...parts: object[]) => {
    const { notes } = await call('circuit_build', { parts })
    const flags = [...(await symbols()).values()].filter(({ value }) => value === 'PWR_FLAG')
    return [String(notes).includes('Nothing feeds +3V3'), flags.length]
  }
  const lamp = [
    { ref: 'C2', value: '100n', pins: ['+3V3', 'GND'] },
    { ref: 'R2', value: '1k', pins: ['+3V3', 'SECOND'] },
    { ref: 'D2', value: 'green LED', pins: ['GND', 'SECOND'] },
  ]
  expect(await build(...blinker, ...lamp)).toEqual([true, 2])
  expect(await build({ ref: 'J2', footprint: header, pins: ['+3V3', 'GND', 'OFF'] })).toEqual([false, 3])
  const { notes } = await call('schematic_edit', { remove: ['J2'] })
  expect(notes).toContainEqual(expect.stringContaining('Nothing feeds +3V3'))
  // Whoever knows better is believed, also where the block is drawn anew.
  await call('schematic_edit', { feed: ['C2 1'] })
  expect(await build({ ref: 'C3', value: '1u', pins: ['+3V3', 'GND'], block: 'Blinker' })).toEqual([false, 3])
})

test('parts for which a board is too small stand beside it', async ({ app: { client } }) => {
  const { call, faults, parts } = await newProject(client)
  const notes = [expect.stringMatching(/no room for .*U1.*: beside it/)]
  expect(await call('circuit_build', { parts: blinker, size: { width: 14, height: 8 } })).toMatchObject({ notes })
  expect(Object.keys(await faults())).toEqual(['footprint_off_board'])
  // On the other side there may be some.
  await call('pcb_footprint', { parts: [{ reference: 'U1', side: 'back' }] })
  await call('circuit_build', { size: { width: 20, height: 12 }, arrange: true })
  expect((await parts()).get('U1')).toMatchObject({ flipped: true, x: expect.toSatisfy((x: number) => x < 120) })
})

test('names that nobody knows are refused with the nearest, and nothing is written', async ({ app: { client } }) => {
  const { run, files } = await newProject(client)
  const before = await files()
  const refusal = async (part: object) => {
    const parts = [{ ref: 'U1', footprint: 'Package_TO_SOT_SMD:SOT-23', ...part }]
    return ((await run('circuit_build', { parts })) as { text: string }).text
  }
  expect(await refusal({ footprint: 'Package_SO:SOIC8', pins: ['A'] })).toContain('SOIC-8_3.9x4.9mm_P1.27mm')
  expect(await refusal({ symbol: 'Transistor_FET:NMOS', pins: ['A'] })).toContain('Transistor_FET:Q_NMOS_GSD')
  expect(await refusal({ symbol: 'n-channel mosfet', pins: { Gate: 'A' } })).toContain('1 G, 3 D, 2 S')
  expect(await refusal({ nets: ['A'] })).toContain('information')
  expect(await refusal({ ref: 'C1', value: '470uF', footprint: undefined })).toContain(
    '470uF is hardly ever made as small as',
  )
  expect(await files()).toEqual(before)
})
