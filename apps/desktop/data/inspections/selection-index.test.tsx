import { expect, test } from 'vitest'
import { CoreHttpError } from '../connection/http-error.ts'
import { inspectSelectionIndex } from './selection-index.ts'

test('a large board is read beside the page, which hears what is wrong with it', async () => {
  const footprint = (index: number) =>
    `(footprint "R" (at ${index} 0) (property "Reference" "R${index}") (fp_line (start 0 0) (end 1 1)))`
  const footprints = Array.from({ length: 5000 }, (_, index) => footprint(index)).join('\n')
  const read = (board: string) =>
    inspectSelectionIndex(
      {
        inspectBoardSources: async () => ({
          projectId: 'p',
          mode: 'single',
          assembly: null,
          manifestSha256: null,
          sources: [],
          observedAt: '2027-01-01T10:00:00Z',
          editing: 'single-board-only',
        }),
        readFileBlob: async (_project, path) => {
          if (path === 'board.kicad_pcb') return new Blob([board])
          throw new CoreHttpError(404, path, 'Not Found')
        },
      },
      'p',
    )
  expect((await read(`(kicad_pcb ${footprints})`)).references).toHaveLength(5000)
  await expect(read(`(kicad_pcb ${footprints}`)).rejects.toThrow('Malformed native design.')
})
