/*
 * Checks the bill of materials from the files of a project to the list, the CSV and the words for
 * agents. Small helpers write KiCad sheets as text, and `lamp` puts them into a new project and
 * returns functions bound to it. The tests then read the bill through the desktop's accessor,
 * export it with the tool, change files in between and read again. The last test needs no project
 * and hands its lines straight to `listInWords`.
 */
import { expect } from 'vitest'
import { assemblyOf } from '../../../../../tests/board-project.ts'
import { test } from '../../../../../tests/served-routes.ts'
import { toolAnswer } from '../../../../../tests/tool-answer.ts'
import type { CoreClient } from '../../../../desktop/data/connection/client.ts'
import { readProjectBom } from '../../../../desktop/data/accessors/project-bom.ts'
import { listInWords } from './bill-of-materials.ts'

/** A symbol on a sheet; one that is used several times has a reference for each use. */
const symbol = (ref: string, value: string, more = '', uses: Record<string, string> = {}) => `
  (symbol (lib_id "L:${ref[0]}") (at 50 50 0) (uuid "${ref}${more}") ${more}
    (property "Reference" "${ref}") (property "Value" "${value}") (property "Footprint" "Lib:${ref[0]}_0603")
    (property "MPN" "\${VALUE}-${ref[0]}") (instances (project "lamp"
      ${Object.entries(uses)
        .map(([path, own]) => `(path "/root/${path}" (reference "${own}") (unit 1))`)
        .join('')})))`

/**
 * The uuid is also the name of the sheet and the key under which `symbol` lists a use: "left"
 * becomes the path "/root/left". All these sheets share one file, so its symbols are used once for
 * each of them.
 */
const sheet = (uuid: string, more = '') => `
  (sheet (at 100 50) (size 20 20) (uuid "${uuid}") ${more}
    (property "Sheetname" "${uuid}") (property "Sheetfile" "filter.kicad_sch"))`

/**
 * Each library symbol has two units, since U1 is placed once as unit 1 and once as unit 2. The
 * uuid "root" has to match the beginning of the paths in `symbol`.
 */
const schematic = (...items: string[]) => `(kicad_sch (version 20250114) (uuid "root")
  (lib_symbols ${['R', 'C', 'U', 'H'].map((name) => `(symbol "L:${name}" (symbol "${name}_1_1") (symbol "${name}_2_1"))`).join(' ')})
  ${items.join('')})`

/**
 * Of these, R2, R10 and U1 count. R3 isn't fitted, H1 is kept out of the bill, and the two units
 * of U1 are one part. The sheet "spare" isn't fitted, and so nothing on it is.
 */
const LAMP = schematic(
  symbol('R10', '10k'),
  symbol('R2', '10k'),
  symbol('R3', '10k', '(dnp yes)'),
  symbol('H1', 'Hole', '(in_bom no)'),
  symbol('U1', '-5V', '(unit 2)'),
  symbol('U1', '-5V', '(unit 1)'),
  sheet('left'),
  sheet('right'),
  sheet('spare', '(dnp yes)'),
)
/**
 * One symbol with three references; C3 belongs to the unfitted sheet and must not show up.
 */
const FILTER = schematic(symbol('C1', '100n', '', { left: 'C1', right: 'C2', spare: 'C3' }))
/**
 * Has the same reference as the hole on the sheet, which isn't in the bill, so H1 stands for the
 * screws alone.
 */
const HARDWARE = { schema: 1, parts: [{ id: 'screws', ref: 'H1', name: 'M3 screw', kind: 'fastener', qty: 4 }] }

/**
 * Strings are written as they are and objects as JSON, which lets a test store a file with broken
 * JSON.
 */
async function lamp(client: CoreClient, files: Record<string, string | object>) {
  const { id } = await client.createProject('Lamp')
  const write = (path: string, content: string | object) =>
    client.writeFile(id, path, typeof content === 'string' ? content : JSON.stringify(content))
  for (const [path, content] of Object.entries(files)) await write(path, content)
  const exported = (args: object) => toolAnswer(client, 'export_bom', { projectId: id, ...args })
  return { id, write, exported, read: () => readProjectBom(client, id) }
}

const inShort = ({ lines }: Awaited<ReturnType<typeof readProjectBom>>) =>
  lines.map(({ refs, qty, name }) => `${refs.join(' ')}: ${qty} × ${name}`)

