/*
 * Compares the boards of a project on this computer with those of the shared project it belongs
 * to, and publishes their design files there. Each public method first resolves a tie: the shared
 * project, the account's role in it and a lookup from a local board to its shared one. Receipts in
 * the project's manifest note which shared revision a board is based on, and so decide whether
 * publishing would override somebody else's version. A publication is one change of the cloud, and
 * its receipt is saved in the project only after that change has succeeded.
 */
import { randomUUID } from 'node:crypto'
import { sha256 } from '@orvenix/common/node/sha256'
import type { LocalContributionState } from '@orvenix/model/core-answers'
import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { ProjectManifest } from '@orvenix/model/projects'
import type { ContributionReceipt, TeamRole } from '@orvenix/model/sharing'
import { timestamp } from '../base/clock.ts'
import { notYet, Refusal } from '../base/refusal.ts'
import type { Project } from '../projects/project.ts'
import type { Projects } from '../projects/projects.ts'
import { acting, type Session } from './acting.ts'
import type { Cloud, CloudFiles } from './cloud.ts'
import { baseRevision, digestOfAll, type LocalBoard, localBoards } from './local-boards.ts'
import { publishBoard, readPage, writePage } from './shared-page.ts'
import { showProject } from './shown-project.ts'
import {
  BOARD_FILES,
  boardFilesPath,
  CLOUD_ORIGIN,
  notShared,
  readTeamProjects,
  republished,
  roleIn,
  SharedDesign,
  type TeamBoard,
  type TeamProject,
  teamProjectOf,
  writeTeamProject,
} from './team-project.ts'

interface Given extends Session {
  cloud: Cloud
  projects: Projects
  /** The ids of the sample projects. */
  samples: () => Promise<ReadonlySet<string>>
}

/** How a project on this computer stands to the one that is shared. */
interface Tie {
  team: TeamProject
  role: TeamRole
  /**
   * For the owner of the original, a board that the shared project doesn't list yet comes back
   * with a null revision, not as undefined.
   */
  sharedOf: (board: LocalBoard) => TeamBoard | undefined
}

/** The boards whose design files a project shares, and those of which it is a copy. */
export class Contributions {
  readonly #core: Given

  constructor(core: Given) {
    this.#core = core
  }

  /**
   * Works on the files as they were a moment ago. An answer with `canPublish` is therefore no
   * promise: `publish` checks again within its change.
   */
  async state(project: Project): Promise<LocalContributionState> {
    const { manifest, boards } = await this.#look(project)
    const { team, role, sharedOf } = await this.#tie(project, manifest, await this.#core.cloud.files())
    const rows = boards.map((board) => {
      const shared = sharedOf(board)
      return {
        sourceId: board.sourceId,
        id: shared?.id ?? board.sourceId,
        name: shared?.name ?? board.name,
        revision: shared?.revision ?? null,
        baseRevision: baseRevision(board, shared),
        publishedAt: shared?.publishedAt,
        publishedBy: shared?.publishedBy,
        canPublish: refusalOf(role, board, shared) === undefined,
        available: board.pcbPath !== undefined,
      }
    })
    return { projectId: team.id, role, boards: rows }
  }

  /**
   * Notes which boards have become the shared ones, such as by copying somebody's update into the project: what is edited from
   * then on is based on it.
   */
  async noteTakenOver(project: Project): Promise<void> {
    const manifest = await this.#core.projects.manifest(project)
    const { team, sharedOf } = await this.#tie(project, manifest, await this.#core.cloud.files())
    // Revisions from all receipts, whichever board they belong to: the test below is only a cheap
    // way to skip reading the boards.
    const known = new Set(Object.values(manifest.contributions ?? {}).map(({ revision }) => revision))
    // Windows have this done every few seconds, and reading all boards takes its time.
    if (team.boards.every(({ revision }) => revision === null || known.has(revision))) return
    // `baseRevision` gives the shared revision once the local files equal the shared ones, else
    // that of the receipt. With a receipt for A and B shared, files equal to B's give B, which
    // differs from A, so a receipt for B is noted. Files that are still edited from A give A, and
    // nothing is saved.
    const receipts = (await localBoards(project, manifest)).flatMap((board) => {
      const shared = sharedOf(board)
      const revision = baseRevision(board, shared)
      const isNew = revision !== null && revision !== board.receipt?.revision
      return shared && isNew ? [[board.sourceId, receiptFor(team, shared, revision)] as const] : []
    })
    if (receipts.length > 0) await this.#keep(project, Object.fromEntries(receipts))
  }

