/*
 * Checks UndoHistory through small designs: how commits move between undo and redo under their
 * labels, which values count as equal, that copies are kept apart, and how the limit drops old
 * steps. Each test builds its own history, so none depends on another.
 */
import { expect, test } from 'vitest'
import { UndoHistory } from './undo.ts'

interface Design {
  boards: string[]
  wall?: number | undefined
}

const moved = (board: string): Design => ({ boards: [board] })

test('edits are undone and redone under their names, and a new one ends what was undone', () => {
  const history = new UndoHistory<Design>()
  history.reset(moved('home'))
  expect(history.commit(moved('left'), 'Position board')).toBe(true)
  expect(history.commit(moved('up'), 'Raise board')).toBe(true)

  expect(history.undo()).toEqual(moved('left'))
  // A label travels with its step: one undo after two commits leaves "Position board" to undo and
  // "Raise board" to redo.
  expect([history.undoLabel, history.redoLabel]).toEqual(['Position board', 'Raise board'])
  expect(history.undo()).toEqual(moved('home'))
  expect(history.undo()).toBeNull()
  expect(history.redo()).toEqual(moved('left'))
  expect([history.undoLabel, history.redoLabel]).toEqual(['Position board', 'Raise board'])

  history.commit(moved('down'), 'Lower board')
  expect(history.redo()).toBeNull()
  expect(history.undo()).toEqual(moved('left'))
})

test('what is stored alike is no edit: the undone ones stay', () => {
  const history = new UndoHistory<Design>()
  // With no current value yet, the first commit acts as a reset: it stores the value, drops the
  // label and reports no step.
  expect(history.commit({ boards: ['a', 'b'], wall: 2 }, 'First')).toBe(false)
  history.commit({ boards: ['a', 'b'] }, 'Wall')
  history.undo()
  expect(history.commit({ wall: 2, boards: ['a', 'b'] }, 'Same')).toBe(false)
  expect(history.redoLabel).toBe('Wall')
  history.redo()
  // Serialising drops the undefined wall, so this equals the current value; array order still
  // counts below.
  expect(history.commit({ wall: undefined, boards: ['a', 'b'] }, 'Same')).toBe(false)
  expect(history.commit({ boards: ['b', 'a'] }, 'Order')).toBe(true)
})

test('values can be edited on without changing the history', () => {
  const history = new UndoHistory<Design>()
  const design = moved('home')
  history.reset(design)
  design.boards.push('added')
  history.commit(design, 'Add board')
  // The undo hands out a clone, so this push can't reach the current value.
  history.undo()?.boards.push('strange')
  expect(history.current).toEqual(moved('home'))
  design.boards.length = 0
  expect(history.redo()).toEqual({ boards: ['home', 'added'] })
})

test('only the newest steps are kept', () => {
  const history = new UndoHistory<Design>(3)
  history.reset(moved('0'))
  for (const step of ['1', '2', '3', '4']) history.commit(moved(step), step)
  // Four commits at limit 3 leave 1, 2 and 3 in the past; 0 is dropped, so the fourth undo gives
  // null.
  const undone = [history.undo(), history.undo(), history.undo(), history.undo()]
  expect(undone).toEqual([moved('3'), moved('2'), moved('1'), null])
})
