/*
 * Feeds readProjectBom one good and three bad tool results, each as a direct reply and again
 * through a finished job, so both ways must end alike.
 */
import { expect, test } from 'vitest'
import { readProjectBom } from './project-bom.ts'

const bom = { contract: 'tallvine.project-bom.v1', projectId: 'p', lines: [], coverage: [] }
const NOT_CAPTURED = 'The parts list did not return a captured project BOM.'

test.each<[string, object, unknown]>([
  ['the list', { json: bom }, bom],
  ["another project's list", { json: { ...bom, projectId: 'q' } }, NOT_CAPTURED],
  ['a list that does not say what it covers', { json: { ...bom, coverage: undefined } }, NOT_CAPTURED],
  ['a refusal', { isError: true, text: 'The schematic is damaged.' }, 'The schematic is damaged.'],
])('%s', async (_case, result, expected) => {
  const waitJob = async () => ({ status: 'done', result }) as never
  for (const reply of [{ result }, { jobId: 'j' }]) {
    const reading = readProjectBom({ callTool: async () => reply, waitJob }, 'p')
    // A rejection becomes its message, so that one comparison serves the row that returns a list
    // and those that fail.
    expect(await reading.catch((error: Error) => error.message)).toEqual(expected)
  }
})
