/*
 * Checks the two rules that span several fields of an imported model: its units must fit its
 * format, and its path must lie in the folder of its own id.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { ImportedMechanicalModel } from './mechanical.ts'

const id = '12345678-1234-4234-9234-123456789abc'
const UNITS = ': Units must match the model format.'

// The last row changes only the first digit of the id, so the path keeps its valid shape and fails
// for ownership alone.
test.each<[file: string, units: string, string[]]>([
  [`${id}/case.stl`, 'mm', []],
  [`${id}/case.stl`, 'file', [UNITS]],
  [`${id}/case.glb`, 'm', []],
  [`${id}/case.glb`, 'mm', [UNITS]],
  [`${id}/case.step`, 'file', []],
  [`${id}/case.step`, 'mm', [UNITS]],
  [`${id.replace('1', '2')}/case.obj`, 'in', [': Model path must belong to this import.']],
])('%s in "%s"', (file, units, expected) => {
  // The format is cut from the file name, so it agrees with the extension in each row.
  const model = {
    contract: 'tallvine.imported-mechanical-model.v1',
    id,
    originalName: 'Case',
    path: `mechanical/imports/${file}`,
    format: file.slice(file.indexOf('.') + 1),
    units,
    sha256: 'a'.repeat(64),
    bytes: 1,
    importedAt: '2026-05-04T12:30:00Z',
    placement: 'unplaced',
  }
  expect(issues(ImportedMechanicalModel, model)).toEqual(expected)
})