test('a build takes what is fitted, once for each use of its sheet, and the hardware', async ({ app: { client } }) => {
  const { id, write, exported, read } = await lamp(client, {
    'board.kicad_sch': LAMP,
    'filter.kicad_sch': FILTER,
    'project.parts.json': HARDWARE,
  })
  const bom = await read()
  // R2 stands before R10 although the sheet places R10 first and plain text order would do so too:
  // references are sorted by their numbers.
  expect(inShort(bom)).toEqual(['C1 C2: 2 × 100n', 'R2 R10: 2 × 10k', 'U1: 1 × -5V', 'H1: 4 × M3 screw'])
  // The five components are R2, R10, U1, C1 and C2; the screws aren't counted among them.
  expect(bom).toMatchObject({
    complete: true,
    manifestSha256: null,
    coverage: [{ sourceId: null, name: 'Lamp', status: 'native-schematic', multiplier: 1, componentCount: 5 }],
  })

  await exported({ expectedRevision: bom.revision })
  const csv = await (await client.readFileBlob(id, 'exports/bom.csv')).arrayBuffer()
  expect(Buffer.from(csv, 0, 3).toString('hex')).toBe('efbbbf') // else a spreadsheet reads "µ" as two letters
  // The first two lines, the header and the capacitors, are skipped.
  const [, , resistors, amplifier, screws] = Buffer.from(csv).toString().split('\r\n')
  // The sheet gives the MPN as a KiCad variable for the value, followed by "-R"; the list has to
  // show it resolved.
  expect(resistors).toBe('"R2, R10","2","10k","Lib:R_0603","","10k-R",""')
  expect(amplifier).toContain(`"'-5V"`) // else a spreadsheet would calculate it
  expect(screws).toBe('"H1","4","M3 screw","","","",""')

  const packed = () => toolAnswer(client, 'export_zip', { projectId: id })
  expect(await packed()).toMatchObject({ json: { files: ['bom.csv'], warnings: [] } })
  // Changes the schematic after the export, so the CSV is out of date: packing still works but
  // warns.
  await write('filter.kicad_sch', FILTER.replace('100n', '220n'))
  expect(await packed()).toMatchObject({
    json: { warnings: [{ message: expect.stringContaining('exports/bom.csv') }] },
  })
  // The revision read before the change is refused, and the old CSV stays as it was, still with
  // 100n.
  expect(await exported({ expectedRevision: bom.revision })).toMatchObject({
    isError: true,
    text: expect.stringContaining('has changed'),
  })
  expect(await client.readFile(id, 'exports/bom.csv')).toContain('100n')
})

test('what can’t be read is told, and all else still listed', async ({ app: { client } }) => {
  // The sheet file "filter.kicad_sch" is left out and the hardware file breaks off, so one project
  // shows both gaps.
  const { id, write, exported, read } = await lamp(client, {
    'board.kicad_sch': LAMP,
    'project.parts.json': '{"schema":',
  })
  const bom = await read()
  expect(inShort(bom)).toEqual(['R2 R10: 2 × 10k', 'U1: 1 × -5V'])
  expect(bom).toMatchObject({
    complete: false,
    hardwareIssue: expect.stringContaining('project.parts.json'),
    coverage: [{ status: 'incomplete-schematic', reason: expect.stringContaining('"left"') }],
  })
  // Adding a part would mean rewriting a file that can't be read; the refusal has to leave its
  // text untouched.
  const added = await toolAnswer(client, 'parts_add', { projectId: id, catalogId: 'm3-washer' })
  expect(added).toMatchObject({ isError: true, text: expect.stringContaining('project.parts.json') })
  expect(await client.readFile(id, 'project.parts.json')).toBe('{"schema":')
  // A list with gaps is exported only if the caller asks for it.
  expect(await exported({})).toMatchObject({ isError: true, text: expect.stringContaining('"left"') })
  expect(await exported({ allowPartial: true })).not.toHaveProperty('isError')

  // With a PCB in the project the list comes from its footprints: C1 appears, and the resistors of
  // the sheet are gone.
  await write(
    'board.kicad_pcb',
    '(kicad_pcb (footprint "Lib:C_0603" (property "Reference" "C1") (property "Value" "1u")))',
  )
  expect(inShort(await read())).toEqual(['C1: 1 × 1u'])
})

test('a product counts each of its boards', async ({ app: { client } }) => {
  const { instances, ...product } = assemblyOf('main', 'sensor', 'spare')
  // The instance of "spare" is dropped and "sensor" is built in twice, the second time under
  // another id.
  const [first, sensor] = instances
  const { read } = await lamp(client, {
    'tallvine.assembly.json': { ...product, instances: [first, sensor, { ...sensor, id: 'second' }] },
    'main/board.kicad_sch': schematic(symbol('R1', '10k')),
    'sensor/board.kicad_sch': schematic(symbol('R1', '10k'), symbol('R2', '1k')),
  })
  const bom = await read()
  // One R1 on the main board and one on each of two sensor boards make three; R2 is on the sensor
  // boards only, so two.
  expect(inShort(bom)).toEqual(['main:R1 sensor:R1: 3 × 10k', 'sensor:R2: 2 × 1k'])
  // A board without an instance is still listed, with 0. That it has no schematic doesn't make the
  // bill incomplete.
  expect(bom.coverage.map(({ multiplier }) => multiplier)).toEqual([1, 2, 0])
  expect(bom.complete).toBe(true)
})

test('agents hear which parts nobody could order by the list', () => {
  // The first four pass as part numbers, though three of them begin with a digit like "4.7uH"
  // does. The last three only describe a part or give a value.
  const names = ['DRV8871DDA', '1N4148W', '2N7002', '74HC14', 'Motor', '4.7uH', '2x20 pins']
  const lines = names.map((name, index) => {
    return { source: 'board' as const, kind: 'pcb' as const, refs: [`U${index}`], name, value: name, qty: 1 }
  })
  const bom = {
    contract: 'tallvine.project-bom.v1' as const,
    projectId: 'p',
    revision: '',
    capturedAt: '',
    complete: true,
  }
  // The references come from the index, so "Motor" is U4. The colon before and the full stop after
  // make sure that no other part is named.
  expect(listInWords({ ...bom, manifestSha256: null, lines, coverage: [] })).toMatch(/ by the list: U4, U5, U6\./)
})
