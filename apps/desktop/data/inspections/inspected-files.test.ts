import { expect, test } from 'vitest'
import { digest } from '../../../../tests/board-project.ts'
import { CoreHttpError } from '../connection/http-error.ts'
import { InspectedFiles } from './inspected-files.ts'

test('inspections that begin together read a file once, a later one reads it again', async () => {
  let reads = 0
  const reader = { readFileBlob: async () => new Blob([`version ${++reads}`]) }
  const inspect = () => new InspectedFiles(reader, 'p')
  const [first, second] = [inspect(), inspect()]
  expect(await Promise.all([first.digest('a'), second.digest('a')])).toEqual([digest('version 1'), digest('version 1')])
  expect(await second.digest('a')).toBe(digest('version 1'))
  // This one begins while the file is being read: what is read may be older.
  const reading = inspect().digest('a')
  expect(await inspect().digest('a')).toBe(digest('version 3'))
  expect(await reading).toBe(digest('version 2'))
})

test('a file that is missing reads as null, and is looked for again', async () => {
  const files: Blob[] = []
  const reader = { readFileBlob: async () => files[0] ?? Promise.reject(new CoreHttpError(404, 'a', 'Not Found')) }
  const inspected = new InspectedFiles(reader, 'p')
  expect([await inspected.digest('a'), await inspected.text('a')]).toEqual([null, null])
  files.push(new Blob(['copper']))
  expect([await inspected.digest('a'), await inspected.text('a', 5)]).toEqual([digest('copper'), ''])
})
