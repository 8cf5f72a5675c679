import { type KicadList, parse } from '@orvenix/common/kicad/tree'
import { type BoardPart, type BoardScene, sceneOf } from '../pcb/scene.ts'
import { boardLists } from './board-lists.ts'

/** What the reading of every part depends on. */
const OF_BOARD = /^\((?:version|general|layers|setup|net|property|title_block)[\s)]/
/** A text that quotes another part, and changes with it. */
const QUOTE = /\$\{[^}:]*:/

/**
 * Reads one revision of a board after another. What stays as it is from one to the next is only read once, and so is a revision
 * that several ask for in turn.
 */
export function revisionReader(): (data: Buffer) => BoardScene {
  let last = { board: '', lists: new Map<string, KicadList>(), parts: new Map<KicadList, BoardPart>() }
  let whole: { data: Buffer; scene: BoardScene } | undefined
  return (data) => {
    if (whole?.data.equals(data)) return whole.scene
    const written = boardLists(data)
    const unknown = written.filter((list) => !last.lists.has(list))
    const read = parse(`(kicad_pcb ${unknown.join('\n')})`).slice(1) as KicadList[]
    const lists = new Map(unknown.map((list, index) => [list, read[index] ?? []]))
    for (const list of written) if (!lists.has(list)) lists.set(list, last.lists.get(list) ?? [])

    const board = written.filter((list) => OF_BOARD.test(list)).join('\n')
    const root: KicadList = ['kicad_pcb', ...written.map((list) => lists.get(list) ?? [])]
    const scene = sceneOf(root, board === last.board ? last.parts : undefined)
    const quoting = new Set(written.flatMap((list) => (QUOTE.test(list) ? [lists.get(list)] : [])))
    const kept = scene.parts.filter(({ node }) => !quoting.has(node))
    last = { board, lists, parts: new Map(kept.map((part) => [part.node, part])) }
    whole = { data, scene }
    return scene
  }
}
