/*
 * Runs createPartEdit against a core service kept in memory, through saving, taking back and
 * holding a place. Edit states live in a map of the module, keyed by project among others, so each
 * test names its own project; with a shared name, the last move of one test would reach the next.
 * Apply and revert return before their work is done, hence the waiting for a state.
 */
import type { PcbPartPosition } from '@orvenix/model/pcb-inspection'
import { expect, test, vi } from 'vitest'
import type { PartCore } from '../../../data/accessors/saved-parts.ts'
import { createPartEdit } from './part-edit.ts'

/** A board with one part; its digest tells how often it was saved. */
function board(projectId: string) {
  let saves = 0
  let part: PcbPartPosition = {
    ref: 'C1',
    value: '',
    footprint: '',
    x: 1,
    y: 2,
    rotation: 0,
    locked: false,
    flipped: false,
  }
  const core: PartCore = {
    baseUrl: 'http://core',
    inspect: () => Promise.resolve({ part, sourceSha256: `${saves}` }),
    place(_name, position, expected) {
      // Refuses a save that was prepared on an older board, as when "0" is expected after one save
      // has made it "1".
      if (expected !== `${saves}`) return Promise.reject(new Error('The board has changed.'))
      // A new object, since the edit keeps the old part as the way back: changed in place, it
      // would say x 5 where 1 is needed.
      part = { ...part, ...position }
      saves++
      return Promise.resolve({ affectedCopper: 4, possibleShorts: 1, notes: [] })
    },
  }
  const open = () => createPartEdit({ core, projectId, board: undefined })
  return { open, core, somebodySaves: () => saves++, place: () => [part.x, part.y] }
}

async function moveTo(x: number, { open, core }: ReturnType<typeof board>) {
  const edit = open()
  // Apply does nothing without a proposal, so the text is written first. A save that is refused
  // keeps its move, and the wait below then fails.
  edit.write((await core.inspect({ projectId: '', board: undefined, reference: 'C1' }))!, { x: String(x) })
  edit.apply({ x, y: 2, rotation: 0 })
  await vi.waitFor(() => expect(edit.view.getState()).toMatchObject({ move: null, busy: null }))
  return edit
}

test('the last move can be taken back, once, also by a view that was opened later', async () => {
  const lamp = board('lamp')
  const { view } = await moveTo(5, lamp)
  expect(view.getState().outcome).toMatchObject({ affectedCopper: 4, possibleShorts: 1 })
  expect(lamp.place()).toEqual([5, 2])
  // It finds the same state because the core's address, project and board are the same.
  const later = lamp.open()
  later.revert()
  await vi.waitFor(() => expect(later.view.getState().outcome).toMatchObject({ ref: 'C1', isRevert: true }))
  // The service answers 4 and 1 again; the edit replaces them with zeros for a move that is taken
  // back.
  expect(later.view.getState().outcome).toMatchObject({ affectedCopper: 0, possibleShorts: 0 })
  expect(lamp.place()).toEqual([1, 2])
  expect(later.view.getState().lastMove).toBeNull()
})

test('a move stays once the board has been changed otherwise', async () => {
  const lamp = board('changed lamp')
  const edit = await moveTo(5, lamp)
  // The move had made digest "1" and this makes "2", so revert gives up before it places anything.
  lamp.somebodySaves()
  edit.revert()
  await vi.waitFor(() => expect(edit.view.getState().failure?.title).toBe('C1 stays where it is.'))
  expect(lamp.place()).toEqual([5, 2])
})

test('a move that the core service could not look at can still be taken back', async () => {
  const lamp = board('unreachable lamp')
  const edit = await moveTo(5, lamp)
  // Only the next look fails. That failure keeps lastMove, so the second revert has something to
  // go back to.
  vi.spyOn(lamp.core, 'inspect').mockRejectedValueOnce(new Error('The core service does not answer.'))
  edit.revert()
  await vi.waitFor(() => expect(edit.view.getState().failure?.text).toBe('The core service does not answer.'))
  edit.revert()
  await vi.waitFor(() => expect(edit.view.getState().outcome).toMatchObject({ isRevert: true }))
  expect(lamp.place()).toEqual([1, 2])
})

test('what is being moved holds its place, until it is discarded', async () => {
  const lamp = board('held lamp')
  const edit = lamp.open()
  expect(edit.choosePlace({ x: 1, y: 2 })).toBe(true)
  edit.write((await lamp.core.inspect({ projectId: '', board: undefined, reference: 'C1' }))!, { x: '3' })
  expect(edit.choosePlace(null)).toBe(false)
  expect(edit.view.getState()).toMatchObject({ place: { x: 1, y: 2 }, isReminded: true })
  edit.discard()
  expect(edit.choosePlace(null)).toBe(true)
})
