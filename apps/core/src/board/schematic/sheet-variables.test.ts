import { expect, test } from 'vitest'
import { schematicNets } from './schematic-nets.ts'
import { sheetSvg } from './schematic-svg.ts'
import { readSchematic } from './schematic.ts'

const PROJECT = {
  text_variables: { VERSION: '2' },
  schematic: { drawing: { intersheets_ref_show: true, intersheets_ref_prefix: '[', intersheets_ref_suffix: ']' } },
}
const LIBRARY = `(lib_symbols (symbol "L:R" (property "ki_keywords" "ohm") (symbol "R_1_1" (pin passive line (at 0 0 0) (number "1")))))`
const sheet = (name: string) =>
  `(sheet (uuid "${name}") (property "Sheetname" "${name}") (property "Sheetfile" "low.kicad_sch") (property "Rev" "b"))`

/** A part with its fields, and a sheet that is there twice. */
const read = async ({ fields = '', above = '', below = '' }) => {
  const files: Record<string, string> = {
    'board.kicad_sch': `(kicad_sch (version 20250114) (uuid "r") (paper "A4") (title_block (title "Lamp \${VERSION}")) ${LIBRARY}
      (symbol (lib_id "L:R") (at 50 50 0) (uuid "u-1") (dnp yes) (property "Reference" "R5" (at 0 0 0) (hide yes))
        (property "Value" "330" (at 0 0 0) (hide yes)) (property "Sim.Params" "r=5" (at 0 0 0) (hide yes)) ${fields})
      ${sheet('One')} ${sheet('Two')} ${above})`,
    'low.kicad_sch': `(kicad_sch (version 20250114) (uuid "l") (paper "A4") ${below})`,
  }
  return readSchematic((path) => Promise.resolve(files[path]), 'board.kicad_sch', PROJECT)
}
const note = (text: string) => ({ above: `(text "${text}" (at 50 50 0))` })
const field = (text: string) => ({
  fields: `(property "Note" "${text}" (at 50 60 0))`,
  above: '(label "A" (at 50 50 0))',
})

test.each([
  ['${TITLE}, ${VERSION} ${UNKNOWN}', 'Lamp 2, 2 ${UNKNOWN}', note],
  ['${VERSION} ${constructor}', '2 ${constructor}', note],
  ['${#}/${##} ${SHEETPATH} ${FILENAME} ${PROJECTNAME}', '1/3 / board.kicad_sch board', note],
  ['${u-1:VALUE} {slash}', '330 /', note],
  ['${REFERENCE} ${value} ${SIM.PARAMS} ${DNP}', 'R5 330 r=5 DNP', field],
  ['${VALUE} ${constructor}', '330 ${constructor}', field],
  ['${SYMBOL_LIBRARY} ${SYMBOL_NAME} ${SYMBOL_KEYWORDS} ${SHORT_NET_NAME(1)}', 'L R ohm A', field],
])('%s shows as %s', async (written, shown, item) => {
  const draw = async (text: string) => sheetSvg((await read(item(text))).sheets[0]!)
  expect(await draw(written)).toBe(await draw(shown))
  expect(await draw(written)).not.toBe(await draw('else'))
})

test('sheets that are there twice have their own names, also in those of nets', async () => {
  const part = `${LIBRARY} (symbol (lib_id "L:R") (at 9 9 0) (uuid "u-2") (property "Reference" "R1"))`
  const draw = async (text: string) =>
    (await read({ below: note(text).above })).sheets.slice(1).map((one) => sheetSvg(one))
  const [one, two] = await draw('${SHEETNAME} ${Rev}')
  expect([one, two]).toEqual([(await draw('One b'))[0], (await draw('Two b'))[1]])
  const nets = schematicNets(await read({ below: `${part} (label "V\${VERSION}_\${SHEETNAME}" (at 9 9 0))` }))
  expect(nets.map(({ name }) => name)).toEqual(expect.arrayContaining(['/One/V2_One', '/Two/V2_Two']))
})

test('a global label lists the other pages on which it stands', async () => {
  const label = (references: string) =>
    `(global_label "A" (shape input) (at 50 50 0) (property "Intersheetrefs" "${references}" (at 60 50 0)))`
  const draw = async (references: string) =>
    sheetSvg((await read({ above: label(references), below: label('') })).sheets[0]!)
  expect(await draw('${INTERSHEET_REFS}')).toBe(await draw('[2,3]'))
})
