import { expect, onTestFinished, test, vi } from 'vitest'
import { handMoved } from '../connection/hand.ts'
import { previewInputStamp, PreviewQueue } from './preview-queue.ts'

test('views on screen come first, then the lowest priority, then the oldest; failures hold up nobody', async () => {
  const queue = new PreviewQueue()
  const done: string[] = []
  const { signal } = new AbortController()
  const leave = queue.prefer('model')
  const add = (key: string, priority: number, work = async () => {}) =>
    queue.enqueue(key, priority, signal, async () => {
      done.push(key)
      await work()
    })
  await Promise.allSettled([
    add('layers', 2),
    add('pcb', 0, async () => {
      const release = queue.prefer('late') // a view opens while another job runs
      void add('late', 3).finally(release)
    }),
    add('other pcb', 0, () => Promise.reject(new Error('No board.'))),
    add('model', 3),
    queue.enqueue('gone', 1, AbortSignal.abort(), async () => done.push('gone')).catch(() => done.push('left')),
  ])
  expect(done).toEqual(['model', 'pcb', 'late', 'other pcb', 'left', 'layers'])

  leave()
  leave() // once too often
  await Promise.all([add('model', 3), add('pcb', 0)])
  expect(done.slice(-2)).toEqual(['pcb', 'model'])
})

test('what nobody looks at waits until the hand that moves a drawing is at rest', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const queue = new PreviewQueue()
  const done: string[] = []
  const { signal } = new AbortController()
  const add = (key: string) => queue.enqueue(key, 0, signal, async () => done.push(key))
  handMoved()
  void add('unseen')
  await vi.advanceTimersByTimeAsync(400)
  handMoved()
  await vi.advanceTimersByTimeAsync(400)
  expect(done).toEqual([])
  queue.prefer('opened meanwhile')
  void add('opened meanwhile')
  await vi.advanceTimersByTimeAsync(400)
  expect(done).toEqual(['opened meanwhile', 'unseen'])
})

test('only files from which previews are made change the stamp', () => {
  const stamp = (...paths: string[]) => previewInputStamp(paths.map((path) => ({ path, size: 1, mtime: 'now' })))
  const board = stamp('board.kicad_pcb')
  expect(stamp('renders/pcb.svg', 'board.kicad_pcb', 'a/exports/model.step', 'NOTES.md')).toBe(board)
  expect(stamp('a/parts/Case.STEP')).not.toBe(stamp())
  expect(stamp('libraries/fp-lib-table')).not.toBe(stamp())
  expect(stamp('b.kicad_sch', 'a.kicad_sch')).toBe(stamp('a.kicad_sch', 'b.kicad_sch'))
  expect(previewInputStamp([{ path: 'board.kicad_pcb', size: 1, mtime: 'later' }])).not.toBe(board)

  const ofMember = (...others: string[]) => {
    const files = ['lamp/board.kicad_pcb', ...others].map((path) => ({ path, size: 1, mtime: 'now' }))
    return previewInputStamp(files, 'lamp/')
  }
  expect(ofMember('driver/board.kicad_pcb', 'lampshade/a.kicad_sch')).toBe(ofMember())
  expect(ofMember('driver/parts/LED.kicad_mod')).not.toBe(ofMember())
  expect(ofMember('lamp/power.kicad_sch')).not.toBe(ofMember())
})
