/*
 * Lists the projects that accounts share in the cloud and copies their boards into projects of
 * this computer. Whatever is asked for goes through `#read`, which takes the cloud's present
 * state, and then through `roleIn`, which leaves out what the account may not know of. Reading can
 * also write: where a samples folder is given and the cloud has no samples yet, `#read` publishes
 * them and starts again. `#find` hands on the files from which the list was read, so that a
 * board's files come from the same view as its revision.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { KICAD_PROJECT_PATH, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type {
  ContributionBoards,
  ContributionReceipt,
  TeamRole,
  TeamProjects as TeamProjectList,
} from '@orvenix/model/sharing'
import { timestamp } from '../base/clock.ts'
import { Refusal } from '../base/refusal.ts'
import type { Projects } from '../projects/projects.ts'
import type { Project } from '../projects/project.ts'
import { acting, type Session } from './acting.ts'
import type { Cloud, CloudDraft, CloudFiles } from './cloud.ts'
import { ACCOUNTS } from './sign-in.ts'
import {
  BOARD_FILES,
  boardFilesPath,
  CLOUD_ORIGIN,
  notShared,
  readTeamProjects,
  roleIn,
  TEAM_PROJECTS,
  TEAM_PROJECTS_PATH,
  type TeamProject,
} from './team-project.ts'

/** What the sample accounts share at first: boards of the sample projects, by their folders. One isn't published yet. */
const SAMPLES: { name: string; roles: TeamRole[]; boards: Record<string, string | null> }[] = [
  {
    name: 'Weather station',
    roles: ['owner', 'contributor'],
    boards: {
      Controller: 'projects/Weather station/boards/controller',
      Sensor: 'projects/Weather station/boards/sensor',
      Display: null,
    },
  },
  {
    name: 'Weather sensor',
    roles: ['viewer', 'owner'],
    boards: { 'Weather sensor': 'catalog/orvenix/weather-sensor/project' },
  },
]

interface Given extends Session {
  cloud: Cloud
  /** The folder of the samples; a team begins without any. */
  samples: string | undefined
  /**
   * The projects of this computer: copies are created here, and their names must be free here.
   */
  projects: Projects
}

/** The projects that accounts share in the cloud. */
export class TeamProjects {
  readonly #core: Given

  constructor(core: Given) {
    this.#core = core
  }

  /** Those that the signed-in account can reach. */
  async list(): Promise<TeamProjectList> {
    const reached = await this.reached(acting(this.#core).account.subject)
    const projects = reached.map(({ project: { id, name, page, boards }, role }) => {
      // Times are compared as text, which works while all are written in one format. Boards that
      // aren't published count as '', below any time; if there are no others, the result is null.
      // The page's own time goes before this one.
      const latest = boards.map((board) => board.publishedAt ?? '').reduce((a, b) => (a > b ? a : b), '')
      return { id, name, role, publishedAt: page?.publishedAt ?? (latest || null) }
    })
    return { projects }
  }

  /**
   * Takes the subject from the caller and not from the session. Projects in which it has no role
   * are left out.
   */
  async reached(subject: string): Promise<{ project: TeamProject; role: TeamRole }[]> {
    return (await this.#read()).all.flatMap((project) => {
      const role = roleIn(project, subject)
      return role ? [{ project, role }] : []
    })
  }

  async boards(projectId: string): Promise<ContributionBoards> {
    const { role, project } = await this.#find(projectId)
    return { role, boards: project.boards }
  }

  /** Makes a project of its own of the latest revision, which knows where it comes from. */
  async copyBoard(projectId: string, boardId: string): Promise<Project> {
    // The checks go from the project to the board to its files, so a viewer is refused before
    // hearing whether the board exists.
    const { role, project, files } = await this.#find(projectId)
    if (role === 'viewer') throw new Refusal(403, 'view_only', 'You can view this project, but not edit its boards.')
    const board = project.boards.find(({ id }) => id === boardId)
    if (!board) throw new Refusal(404, 'board_not_found', 'The shared project has no such board.')
    const { name, revision } = board
    if (!revision) throw new Refusal(409, 'not_published', `The files of “${name}” aren’t shared yet.`)
    const design = await BOARD_FILES.read(files, boardFilesPath(revision))
    if (!design) throw new Refusal(404, 'board_not_found', `The files of “${name}” are missing.`)
    // Names the exact revision. Its file never changes, so the copy can be compared with its
    // origin even after the board is published anew.
    const source: ContributionReceipt = { apiOrigin: CLOUD_ORIGIN, projectId, boardId, revision }
    return this.#core.projects.create({ name: await this.#freeName(projectName(name)) }, async (_project, writer) => {
      await writer.write(PCB_PATH, design.pcb)
      if (design.schematic !== undefined) await writer.write(SCHEMATIC_PATH, design.schematic)
      // Sheets end in `.kicad_sch` and rules in `.kicad_pro` or `.kicad_dru`, so neither can
      // replace the other when they are merged. Where one of them is absent, nothing is added.
      for (const [path, file] of Object.entries({ ...design.sheets, ...design.rules })) await writer.write(path, file)
      return { contributionSource: source, contributions: { main: source } }
    })
  }

  /** Its original may be on the list under the same name, from a folder of its own. */
  async #freeName(name: string): Promise<string> {
    const taken = new Set((await this.#core.projects.list()).map((project) => project.name))
    let free = name
    // Counting starts at 2: with "Sensor" and "Sensor 2" taken, the result is "Sensor 3".
    for (let number = 2; taken.has(free); number++) free = `${name} ${number}`
    return free
  }

  /**
   * An unknown project and one without a role for the account end in the same refusal, so the
   * answer doesn't tell that a project exists.
   */
  async #find(projectId: string): Promise<{ project: TeamProject; role: TeamRole; files: CloudFiles }> {
    const { subject } = acting(this.#core).account
    const { all, files } = await this.#read()
    const project = all.find(({ id }) => id === projectId)
    const role = project && roleIn(project, subject)
    if (role) return { project, role, files }
    throw notShared()
  }

  async #read(): Promise<{ all: TeamProject[]; files: CloudFiles }> {
    const { cloud, samples } = this.#core
    // Fails if the cloud can't be reached, where `files` would give the last known state.
    const files = await cloud.filesNow()
    const known = await readTeamProjects(files)
    if (samples === undefined || !existsSync(samples) || known.some(isSample)) return { all: known, files }
    await cloud.change('Share the samples', async (draft) => {
      const before = await readTeamProjects(draft)
      // Looks again inside the change, because another member may have shared the samples since
      // the first look, and an edit that came too late is repeated. Returning without a write
      // leaves nothing to commit.
      if (before.some(isSample)) return
      const projects = await Promise.all(SAMPLES.map((sample) => publishSample(draft, samples, sample)))
      TEAM_PROJECTS.write(draft, TEAM_PROJECTS_PATH, [...projects, ...before])
    })
    // `files` still shows the state before the change. The second round finds the samples and ends
    // there.
    return this.#read()
  }
}

