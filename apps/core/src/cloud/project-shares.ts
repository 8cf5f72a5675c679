/*
 * Publishes a project's boards as a read-only page, withdraws it, assigns roles and opens pages
 * for their viewers. Changes find the shared project in the draft, so that ownership and other
 * people's publications are judged by the state on which the change is saved. Boards are drawn and
 * local files read before that, because `edit` may be asked again. Pages are opened from the files
 * as they are now, so that a withdrawn link or role counts at once.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import type { ProjectManifest } from '@orvenix/model/projects'
import type { ProjectShareState, SharedProjectStatus } from '@orvenix/model/sharing'
import { timestamp } from '../base/clock.ts'
import { notYet, Refusal } from '../base/refusal.ts'
import type { Project } from '../projects/project.ts'
import type { Projects } from '../projects/projects.ts'
import { acting, type Session } from './acting.ts'
import type { Cloud, CloudDraft, CloudFiles } from './cloud.ts'
import { baseRevision, type LocalBoard, localBoards } from './local-boards.ts'
import { loadBoards, type PublishedPage, publishBoard, readPage, writePage } from './shared-page.ts'
import { type ShownProject, showProject } from './shown-project.ts'
import {
  boardFilesPath,
  notShared,
  readTeamProjects,
  republished,
  roleIn,
  type SharedPage,
  type TeamBoard,
  type TeamProject,
  teamProjectOf,
  writeTeamProject,
} from './team-project.ts'

/**
 * "restricted" is for invited accounts, "unlisted" for anybody with the link.
 */
type Visibility = 'restricted' | 'unlisted'

interface Invitation {
  projectId: string
  /** The account that invites. */
  by: string
  subject: string
  role: 'viewer' | 'contributor' | undefined
}

/**
 * Carries the files in which the page was found, so that its boards are loaded from the same
 * state.
 */
export interface OpenPage extends SharedPage {
  team: TeamProject
  content: PublishedPage
  files: CloudFiles
}

interface Given extends Session {
  cloud: Cloud
  projects: Projects
  /** The ids of the sample projects. */
  samples: () => Promise<ReadonlySet<string>>
}

/** The read-only pages of this computer's projects, and those that others have published. */
export class ProjectShares {
  readonly #core: Given

  constructor(core: Given) {
    this.#core = core
  }

