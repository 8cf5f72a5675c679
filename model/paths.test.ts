/*
 * Pins down how the forms of a project path differ, by trying each path against all of them, so
 * that loosening or tightening one shows up.
 */
import { expect, test } from 'vitest'
import { AssemblyRelativePath, Directory, EnclosurePath, MechanicalItemPath, PcbPath } from './paths.ts'

const forms = { AssemblyRelativePath, Directory, PcbPath, EnclosurePath, MechanicalItemPath }
const everyForm = Object.keys(forms)

// The empty path passes only as a mechanical item, the one form without a lower limit or a
// required ending. A parent segment, a leading slash, a colon or a backslash is refused by every
// form.
test.each<[path: string, acceptedAs: string[]]>([
  ['boards/left/board.kicad_pcb', everyForm],
  ['Gehäuse oben/board.KICAD_PCB', everyForm],
  ['boards/left', ['AssemblyRelativePath', 'Directory', 'EnclosurePath', 'MechanicalItemPath']],
  ['.', ['Directory', 'EnclosurePath', 'MechanicalItemPath']],
  ['./board.kicad_pcb', ['PcbPath', 'EnclosurePath', 'MechanicalItemPath']],
  ['boards//board.kicad_pcb', ['PcbPath', 'EnclosurePath', 'MechanicalItemPath']],
  ['boards/', ['EnclosurePath', 'MechanicalItemPath']],
  ['', ['MechanicalItemPath']],
  ['/board.kicad_pcb', []],
  ['boards/../../board.kicad_pcb', []],
  ['C:board.kicad_pcb', []],
  ['boards\\board.kicad_pcb', []],
])('"%s"', (path, acceptedAs) => {
  expect(everyForm.filter((form) => forms[form as keyof typeof forms].safeParse(path).success)).toEqual(acceptedAs)
})

test('a refused path says what to choose instead', () => {
  const messages = [AssemblyRelativePath, PcbPath, EnclosurePath].map(
    (form) => form.safeParse('../a').error?.issues[0]?.message,
  )
  expect(messages).toEqual([
    'Use a portable project-relative path without dot segments',
    'Choose a .kicad_pcb file inside this project',
    'Choose a file inside this project',
  ])
})

test('length limits', () => {
  // The ending ".kicad_pcb" has 10 characters, so a length of 500 gives 490 letters plus the
  // ending. It is needed for PcbPath, which would otherwise refuse the path for another reason
  // than its length.
  const ofLength = (length: number) => `${'a'.repeat(length - 10)}.kicad_pcb`
  expect(AssemblyRelativePath.safeParse(ofLength(1024)).success).toBe(true)
  expect(AssemblyRelativePath.safeParse(ofLength(1025)).success).toBe(false)
  for (const form of [PcbPath, EnclosurePath, MechanicalItemPath]) {
    expect(form.safeParse(ofLength(500)).success).toBe(true)
    expect(form.safeParse(ofLength(501)).success).toBe(false)
  }
})
