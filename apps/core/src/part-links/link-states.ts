/*
 * Compares saved connections with the boards as they are now, and suggests new ones. Both rest on
 * `partsOn`, which reads a board's parts by reference. `linkStates` reads each board once and then
 * judges every link by its two ends, while `suggestedLinks` pairs connectors by the signal names
 * they share.
 */
import { mapWithLimit } from '@orvenix/common/tasks'
import type { ListedPartLink, PartLinkSuggestion } from '@orvenix/model/board-workspace'
import type { PartEndpoint, PartLink } from '@orvenix/model/part-links'
import { checkPinMap, signalNetNames } from '@orvenix/model/pin-map'
import { isConnectorPart } from '../board/pcb/connector-parts.ts'
import { isOwnName } from '../board/pcb/drawn-parts.ts'
import type { ComparedPart } from '../board/revisions/compared-parts.ts'
import type { ReadableProject } from '../projects/project.ts'
import { partsOf, whyUnread } from '../revisions/compare.ts'
import { revisionNamed } from '../revisions/revisions.ts'
import { changesSince } from './part-baseline.ts'
import { joinSameParts } from './saved-links.ts'

/**
 * How many boards are read at the same time.
 */
const AT_ONCE = 2

/** The parts of a board as it is saved, by their references. */
export async function partsOn(project: ReadableProject, boardPath: string): Promise<Map<string, ComparedPart>> {
  const parts = await partsOf(await revisionNamed(project, boardPath, 'worktree'))
  // Parts without a name of their own are left out, as no link could find them. If two share a
  // reference, the later one counts.
  return new Map(parts.flatMap((part) => (isOwnName(part.ref) ? [[part.ref, part]] : [])))
}

/** A part that a connection ends at; fails with the reason when it isn't there. */
export async function partAt(project: ReadableProject, { boardPath, ref }: PartEndpoint): Promise<ComparedPart> {
  const part = (await partsOn(project, boardPath)).get(ref)
  if (!part) throw new Error(`${ref} is not on ${boardPath}.`)
  return part
}

/** How the connections stand beside the boards as they are saved now. */
export async function linkStates(project: ReadableProject, links: PartLink[]): Promise<ListedPartLink[]> {
  const paths = [...new Set(links.flatMap(({ a, b }) => [a.boardPath, b.boardPath]))]
  // A board that can't be read is kept as the sentence that says why, without its full stop. So
  // one bad board marks its own links and doesn't fail the whole list.
  const boards = new Map(
    await mapWithLimit(paths, AT_ONCE, async (path) => {
      return [path, await partsOn(project, path).catch((error) => whyUnread(path, error).replace(/\.$/, ''))] as const
    }),
  )
  return links.map((link) => {
    const ends = (['a', 'b'] as const).map((end) => {
      const { boardPath, ref } = link[end]
      const board = boards.get(boardPath)
      if (!board || typeof board === 'string') return { missing: board ?? '', pads: [], reasons: [] }
      const part = board.get(ref)
      if (!part) return { missing: `${ref} is no longer on its board`, pads: [], reasons: [] }
      // This is the only case without `missing`, which is how the ends are told apart below.
      return { pads: padsOf(part), reasons: changesSince(link.baseline[end], part) }
    })
    const missing = ends.flatMap((end) => end.missing ?? [])
    // A missing end outweighs changes: with one end gone and the other moved, only the missing one
    // is told.
    const reasons = missing.length > 0 ? missing : ends.flatMap((end) => end.reasons)
    return {
      ...link,
      state: missing.length > 0 ? 'missing' : reasons.length > 0 ? 'needs-review' : 'current',
      reasons: [...new Set(reasons)],
      check: checkPinMap(ends[0]?.pads ?? [], ends[1]?.pads ?? [], link.pins ?? []),
    }
  })
}

/**
 * A pin with an empty net name gets no `net` at all.
 */
const padsOf = ({ pins }: ComparedPart) => pins.map(([pin, net]) => ({ pin, ...(net && { net }) }))

/** Connectors of two boards that share names of signals and aren't connected yet, those with the most first. */
export async function suggestedLinks(
  project: ReadableProject,
  boardA: string,
  boardB: string,
  saved: PartLink[],
): Promise<PartLinkSuggestion[]> {
  const connectorsOn = async (boardPath: string) =>
    [...(await partsOn(project, boardPath)).values()]
      .filter(isConnectorPart)
      .map(({ ref, pins }) => ({ end: { boardPath, ref }, nets: signalNetNames(pins.map(([, net]) => net)) }))
  const [from, to] = [await connectorsOn(boardA), await connectorsOn(boardB)]
  // Three connectors on one board make three pairs: 1–2, 1–3 and 2–3.
  const pairs = from.flatMap((a, index) =>
    // On one board every pair would come twice, and each connector with itself.
    (boardA === boardB ? to.slice(index + 1) : to).map((b) => ({
      a: a.end,
      b: b.end,
      sharedNets: [...a.nets].filter((net) => b.nets.has(net)).map((net) => ({ net })),
    })),
  )
  // Pairs that are saved already are left out, whichever end they were saved from.
  return pairs
    .filter((pair) => pair.sharedNets.length > 0 && !saved.some((link) => joinSameParts(link, pair)))
    .toSorted((a, b) => b.sharedNets.length - a.sharedNets.length)
}