  /** Who can view the project's page. */
  async state(project: Project): Promise<ProjectShareState> {
    const { subject } = acting(this.#core).account
    return stateOf(
      teamProjectOf(
        await readTeamProjects(await this.#core.cloud.files()),
        project.id,
        subject,
        await this.#core.samples(),
      ),
    )
  }

  /** What publishing would show. Nothing leaves this computer. */
  async preview(project: Project): Promise<ShownProject> {
    const { name } = await this.#core.projects.manifest(project)
    return { name, capturedAt: timestamp(), boards: await showProject(project, name) }
  }

  /**
   * Publishes the project as it is saved. Without a `visibility` it stays open to those who could see it before. What others have
   * published since stays on the page where only its viewers change, and else goes once that `replacesNewer`.
   */
  async publish(project: Project, visibility?: Visibility, replacesNewer = false): Promise<ProjectShareState> {
    const { subject } = acting(this.#core).account
    const manifest = await this.#core.projects.manifest(project)
    if (manifest.contributionSource) {
      throw notYet('is_copy', 'This is a copy of a shared board. Publish an update of that board instead.')
    }
    // Longer names are cut to 120 UTF-16 units; this also goes into the title of the change.
    const name = manifest.name.slice(0, 120)
    const [shown, local] = await Promise.all([showProject(project, name), localBoards(project, manifest)])
    return this.#core.cloud.change(`Publish ${name}`, async (draft) => {
      const before = teamProjectOf(await readTeamProjects(draft), project.id, subject, await this.#core.samples())
      // Lets a project pass that isn't shared yet: there is no owner to ask.
      refuseOthers(before, subject)
      // An update can't reopen a page that was withdrawn in the meantime; that takes an explicit
      // choice of viewers.
      if (!visibility && !before?.page) {
        throw notYet('not_shared', 'This project isn’t shared any more. Choose who can view it.')
      }
      const team = before ?? newTeamProject(project, name, subject)
      // What happens to these depends on the call. With a `visibility` they stay on the page as
      // others published them. Without one, the change is refused unless `replacesNewer` is set,
      // and then the project's own version takes their place.
      const newer = boardsOfOthers(team, local, manifest)
      const isOwn = ({ id }: { id: string }) => shown.some(({ state }) => state.id === id)
      if (!visibility && !replacesNewer && newer.length > 0) throw showsOthers(newer, isOwn)
      const isNewer = (boardId: string) => newer.some(({ id }) => id === boardId)
      const earlier = visibility ? ((await readPage(draft, team.id))?.boards ?? []) : []
      const kept = earlier.filter(({ state }) => isNewer(state.id))
      // The project's order comes first, with kept versions in the place of its own, then kept
      // boards that it lacks. Say the project has A and B, and others have published B and C
      // since. A change of viewers gives own A, their B and their C; an update with
      // `replacesNewer` gives own A and own B, and C goes.
      const boards = [
        ...shown.map(
          (board) => kept.find(({ state }) => state.id === board.state.id) ?? publishBoard(draft, team.id, board),
        ),
        ...kept.filter(({ state }) => !isOwn(state)),
      ]
      await writePage(draft, team.id, { name, capturedAt: timestamp(), boards })
      // Entries of boards that stay keep their revision, so replacing what the page shows leaves
      // the design files of others available. `isReplaced` notes this split, and `boardsOfOthers`
      // then doesn't ask about the same board again.
      const next = republished({
        ...team,
        name,
        boards: boards.map(({ state }) => ({
          ...(boardIn(team, state.id) ?? NOT_EDITABLE),
          id: state.id,
          name: state.name,
          ...(!visibility && isNewer(state.id) && { isReplaced: true }),
        })),
        page: { shareId: shareIdFor(team.page, visibility), publishedAt: timestamp(), revision: '' },
      })
      await writeTeamProject(draft, next)
      // Needs both lists: a revision that stands in `team` but no longer in `next` loses its
      // files.
      removeBoardFiles(draft, team, next)
      return stateOf(next)
    })
  }

  /** Ends all access of others: to the page and the design files. What the project lacks goes once that `replacesNewer`. */
  async withdraw(project: Project, replacesNewer = false): Promise<ProjectShareState> {
    const { subject } = acting(this.#core).account
    const { name, contributions } = await this.#core.projects.manifest(project)
    const samples = await this.#core.samples()
    // A revision with a receipt in the project is one that the owner has published or taken over,
    // so deleting it loses nothing unknown to him. Here the receipt alone counts, not equal files.
    const mayGo = ({ id, revision }: TeamBoard) => replacesNewer || revision === contributions?.[id]?.revision
    return this.#close(name, subject, (all) => teamProjectOf(all, project.id, subject, samples), mayGo)
  }

  /** The same for an owner whose files of the project may be gone. */
  close = ({ id, name }: TeamProject, by: string): Promise<ProjectShareState> =>
    this.#close(name, by, (all) => all.find((team) => team.id === id))

  /**
   * Shared by `withdraw` and `close`. `find` is asked again with each draft. By default all boards
   * may go, since `close` has no local receipts to compare with.
   */
  #close(
    name: string,
    by: string,
    find: (all: TeamProject[]) => TeamProject | undefined,
    mayGo = (_board: TeamBoard) => true,
  ): Promise<ProjectShareState> {
    return this.#core.cloud.change(`Stop sharing ${name}`, async (draft) => {
      const before = find(await readTeamProjects(draft))
      refuseOthers(before, by)
      // Nothing is shared, so nothing is written, and the answer is "private".
      if (!before) return stateOf(before)
      // Boards without a revision have no design files that could be lost.
      const newer = before.boards.filter((board) => board.revision && !mayGo(board))
      if (newer.length > 0) throw deletesOthers(newer)
      // Id and roles are passed on as they were. Without a page `open` shows nothing, whatever the
      // role.
      const next = { ...before, page: undefined, boards: [] }
      await writeTeamProject(draft, next)
      await writePage(draft, before.id, undefined)
      removeBoardFiles(draft, before, next)
      return stateOf(next)
    })
  }