/** A board's name as a project can have it: others have written it, and it also names a folder. */
const projectName = (name: string) =>
  name
    .replaceAll(/\p{Cc}+/gu, ' ')
    .trim()
    .slice(0, 80) || 'Shared board'

/**
 * `publishSample` sets no `sourceId`, and this absence is what keeps the samples from being shared
 * twice.
 */
const isSample = ({ sourceId }: TeamProject) => sourceId === undefined

async function publishSample(
  draft: CloudDraft,
  samples: string,
  { name, roles, boards }: (typeof SAMPLES)[number],
): Promise<TeamProject> {
  // Roles belong to accounts by position: `['viewer', 'owner']` makes the second account the
  // owner.
  const owner = ACCOUNTS[roles.indexOf('owner')]
  const published = Object.entries(boards).map(async ([board, folder]) => {
    // A board without a folder gets no revision, and so neither a time nor a publisher.
    const revision = folder && (await publish(draft, join(samples, folder)))
    // The id follows from the name, so "Weather sensor" is asked for as `weather-sensor`. Two
    // boards of a project must not come to the same id.
    return {
      id: board.toLowerCase().replaceAll(' ', '-'),
      name: board,
      revision: revision || null,
      publishedAt: revision ? timestamp() : null,
      publishedBy: (revision && owner?.displayName) || null,
    }
  })
  // Accounts beyond the end of the list of roles become viewers.
  const members = ACCOUNTS.map(({ subject }, index) => [subject, roles[index] ?? 'viewer'] as const)
  return {
    id: randomUUID(),
    name,
    roles: Object.fromEntries(members),
    boards: await Promise.all(published),
    publications: 0,
  }
}

/** Keeps the board's files as a new revision. */
async function publish(draft: CloudDraft, folder: string): Promise<string> {
  // All three files must exist: a failed read rejects the whole edit before anything of this board
  // is written. The defaults are only there for the types.
  const [pcb = '', schematic, rules = ''] = await Promise.all(
    [PCB_PATH, SCHEMATIC_PATH, KICAD_PROJECT_PATH].map((path) => readFile(join(folder, path), 'utf8')),
  )
  // A new name each time, so no earlier revision is overwritten.
  const revision = randomUUID()
  BOARD_FILES.write(draft, boardFilesPath(revision), { pcb, schematic, rules: { [KICAD_PROJECT_PATH]: rules } })
  return revision
}
