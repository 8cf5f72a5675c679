/*
 * Adds saved connections to the declared ones of a product's assembly, translating board paths and
 * references into instances and connectors. Without an assembly the boards come back unchanged.
 */
import { type Endpoint, MOST_CONNECTIONS, type ProjectBoardSources } from '@orvenix/model/assembly'
import type { PartEndpoint } from '@orvenix/model/part-links'
import { memberBoardPath } from '../design/project-boards.ts'
import type { ReadableProject } from '../projects/project.ts'
import { savedLinks } from './saved-links.ts'

/** A product's boards with the parts that somebody has connected since they were declared, so that its map shows these, too. */
export async function withSavedLinks(
  boards: ProjectBoardSources,
  project: ReadableProject,
): Promise<ProjectBoardSources> {
  const { assembly } = boards
  if (!assembly) return boards
  // What is wrong with them is told where they are listed.
  const links = await savedLinks(project).catch(() => [])
  const endOf = ({ boardPath, ref }: PartEndpoint): Endpoint | undefined => {
    const source = assembly.sources.find(
      (one) => one.location === 'project' && memberBoardPath(one.directory) === boardPath,
    )
    // A saved link names a board, not one of its copies. If the product holds the board twice,
    // nothing tells which copy is meant, so the link is left out.
    const [copy, another] = assembly.instances.filter(({ sourceId }) => sourceId === source?.id)
    return copy && !another ? { instanceId: copy.id, connector: ref } : undefined
  }
  // The ends are sorted, so A to B and B to A have the same key.
  const keyOf = (...ends: Endpoint[]) =>
    ends
      .map(({ instanceId, connector }) => `${instanceId} ${connector}`)
      .toSorted()
      .join('\n')
  const declared = new Set(assembly.connections.map(({ a, b }) => keyOf(a, b)))
  const more = links.flatMap(({ id, name, ...ends }) => {
    const [a, b] = [endOf(ends.a), endOf(ends.b)]
    return a && b && !declared.has(keyOf(a, b)) ? [{ id, name: name ?? `${a.connector} – ${b.connector}`, a, b }] : []
  })
  // Declared connections come first, so at the limit it is the saved ones that are cut.
  return {
    ...boards,
    assembly: { ...assembly, connections: [...assembly.connections, ...more].slice(0, MOST_CONNECTIONS) },
  }
}