  /** Says what somebody may do in a shared project; without a role he is shut out. Only the owner can. */
  invite({ projectId, by, subject, role }: Invitation): Promise<void> {
    return this.#core.cloud.change(role ? `Invite a ${role}` : 'Shut somebody out', async (draft) => {
      const team = (await readTeamProjects(draft)).find(({ id }) => id === projectId)
      // Somebody without a role gets the same answer as for an unknown project. One with a lesser
      // role is told that only the owner can do this.
      if (!team || !roleIn(team, by)) throw notShared()
      refuseOthers(team, by)
      // Also keeps owners from shutting themselves out, which would leave the project without
      // anybody to manage it.
      if (roleIn(team, subject) === 'owner')
        throw new Refusal(409, 'is_owner', 'This is the owner, whose rights stay as they are.')
      // Taking the old role out first covers both cases: a new role replaces it, and none leaves
      // the account out.
      const { [subject]: _before, ...others } = team.roles
      await writeTeamProject(draft, { ...team, roles: role ? { ...others, [subject]: role } : others })
    })
  }

  /** What anybody who has the link may see. */
  async shared(shareId: string): Promise<{ status: SharedProjectStatus; shown: ShownProject }> {
    const { files, team, content, publishedAt, revision } = await this.open({ shareId })
    const boards = await loadBoards(files, team.id, content.boards)
    return { status: { shareId, publishedAt, revision }, shown: { ...content, boards } }
  }

  /**
   * Goes through `open` and so fails for a closed link, but doesn't load the boards.
   */
  async status(shareId: string): Promise<SharedProjectStatus> {
    const { publishedAt, revision } = await this.open({ shareId })
    return { shareId, publishedAt, revision }
  }

  /** A published page, for whoever has its link or is invited. */
  async open(by: { shareId: string } | { projectId: string; subjects: string[] }): Promise<OpenPage> {
    const files = await this.#core.cloud.filesNow()
    // A restricted page has no `shareId`, so no link can match it. By project, one subject with a
    // role is enough.
    const team = (await readTeamProjects(files)).find((one) =>
      'shareId' in by
        ? one.page?.shareId === by.shareId
        : one.id === by.projectId && by.subjects.some((subject) => roleIn(one, subject)),
    )
    const content = team?.page && (await readPage(files, team.id))
    // The same answer for an unknown link, a missing role and a withdrawn page.
    if (!content) throw noPage()
    // `content` is only there where `team.page` is, so the assertion holds.
    return { ...team.page!, team, content, files }
  }

  /** The project whose owner wants to see who can view it. */
  async owned(by: ({ shareId: string } | { projectId: string }) & { subject: string }): Promise<TeamProject> {
    const team = (await readTeamProjects(await this.#core.cloud.filesNow())).find((one) =>
      'shareId' in by ? one.page?.shareId === by.shareId : one.id === by.projectId,
    )
    // Others are told the same as for a page that doesn't exist.
    if (!team || roleIn(team, by.subject) !== 'owner') throw noPage()
    return team
  }
}

const noPage = () => new Refusal(404, 'share_not_found', 'There is no shared project under this address.')

/**
 * For boards that the page shows while no design files of them are shared.
 */
const NOT_EDITABLE = { revision: null, publishedAt: null, publishedBy: null }

const boardIn = (team: TeamProject, boardId: string) => team.boards.find(({ id }) => id === boardId)

