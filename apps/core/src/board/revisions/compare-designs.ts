import { type KicadList, parse } from '@orvenix/common/kicad/tree'
import { messageOf } from '@orvenix/common/message-of'
import type { BoardDiff, BoardDiffSummary } from '@orvenix/model/board-diff'
import type { BoardScene } from '../pcb/scene.ts'
import { readSchematic } from '../schematic/schematic.ts'
import { comparedParts } from './compared-parts.ts'
import { comparedSymbols } from './compared-symbols.ts'
import { comparedDocument, designDiff } from './design-diff.ts'
import { type DiffDrawings, diffDrawings } from './diff-drawings.ts'
import { drawnBoard } from './drawn-board.ts'
import { drawnSchematics } from './drawn-sheets.ts'
import { both, type Pair } from './pair.ts'

/** One of two revisions, with what it has of a design. */
export interface RevisionFiles {
  title: string
  pcb: Uint8Array | undefined
  /** The path of its first sheet. */
  schematic: string | undefined
  /** What KiCad's project file says. */
  settings: unknown
  /** Whether what it lacks wasn't there, or may only not have been kept. */
  isWhole: boolean
}

export interface DesignReader {
  board: (data: Uint8Array) => BoardScene
  /** `revision` is 0 for the older one. */
  sheet: (revision: number, path: string) => Promise<string | undefined>
}

export interface DesignComparison {
  diff: BoardDiff
  summary: BoardDiffSummary
  drawings: DiffDrawings
  /** What couldn't be compared, a sentence each. */
  problems: string[]
}

/** What has changed between two revisions of a design, the older one first. */
export async function compareDesigns(
  revisions: [RevisionFiles, RevisionFiles],
  { board, sheet }: DesignReader,
): Promise<DesignComparison> {
  const problems: string[] = []
  const pcbs = await inBoth(revisions, 'pcb', problems, ({ pcb }) => board(pcb ?? Buffer.from('(kicad_pcb )')))
  const parseSheet = parseOnce() // most sheets are the same in both
  const lacks: string[][] = []
  const schematics = await inBoth(revisions, 'schematic', problems, async ({ schematic, settings }, revision) => {
    const read = (path: string) => (schematic ? sheet(revision, path) : Promise.resolve('(kicad_sch)'))
    const found = await readSchematic(read, schematic, settings, parseSheet)
    lacks[revision] = found.issues.map(({ detail }) => detail)
    return found
  })
  problems.push(...toldOnce(revisions, lacks))

  const onBoard = pcbs && both(pcbs, comparedParts)
  const pcb = onBoard && comparedDocument(onBoard)
  const schematic = schematics && comparedDocument(both(schematics, comparedSymbols), onBoard?.newer)
  const told = designDiff({ pcb, schematic })
  return {
    ...told,
    drawings: {
      ...(pcb && diffDrawings('pcb', both(pcbs, drawnBoard), pcb, told.diff)),
      ...(schematic && diffDrawings('schematic', drawnSchematics(schematics), schematic, told.diff)),
    },
    problems,
  }
}

/** What is the matter with a revision, by its title unless it is the same in both. */
function toldOnce(revisions: RevisionFiles[], [older = [], newer = []]: string[][]): string[] {
  const [before, after] = revisions.map(({ title }) => title)
  return [
    ...older.map((text) => (newer.includes(text) ? text : `${before}: ${text}`)),
    ...newer.filter((text) => !older.includes(text)).map((text) => `${after}: ${text}`),
  ]
}

function parseOnce(): (text: string) => KicadList {
  const known = new Map<string, KicadList>()
  return (text) => {
    const tree = known.get(text) ?? parse(text)
    known.set(text, tree)
    return tree
  }
}

const NAMES = { pcb: 'PCB', schematic: 'schematic' }

/** A document in both revisions; nothing when it is in none of them, or can't be read in one. */
async function inBoth<Document>(
  revisions: [RevisionFiles, RevisionFiles],
  kind: 'pcb' | 'schematic',
  problems: string[],
  read: (revision: RevisionFiles, index: number) => Document | Promise<Document>,
): Promise<Pair<Document> | undefined> {
  if (revisions.every((revision) => revision[kind] === undefined)) return undefined
  const partial = revisions.find((revision) => revision[kind] === undefined && !revision.isWhole)
  if (partial) {
    problems.push(`The ${NAMES[kind]} can't be compared: "${partial.title}" was saved without it.`)
    return undefined
  }
  const documents: Document[] = []
  for (const [index, revision] of revisions.entries()) {
    try {
      documents.push(await read(revision, index))
    } catch (error) {
      problems.push(
        `The ${NAMES[kind]} of "${revision.title}" can't be read: ${messageOf((error as Error).cause ?? error)}`,
      )
    }
  }
  const [older, newer] = documents
  return older && newer && { older, newer }
}
