/*
 * Follows hardware edits through a failed save, a change of port and two saves started together,
 * against a record that keeps its file in a variable and makes one change at a time.
 */
import { createTaskQueue } from '@orvenix/common/tasks'
import type { ProjectPartsFile } from '@orvenix/model/offboard-parts'
import { expect, test } from 'vitest'
import { type HardwareEdit, hardwareEdits, saveHardware } from './hardware-edits.ts'

const named =
  (id: string): HardwareEdit =>
  ({ parts }) => ({ schema: 1, parts: [...parts, { id, ref: id, name: id, kind: 'motor', qty: 1 }] })

test('what could not be saved is saved with the next edit, over what others have saved meanwhile', async () => {
  let file: ProjectPartsFile = { schema: 1, parts: [] }
  let isAway = true
  const oneAtATime = createTaskQueue()
  const record = {
    change: (edit: (saved: ProjectPartsFile | null) => ProjectPartsFile) =>
      oneAtATime(async () => {
        await Promise.resolve() // reads the file
        if (isAway) throw new Error('No answer')
        return (file = edit(file))
      }),
  }
  const store = hardwareEdits('http://127.0.0.1:1', 'p')
  expect(await saveHardware(store, record, named('A'))).toBeNull()
  expect(store.getState()).toMatchObject({ unsaved: [expect.any(Function)], saving: 0, failure: 'No answer' })

  // The core service has started again, on another port.
  const again = hardwareEdits('http://127.0.0.1:2', 'p')
  // This store still holds A, since the port doesn't count in its key.
  isAway = false
  file = named('B')(file)
  await Promise.all([saveHardware(again, record, named('C')), saveHardware(again, record, named('D'))])
  // B was in the file first. The save started for C also takes A and D, which are unsaved by its
  // turn, so the save for D must not add them again.
  expect(file.parts.map(({ id }) => id)).toEqual(['B', 'A', 'C', 'D'])
  expect(again.getState()).toEqual({ unsaved: [], saving: 0, failure: null })
})
