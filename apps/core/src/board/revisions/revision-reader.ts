import { type KicadList, parse } from '@orvenix/common/kicad/tree'
import { writtenBoard } from '../pcb/file/last-board.ts'
import { type BoardScene, itemsOf, type KnownItems, sceneOf } from '../pcb/scene.ts'
import { textIn, type WrittenList } from '../pcb/file/written-lists.ts'

/** What the reading of everything else depends on. */
const OF_BOARD = new Set(['version', 'general', 'layers', 'setup', 'net', 'net_class', 'property', 'title_block'])
/** A text that quotes another part, and changes with it. */
const QUOTE = /\$\{[^}:]*:/

/** One of the lists that stand directly in a board. */
interface ReadList {
  text: string
  list: KicadList
  isQuoting: boolean
}

/**
 * Reads one revision of a board after another. What stays as it is from one to the next is only read once, and so is a revision
 * that several ask for in turn.
 */
export function revisionReader(): (data: Buffer) => BoardScene {
  let known = new Map<WrittenList, ReadList>()
  let last: { lists: readonly WrittenList[]; board: string; scene: BoardScene; items: KnownItems } | undefined
  return (data) => {
    const { lists } = writtenBoard(data)
    if (last?.lists === lists) return last.scene
    known = readLists(lists, known)
    const read = lists.map((list) => known.get(list) as ReadList)
    const board = read.flatMap(({ text }, index) => (OF_BOARD.has(lists[index]!.name) ? text : [])).join('\n')
    const root: KicadList = ['kicad_pcb', ...read.map(({ list }) => list)]
    const scene = sceneOf(root, board === last?.board ? last.items : undefined)
    const items = itemsOf(scene)
    for (const { list, isQuoting } of read) if (isQuoting) items.delete(list)
    last = { lists, board, scene, items }
    return scene
  }
}

/** Everything in a board. A list that was there before is known by itself, or in another file by its text. */
function readLists(
  lists: readonly WrittenList[],
  before: ReadonlyMap<WrittenList, ReadList>,
): Map<WrittenList, ReadList> {
  const others = lists.filter((list) => !before.has(list)).map((list) => ({ list, text: textIn(list) }))
  const isOtherFile = others.length === lists.length
  const byText = new Map(isOtherFile ? [...before.values()].map((read) => [read.text, read]) : [])
  const unknown = others.filter(({ text }) => !byText.has(text))
  const read = parse(`(lists ${unknown.map(({ text }) => text).join('\n')})`).slice(1) as KicadList[]
  for (const [index, { text }] of unknown.entries())
    byText.set(text, { text, list: read[index] ?? [], isQuoting: QUOTE.test(text) })
  const found = new Map(others.map(({ list, text }) => [list, byText.get(text) as ReadList]))
  return new Map(lists.map((list) => [list, before.get(list) ?? (found.get(list) as ReadList)]))
}
