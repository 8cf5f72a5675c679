/*
 * Tests when inspections of a project share what was looked up, when they look again, and how one
 * fails once the project changes under it. The project is a plain record of texts that a test can
 * edit between two questions, and its reader counts looks and file reads separately. Those counts
 * show what was reused, which the answers alone couldn't tell.
 */
import { expect, test, vi } from 'vitest'
import { digest } from '../../../../tests/board-project.ts'
import { CoreHttpError } from '../connection/http-error.ts'
import { News } from '../connection/news.ts'
import { InspectedFiles } from './inspected-files.ts'

/** A project in the memory of the test, which counts what it is asked. */
function project(saved: Record<string, string>, news?: News) {
  const asked = { looks: 0, files: 0 }
  const reader = {
    news,
    async outputReceipts(_project: string, paths: string[]) {
      asked.looks++
      const found = paths.filter((path) => path in saved)
      return { receipts: {}, digests: Object.fromEntries(found.map((path) => [path, digest(saved[path]!)])) }
    },
    async readFileBlob(_project: string, path: string) {
      asked.files++
      if (!(path in saved)) throw new CoreHttpError(404, path, 'Not Found')
      return new Blob([saved[path]!])
    },
  }
  return { saved, asked, inspect: () => InspectedFiles.of(reader, 'p', 'It has changed.') }
}

test('inspections that begin together share one look, and a later one looks again', async () => {
  const { saved, asked, inspect } = project({ pcb: 'copper', sheet: 'wires' })
  const [first, second] = [inspect(), inspect()]
  // Four questions of two inspections cost one look. Only the text needs a file read; "no" has no
  // digest in that look, so its answer is null without one.
  const answers = await Promise.all([
    first.digest('pcb'),
    second.digest('sheet'),
    second.text('pcb'),
    first.digest('no'),
  ])
  expect(answers).toEqual([digest('copper'), digest('wires'), 'copper', null])
  expect(asked).toEqual({ looks: 1, files: 1 })
  saved['sheet'] = 'more wires'
  const later = inspect()
  expect([await later.digest('sheet'), await later.text('pcb')]).toEqual([digest('more wires'), 'copper'])
  expect(asked).toEqual({ looks: 2, files: 1 }) // what hasn't changed isn't read again
})

test.each<[string, (change: { news: News; saved: Record<string, string> }) => void, looks: number]>([
  ['nothing is heard of a change', () => {}, 1],
  ['a change is reported', ({ news }) => news.read({ topic: 'project.changed', projectId: 'p', paths: [], ts: 0 }), 2],
  ['this page has changed something', ({ news }) => news.filesChanged(), 2],
  ['no news arrive', ({ news }) => news.open(false), 2],
  ['news may have stayed away', () => vi.advanceTimersByTime(6000), 2],
])('an inspection that begins while %s', async (_when, happen, looks) => {
  // The faked clock separates the first look, the event and the second inspection by 10 ms each,
  // and lets six seconds pass at once in the last case.
  vi.useFakeTimers()
  const news = new News()
  news.open(true)
  vi.advanceTimersByTime(10)
  const { saved, asked, inspect } = project({ pcb: 'copper' }, news)
  await inspect().digest('pcb')
  vi.advanceTimersByTime(10)
  happen({ news, saved })
  vi.advanceTimersByTime(10)
  await inspect().digest('pcb')
  // A count of 1 means that the second inspection took over the first one's look.
  expect(asked.looks).toBe(looks)
})

test('no answer mixes two states of a project', async () => {
  const { saved, inspect } = project({ pcb: 'copper', sheet: 'wires' })
  const files = inspect()
  await files.digest('pcb')
  saved['pcb'] = 'tin'
  await expect(files.text('pcb')).rejects.toThrow('It has changed.')
  // The sheet is as it was, but the newer look that answers for it shows another PCB digest than
  // this inspection was told before.
  await expect(files.digest('sheet')).rejects.toThrow('It has changed.')
  // A new inspection has been told nothing yet, so there is nothing that the new state could
  // contradict.
  expect(await inspect().text('pcb')).toBe('tin')
})