const newTeamProject = ({ id: sourceId }: Project, name: string, owner: string): TeamProject => ({
  id: randomUUID(),
  name,
  roles: { [owner]: 'owner' },
  boards: [],
  sourceId,
  publications: 0,
})

/**
 * The boards as the page shows them, where somebody else has made them so since; also those that the project no longer has, for
 * with them their design files would go.
 */
const boardsOfOthers = (team: TeamProject, local: LocalBoard[], { contributions }: ProjectManifest): TeamBoard[] =>
  team.boards.filter((shared) => {
    const own = local.find(({ sourceId }) => sourceId === shared.id)
    // Without a revision nobody has published design files. Where `isReplaced` is set, the owner
    // has already put his version on the page, but this counts only while the project still has
    // the board: without it, the design files would go too.
    if (!shared.revision || (own && shared.isReplaced)) return false
    // A board that the project lacks has no digests, so its receipt decides: a receipt for A with
    // B shared counts as somebody else's, one for B doesn't.
    return baseRevision(own ?? { receipt: contributions?.[shared.id] }, shared) !== shared.revision
  })

const by = ({ publishedBy }: TeamBoard) => publishedBy ?? 'somebody else'

export const asPublished = (board: TeamBoard) => `“${board.name}” as ${by(board)} has published it`

const deletesOthers = (boards: TeamBoard[]): Refusal =>
  notYet(
    'shows_others',
    `Your project doesn’t have ${boards.map(asPublished).join(', and ')}. This would be deleted. To keep it, get the latest copy under “Manage files” first.`,
  )

/**
 * Separates boards whose version on the page would be replaced from those that would be deleted
 * altogether. The first kind is told first, in one sentence for all.
 */
function showsOthers(boards: TeamBoard[], isOwn: (board: TeamBoard) => boolean): Refusal {
  const versions = boards.filter(isOwn).map(asPublished)
  const messages = boards
    .filter((board) => !isOwn(board))
    .map(
      (board) => `Your project no longer has “${board.name}”: what ${by(board)} has published of it would be deleted.`,
    )
  if (versions.length > 0) {
    messages.unshift(
      `The page shows ${versions.join(', and ')}. Your own version would take its place there. The design files that others have published stay available.`,
    )
  }
  return notYet('shows_others', messages.join(' '))
}

function refuseOthers(team: TeamProject | undefined, subject: string): void {
  // An undefined project passes, so callers have to deal with it themselves.
  if (!team || roleIn(team, subject) === 'owner') return
  throw new Refusal(403, 'not_owner', 'Only the owner of this shared project can change who sees it.')
}

/** A link that has been closed never opens again. */
function shareIdFor(page: SharedPage | undefined, visibility: Visibility | undefined): string | undefined {
  if (visibility === 'restricted') return undefined
  // An open link is kept. After "restricted" none is left, so "unlisted" makes a new one: 24
  // random bytes, 32 characters in base64url. An update without a `visibility` makes none and
  // leaves a restricted page restricted.
  return page?.shareId ?? (visibility && randomBytes(24).toString('base64url'))
}

/** Takes away the design files of boards that are not shared any more. */
function removeBoardFiles(draft: CloudDraft, before: TeamProject, after: TeamProject): void {
  // Compared by revision, not by board: an entry that stays under the same revision keeps its
  // files.
  const kept = new Set(after.boards.map(({ revision }) => revision))
  for (const { revision } of before.boards) if (revision && !kept.has(revision)) draft.remove(boardFilesPath(revision))
}

function stateOf(team: TeamProject | undefined): ProjectShareState {
  // Roles or boards alone don't count as shared: the page decides.
  if (!team?.page) return { visibility: 'private' }
  const { shareId, publishedAt, revision } = team.page
  // A restricted page is addressed by its project's id, as it has no link.
  return shareId
    ? { visibility: 'unlisted', shareId, publishedAt, revision }
    : { visibility: 'restricted', projectId: team.id, publishedAt, revision }
}
