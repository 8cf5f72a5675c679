import { dateTime, Hash, someText, uuid } from '@orvenix/model/fields'
import { ContributionBoards, EditableBoardFiles, ShareId, TeamRole } from '@orvenix/model/sharing'
import * as z from 'zod'
import { timestamp } from '../base/clock.ts'
import { Refusal } from '../base/refusal.ts'
import { type CloudDraft, type CloudFiles, cloudRecord } from './cloud.ts'

const TeamBoard = ContributionBoards.shape.boards.element.extend({
  /** Of the shared files, by which a project is recognised that holds just these. The schematic's is one with the rules. */
  digests: z.object({ pcb: Hash, schematic: Hash.optional() }).optional(),
  /** The page shows the owner's own version in place of the shared one. */
  isReplaced: z.boolean().optional(),
})
export type TeamBoard = z.infer<typeof TeamBoard>

/** The read-only page of a project. */
const SharedPage = z.object({
  /** Who knows it can see the page without signing in. Absent where only invited people can. */
  shareId: ShareId.optional(),
  publishedAt: dateTime,
  revision: someText,
})
export type SharedPage = z.infer<typeof SharedPage>

/** A project that an account shares with others. */
export const TeamProject = z.object({
  id: uuid,
  name: someText,
  /** What each account may do, by its subject. */
  roles: z.record(z.string(), TeamRole),
  boards: z.array(TeamBoard),
  /** The project of which it shows the boards, as "orvenix.json" names it. Shared samples that a new cloud begins with have none. */
  sourceId: z.string().optional(),
  /** Absent while the project isn't shared. */
  page: SharedPage.optional(),
  /** How often something of it has been published: no revision comes twice. */
  publications: z.int().default(0),
})
export type TeamProject = z.infer<typeof TeamProject>

export const TEAM_PROJECTS = cloudRecord(z.array(TeamProject))
export const TEAM_PROJECTS_PATH = 'team-projects.json'

/** Names this cloud in the copies of its boards. It has no port: that changes with every start. */
export const CLOUD_ORIGIN = 'http://127.0.0.1'

export const SharedDesign = EditableBoardFiles.safeExtend({
  /** The sheets below that of `schematic`, by their paths beside it. */
  sheets: z.record(z.string().endsWith('.kicad_sch'), z.string()).optional(),
  /** The rules of the board. With others, copies would be routed too close, and found in order. */
  rules: z.record(z.string().regex(/^board\.kicad_(?:pro|dru)$/), z.string()).optional(),
})
export type SharedDesign = z.infer<typeof SharedDesign>

export const BOARD_FILES = cloudRecord(SharedDesign)
/** Each published revision of a board is a file that never changes. */
export const boardFilesPath = (revision: string): string => `boards/${revision}.json`

export const readTeamProjects = async (files: CloudFiles): Promise<TeamProject[]> =>
  (await TEAM_PROJECTS.read(files, TEAM_PROJECTS_PATH)) ?? []

/** Puts the project into its place, or after the others. */
export async function writeTeamProject(draft: CloudDraft, project: TeamProject): Promise<void> {
  const all = await readTeamProjects(draft)
  const isNew = all.every(({ id }) => id !== project.id)
  const next = isNew ? [...all, project] : all.map((one) => (one.id === project.id ? project : one))
  TEAM_PROJECTS.write(draft, TEAM_PROJECTS_PATH, next)
}

/** Withdrawn projects are there for their owners only, who may share them again. */
const isOpen = ({ page, boards }: TeamProject) => page !== undefined || boards.some(({ revision }) => revision)

/** What the account may do in the project; undefined when it shall not even know of it. */
export function roleIn(project: TeamProject, subject: string): TeamRole | undefined {
  const role = Object.hasOwn(project.roles, subject) ? project.roles[subject] : undefined
  return role === 'owner' || isOpen(project) ? role : undefined
}

/**
 * The team project that shows this project's boards, the account's own before those of others. A sample is on every computer, so
 * that somebody else's is another project.
 */
export function teamProjectOf(
  all: TeamProject[],
  sourceId: string,
  subject: string,
  samples: ReadonlySet<string>,
): TeamProject | undefined {
  const reached = all.filter((project) => project.sourceId === sourceId && roleIn(project, subject))
  const own = reached.find((project) => roleIn(project, subject) === 'owner')
  return own ?? (samples.has(sourceId) ? undefined : reached[0])
}

/** The same after something of it has been published. */
export function republished(project: TeamProject): TeamProject {
  const publications = project.publications + 1
  const page = project.page && { ...project.page, publishedAt: timestamp(), revision: String(publications) }
  return { ...project, publications, page }
}

export const notShared = (): Refusal =>
  new Refusal(404, 'team_project_not_found', 'No such project is shared with this account.')
