/*
 * Reads a board large enough for the worker through a client of two functions, once whole and once
 * without its last bracket, to see that both results and errors come back.
 */
import { sha256 } from '@orvenix/common/sha256'
import { expect, test } from 'vitest'
import { inspectSelectionIndex } from './selection-index.ts'

test('a large board is read beside the page, which hears what is wrong with it', async () => {
  const footprint = (index: number) =>
    `(footprint "R" (at ${index} 0) (property "Reference" "R${index}") (fp_line (start 0 0) (end 1 1)))`
  // At about 90 characters each they make some 450 000 bytes, above the 300 000 up to which no
  // worker is used.
  const footprints = Array.from({ length: 5000 }, (_, index) => footprint(index)).join('\n')
  const read = (board: string) =>
    inspectSelectionIndex(
      {
        outputReceipts: async () => ({ receipts: {}, digests: { 'board.kicad_pcb': await sha256(board) } }),
        readFileBlob: async () => new Blob([board]),
      },
      'p',
    )
  expect((await read(`(kicad_pcb ${footprints})`)).references).toHaveLength(5000)
  await expect(read(`(kicad_pcb ${footprints}`)).rejects.toThrow('Malformed native design.')
})
