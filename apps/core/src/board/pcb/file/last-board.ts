import { type KicadList, type KicadNode, patch } from '@orvenix/common/kicad/tree'
import type { BoardScene } from '../scene.ts'
import { listsOfBoard, textIn, type WrittenList } from './written-lists.ts'

/** A board's file with everything that it holds. */
export interface WrittenBoard {
  data: Buffer
  lists: readonly WrittenList[]
}

/**
 * The board that this thread has had in hand last, and the one as it was read, of which it has most lists. People move one
 * part after another and look at each. As long as a list is the same object, what was found out about it still holds.
 */
let last: { board: WrittenBoard; read: WrittenBoard } | undefined

/** What a file holds, with the same objects for all that hasn't changed since it was last in hand. */
export const writtenBoard = (data: Buffer): WrittenBoard => lastBoard(data).board

function lastBoard(data: Buffer) {
  if (!last?.board.data.equals(data)) {
    const board = { data, lists: listsOfBoard(data) }
    last = { board, read: board }
  }
  return last
}

/** The board with other lists in the place of some. Every other byte of its file stays. */
export function withLists({ data, lists }: WrittenBoard, others: ReadonlyMap<WrittenList, WrittenList>): WrittenBoard {
  const { read } = lastBoard(data)
  const now = lists.map((list) => others.get(list) ?? list)
  const pieces: Buffer[] = []
  let copied = 0
  for (const [index, list] of now.entries()) {
    const before = read.lists[index]!
    if (list === before) continue
    pieces.push(read.data.subarray(copied, before.start), list.data.subarray(list.start, list.end))
    copied = before.end
  }
  const board = { data: Buffer.concat([...pieces, read.data.subarray(copied)]), lists: now }
  last = { board, read }
  return board
}

/** The file of a board, with some lists of what was read from it changed. */
export function withChanged(
  data: Buffer,
  { root }: Pick<BoardScene, 'root'>,
  changed: ReadonlyMap<KicadNode, KicadList>,
): Buffer {
  if (changed.size === 0) return data
  const board = writtenBoard(data)
  const others = root.slice(1).flatMap((node, index) => {
    const [list, next] = [board.lists[index]!, changed.get(node)]
    if (!next) return []
    const text = Buffer.from(patch(textIn(list), node as KicadList, next))
    return [[list, { name: list.name, data: text, start: 0, end: text.length }] as const]
  })
  return withLists(board, new Map(others)).data
}