  /** Shares the board's design files as they are saved, unless somebody has published others since they were taken from there. */
  async publish(project: Project, sourceId: string): Promise<void> {
    const { account } = acting(this.#core)
    // Everything local is read before the change starts, because `edit` may be asked again and may
    // do nothing but look at the cloud's files and write.
    const { manifest, boards } = await this.#look(project)
    const saved = boards.find((board) => board.sourceId === sourceId)
    if (!saved) throw new Refusal(404, 'board_not_found', 'This project has no such board.')
    /** Who may do it can change until it is done, so this is asked twice. */
    const check = async (files: CloudFiles, board: LocalBoard) => {
      const { team, role, sharedOf } = await this.#tie(project, manifest, files)
      const shared = sharedOf(board)
      const refusal = refusalOf(role, board, shared)
      if (refusal) throw refusal
      // `refusalOf` has refused a missing shared board already; this tells the type checker that
      // there is one from here on.
      if (!shared) throw noSuchBoard()
      return { team, shared }
    }
    // Spares reading the design and drawing the board where publishing is refused anyway. The
    // check that counts is the one within the change.
    await check(await this.#core.cloud.files(), saved)
    const design = await readDesign(project, saved)
    const [shown] = await showProject(project, manifest.name, (id) => id === sourceId)
    if (!shown) throw noSuchBoard()

    const receipt = await this.#core.cloud.change(`Publish the board ${saved.name}`, async (draft) => {
      // The digests are those of the texts just read, not of the earlier look: the files may have
      // been saved again in between, and the base must be judged by what is really published.
      const { team, shared } = await check(draft, { ...saved, digests: digestsOf(design) })
      // Copies that an older version of the application has made came without rules.
      const before =
        shared.revision && !design.rules && (await BOARD_FILES.read(draft, boardFilesPath(shared.revision)))
      // The rules of the last revision are carried over, and the new digests include them. A local
      // copy without rules then no longer equals the shared files, so its receipt alone shows that
      // it is up to date.
      const files = before ? { ...design, rules: before.rules } : design
      // Made within `edit`, so each attempt has its own. The receipt comes from the attempt that
      // was saved.
      const revision = randomUUID()
      BOARD_FILES.write(draft, boardFilesPath(revision), files)
      const { displayName = account.subject } = account
      const published = { publishedAt: timestamp(), publishedBy: displayName }
      // `isReplaced` is cleared because the page, where there is one, gets this same version
      // below.
      const next = { ...shared, revision, digests: digestsOf(files), ...published, isReplaced: undefined }
      const page = await readPage(draft, team.id)
      // Only this board changes on the page. It takes the shared id and name, since those in a
      // copy may differ.
      if (page) {
        const state = { ...shown.state, id: shared.id, name: shared.name }
        const board = publishBoard(draft, team.id, { ...shown, state })
        const all = replaced(page.boards, (one) => one.state.id === shared.id, board)
        await writePage(draft, team.id, { ...page, capturedAt: timestamp(), boards: all })
      }
      // An owner's board that wasn't listed before is found by no id here, so it goes to the end.
      const all = replaced(team.boards, ({ id }) => id === shared.id, next)
      await writeTeamProject(draft, republished({ ...team, boards: all }))
      // Goes in the same change that puts the new revision into the project, so no saved state
      // names files that have been removed.
      if (shared.revision) draft.remove(boardFilesPath(shared.revision))
      return receiptFor(team, shared, revision)
    })
    // If this fails, the publication stands without a receipt. `noteTakenOver` can still add it
    // while the local files equal the shared ones.
    await this.#keep(project, { [sourceId]: receipt })
  }

  /**
   * Merges into the receipts that the manifest holds at that moment, so those of other boards
   * stay.
   */
  #keep(project: Project, receipts: Record<string, ContributionReceipt>): Promise<void> {
    return this.#core.projects.update(project, ({ contributions }) => ({
      contributions: { ...contributions, ...receipts },
    }))
  }

  async #look(project: Project) {
    const manifest = await this.#core.projects.manifest(project)
    return { manifest, boards: await localBoards(project, manifest) }
  }

  /**
   * A copy names its shared project in the manifest; an original is looked up by its own id and
   * the account. Only the original needs a page here: for a copy, a role in the shared project is
   * enough.
   */
  async #tie(project: Project, { contributionSource }: ProjectManifest, files: CloudFiles): Promise<Tie> {
    const { subject } = acting(this.#core).account
    const all = await readTeamProjects(files)
    const team = contributionSource
      ? all.find(({ id }) => id === contributionSource.projectId)
      : teamProjectOf(all, project.id, subject, await this.#core.samples())
    const role = team && roleIn(team, subject)
    if (!contributionSource && !team?.page) {
      throw notYet('not_shared', 'Share the project first. Then its boards can be opened to contributors.')
    }
    if (!team || !role) throw notShared()
    // In a copy, the receipt links a board to the shared one. Without a receipt, or with one from
    // another project, the board has no counterpart, even if the names are alike.
    const sharedOf = ({ sourceId, name, receipt }: LocalBoard) => {
      if (contributionSource) {
        return team.boards.find(({ id }) => receipt?.projectId === team.id && id === receipt.boardId)
      }
      const added = { id: sourceId, name, revision: null, publishedAt: null, publishedBy: null } // since the last publication
      return team.boards.find(({ id }) => id === sourceId) ?? (role === 'owner' ? added : undefined)
    }
    return { team, role, sharedOf }
  }
}

