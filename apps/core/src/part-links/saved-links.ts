/*
 * Keeps the project's saved connections in one record file. Adding, changing and removing all go
 * through `changeLinks`, which hands them the present list and writes the one they return. What
 * can't be done is refused by throwing from within that step.
 */
import { sameEndpoint } from '@orvenix/model/pin-map'
import { PART_LINKS_CONTRACT, PART_LINKS_PATH, type PartLink, PartLinksFile } from '@orvenix/model/part-links'
import type { Project, ReadableProject } from '../projects/project.ts'
import { changeRecord, recordAt } from '../projects/record-file.ts'
import { Refusal } from '../base/refusal.ts'

/** How parts of the project's boards connect, as people have saved it. A damaged file is a failure, and stays as it is. */
export async function savedLinks(project: ReadableProject): Promise<PartLink[]> {
  // A project without the file simply has no links.
  return (await recordAt(project, PART_LINKS_PATH, PartLinksFile))?.record.links ?? []
}

/**
 * The checks run on the same list that is then changed, not on one read earlier.
 */
async function changeLinks(project: Project, change: (links: PartLink[]) => PartLink[]): Promise<void> {
  await changeRecord(project, PART_LINKS_PATH, PartLinksFile, (file): PartLinksFile => ({
    contract: PART_LINKS_CONTRACT,
    links: change(file?.links ?? []),
  }))
}

const MOST = 1000

export const addLink = (project: Project, added: PartLink): Promise<void> =>
  changeLinks(project, (links) => {
    // Checked before adding, so the thousandth link still fits.
    if (links.length === MOST) throw new Refusal(409, 'too_many_links', `A project holds at most ${MOST} connections.`)
    if (links.some((link) => joinSameParts(link, added))) {
      throw new Refusal(409, 'link_exists', `${added.a.ref} and ${added.b.ref} are connected already.`)
    }
    return [...links, added]
  })

/**
 * Only the given fields are replaced; the link keeps its place in the list.
 */
export const changeLink = (project: Project, id: string, change: Partial<PartLink>): Promise<void> =>
  changeLinks(project, (links) => links.map((link) => (link === linkNamed(links, id) ? { ...link, ...change } : link)))

export const removeLink = (project: Project, id: string): Promise<void> =>
  changeLinks(project, (links) => {
    // Looked up before filtering, so an unknown id is refused rather than passed over.
    const removed = linkNamed(links, id)
    return links.filter((link) => link !== removed)
  })

export function linkNamed(links: PartLink[], id: string): PartLink {
  const link = links.find((candidate) => candidate.id === id)
  if (!link) throw new Refusal(404, 'link_not_found', 'This connection no longer exists.')
  return link
}

type Ends = Pick<PartLink, 'a' | 'b'>

/** Whichever of them it begins at. */
export function joinSameParts(one: Ends, other: Ends): boolean {
  return (
    (sameEndpoint(one.a, other.a) && sameEndpoint(one.b, other.b)) ||
    (sameEndpoint(one.a, other.b) && sameEndpoint(one.b, other.a))
  )
}
