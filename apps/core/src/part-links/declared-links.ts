/*
 * Gathers the connections between boards that the project declares in its assembly and in its
 * enclosure design, and brings both into one form. The two sources are read side by side and fail
 * separately: what one gives is kept when the other can't be read, and the reason goes to the
 * problems.
 */
import { messageOf } from '@orvenix/common/message-of'
import { DeclaredPartLink } from '@orvenix/model/board-workspace'
import { ENCLOSURE_DESIGN_PATH, MechanicalDesignSchema } from '@orvenix/model/enclosure'
import { readAssembly } from '../projects/boards.ts'
import { memberBoardPath } from '../design/project-boards.ts'
import type { ReadableProject } from '../projects/project.ts'
import { recordAt } from '../projects/record-file.ts'

/** What the project says elsewhere about how its boards connect, and why some of it can't be told. */
export async function declaredLinks(
  project: ReadableProject,
): Promise<{ declared: DeclaredPartLink[]; problems: string[] }> {
  // One reading serves both the links and the problem that a successful reading may still report.
  const reading = readAssembly(project)
  const found = await Promise.allSettled([reading.then(inAssembly), inEnclosure(project)])
  const { problem } = await reading.catch(() => ({ problem: undefined })) // told by then
  return {
    declared: found.flatMap((links) => (links.status === 'fulfilled' ? links.value : [])),
    problems: [
      ...found.flatMap((links) => (links.status === 'rejected' ? [messageOf(links.reason)] : [])),
      ...(problem ? [problem] : []),
    ],
  }
}

/**
 * Connections name copies of boards, so each end is followed from instance to source to board
 * path. Only sources inside the project have one.
 */
function inAssembly({ assembly }: Awaited<ReturnType<typeof readAssembly>>): DeclaredPartLink[] {
  if (!assembly) return []
  const sources = new Map(assembly.sources.map((source) => [source.id, source]))
  const boards = new Map(
    assembly.instances.flatMap(({ id, sourceId }) => {
      const source = sources.get(sourceId)
      return source?.location === 'project' ? [[id, memberBoardPath(source.directory)]] : []
    }),
  )
  return assembly.connections.flatMap(({ id, a, b }) => {
    const [from, to] = [boards.get(a.instanceId), boards.get(b.instanceId)]
    if (!from || !to) return [] // a board that hasn't been imported has no parts to show
    return [
      { id, a: { boardPath: from, ref: a.connector }, b: { boardPath: to, ref: b.connector }, source: 'assembly' },
    ]
  })
}

/**
 * Without a design there are no connections. Those whose ends don't have the form of a board and a
 * part are left out silently.
 */
async function inEnclosure(project: ReadableProject): Promise<DeclaredPartLink[]> {
  const design = await recordAt(project, ENCLOSURE_DESIGN_PATH, MechanicalDesignSchema)
  const { connections = [] } = design?.record ?? {}
  return connections
    .map(({ id, from, to }) => ({ id, a: from, b: to, source: 'mechanical' }))
    .filter((link) => DeclaredPartLink.safeParse(link).success) // a case may hold other things than boards
}