const receiptFor = (team: TeamProject, { id: boardId }: TeamBoard, revision: string): ContributionReceipt => ({
  apiOrigin: CLOUD_ORIGIN,
  projectId: team.id,
  boardId,
  revision,
})

/** The list with this one in the place of the old one, or at its end. */
function replaced<T>(all: T[], isOld: (one: T) => boolean, next: T): T[] {
  // With b as the old one, [a, b] and c give [a, c]; with no old one they give [a, b, c].
  return all.some(isOld) ? all.map((one) => (isOld(one) ? next : one)) : [...all, next]
}

const noSuchBoard = () => new Refusal(404, 'board_not_found', 'The shared project has no such board any more.')

/** Why this account can't publish the board now. */
function refusalOf(role: TeamRole, board: LocalBoard, shared: TeamBoard | undefined): Refusal | undefined {
  // The order matters: role and local files come first, then whether there is a shared board. A
  // board without a revision has nothing to be newer than, so its owner may publish it for the
  // first time.
  const { name } = board
  if (role === 'viewer') return new Refusal(403, 'view_only', 'You can view this project, but not edit its boards.')
  if (!board.pcbPath) return notYet('no_design_files', `There are no design files of “${name}” to share.`)
  if (!shared) return noSuchBoard()
  if (!shared.revision) {
    return role === 'owner' ? undefined : notYet('not_published', `The owner doesn’t share the files of “${name}”.`)
  }
  // With B shared, a receipt for B lets edited files through, while a receipt for A is refused
  // unless the files equal B's.
  if (baseRevision(board, shared) === shared.revision) return undefined
  const who = shared.publishedBy ?? 'Somebody'
  const message = `${who} has published another version of “${name}”. Get the latest copy and take your changes over to it: your files are kept.`
  return notYet('newer_version', message)
}

async function readDesign(project: Project, { name, pcbPath = '', besidePaths }: LocalBoard): Promise<SharedDesign> {
  const [pcb, ...beside] = await Promise.all([pcbPath, ...besidePaths].map((path) => project.read(path)))
  // For "hw/main/x.kicad_pcb" this is "hw/main/", 8 characters, so "hw/main/sub/a.kicad_sch"
  // becomes "sub/a.kicad_sch". For a board at the top it is empty, as -1 + 1 is 0. The paths are
  // cut by length alone, so they must lie in this folder.
  const folder = pcbPath.slice(0, pcbPath.lastIndexOf('/') + 1)
  const texts = new Map(besidePaths.map((path, index) => [path.slice(folder.length), beside[index]!.toString()]))
  const schematic = texts.get(SCHEMATIC_PATH)
  // Else the main schematic would be among the sheets a second time.
  texts.delete(SCHEMATIC_PATH)
  const all = (ending: RegExp) => {
    const found = [...texts].filter(([path]) => ending.test(path))
    return found.length > 0 ? Object.fromEntries(found) : undefined
  }
  const { data: files, error } = SharedDesign.safeParse({
    pcb: pcb!.toString(),
    schematic,
    sheets: all(/\.kicad_sch$/),
    rules: all(/\.kicad_(?:pro|dru)$/),
  })
  if (!files) {
    // Above 5,242,880 bytes for all files together, any failure is put down to the size; below
    // that, the schema's first message is shown.
    const isTooLarge = [pcb!, ...beside].reduce((sum, file) => sum + file.length, 0) > LARGE
    const reason = isTooLarge ? 'they are too large' : (error.issues[0]?.message ?? 'they are damaged')
    throw notYet('not_shareable', `The design files of “${name}” can’t be shared: ${reason}.`)
  }
  return files
}

/** As `localBoards` finds them where the same files are saved. */
function digestsOf({ pcb, schematic, sheets, rules }: SharedDesign): TeamBoard['digests'] {
  // The order counts, as `digestOfAll` hashes the joined list: schematic, sheets, rules. A single
  // file keeps its own digest, and with none the result is undefined.
  const beside = [...(schematic === undefined ? [] : [schematic]), ...Object.values({ ...sheets, ...rules })]
  return { pcb: sha256(pcb), schematic: digestOfAll(beside.map((text) => sha256(text))) }
}

/** In bytes. Only files above it can be refused for their size. */
const LARGE = 5 * 2 ** 20
