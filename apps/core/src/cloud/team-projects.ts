import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { someText, uuid } from '@orvenix/model/fields'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import {
  ContributionBoards,
  type ContributionReceipt,
  EditableBoardFiles,
  TeamRole,
  type TeamProjects as TeamProjectList,
} from '@orvenix/model/sharing'
import * as z from 'zod'
import { timestamp } from '../base/clock.ts'
import type { Projects } from '../projects/projects.ts'
import type { Project } from '../projects/project.ts'
import { Refusal } from '../base/refusal.ts'
import { acting, type Session } from './acting.ts'
import { type Cloud, type CloudDraft, cloudRecord } from './cloud.ts'
import { ACCOUNTS } from './sign-in.ts'

const TeamProject = z.object({
  id: uuid,
  name: someText,
  /** What each account may do, by its subject. */
  roles: z.record(z.string(), TeamRole),
  boards: ContributionBoards.shape.boards,
})
type TeamProject = z.infer<typeof TeamProject>

/** Names this cloud in the copies of its boards. It has no port: that changes with every start. */
const CLOUD_ORIGIN = 'http://127.0.0.1'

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
  projects: Projects
}

const PROJECTS = cloudRecord(z.array(TeamProject))
const PATH = 'team-projects.json'
const BOARD_FILES = cloudRecord(EditableBoardFiles)
const pathOf = (revision: string) => `boards/${revision}.json`

/** The projects that accounts share in the cloud. Each published revision of a board is a file that never changes. */
export class TeamProjects {
  readonly #core: Given

  constructor(core: Given) {
    this.#core = core
  }

  /** Those that the signed-in account can reach. */
  async list(): Promise<TeamProjectList> {
    const { subject } = acting(this.#core).account
    const projects = (await this.#all()).flatMap(({ id, name, roles, boards }) => {
      const publishedAt = boards.map((board) => board.publishedAt ?? '').reduce((a, b) => (a > b ? a : b), '')
      return roles[subject] ? [{ id, name, role: roles[subject], publishedAt: publishedAt || null }] : []
    })
    return { projects }
  }

  async boards(projectId: string): Promise<ContributionBoards> {
    const { role, boards } = await this.#find(projectId)
    return { role, boards }
  }

  /** Makes a project of its own of the latest revision, which knows where it comes from. */
  async copyBoard(projectId: string, boardId: string): Promise<Project> {
    const { role, boards } = await this.#find(projectId)
    if (role === 'viewer') throw new Refusal(403, 'view_only', 'You can view this project, but not edit its boards.')
    const board = boards.find(({ id }) => id === boardId)
    if (!board) throw new Refusal(404, 'board_not_found', 'The shared project has no such board.')
    const { name, revision } = board
    if (!revision) throw new Refusal(409, 'not_published', `The files of "${name}" aren’t shared yet.`)
    const files = await BOARD_FILES.read(await this.#core.cloud.files(), pathOf(revision))
    if (!files) throw new Refusal(404, 'board_not_found', `The files of "${name}" are missing.`)
    const source: ContributionReceipt = { apiOrigin: CLOUD_ORIGIN, projectId, boardId, revision }
    return this.#core.projects.create({ name }, async (_project, writer) => {
      await writer.write(PCB_PATH, files.pcb)
      if (files.schematic !== undefined) await writer.write(SCHEMATIC_PATH, files.schematic)
      return { contributionSource: source, contributions: { main: source } }
    })
  }

  async #find(projectId: string): Promise<TeamProject & { role: TeamRole }> {
    const { subject } = acting(this.#core).account
    const project = (await this.#all()).find(({ id }) => id === projectId)
    const role = project?.roles[subject]
    if (project && role) return { ...project, role }
    throw new Refusal(404, 'team_project_not_found', 'No such project is shared with this account.')
  }

  async #all(): Promise<TeamProject[]> {
    const { cloud, samples } = this.#core
    const known = await PROJECTS.read(await cloud.files(), PATH)
    if (known || samples === undefined) return known ?? []
    return cloud.change('Share the samples', async (draft) => {
      const before = await PROJECTS.read(draft, PATH)
      if (before) return before
      const projects = await Promise.all(SAMPLES.map((sample) => publishSample(draft, samples, sample)))
      PROJECTS.write(draft, PATH, projects)
      return projects
    })
  }
}

async function publishSample(
  draft: CloudDraft,
  samples: string,
  { name, roles, boards }: (typeof SAMPLES)[number],
): Promise<TeamProject> {
  const owner = ACCOUNTS[roles.indexOf('owner')]
  const published = Object.entries(boards).map(async ([board, folder]) => {
    const revision = folder && (await publish(draft, join(samples, folder)))
    return {
      id: board.toLowerCase().replaceAll(' ', '-'),
      name: board,
      revision: revision || null,
      publishedAt: revision ? timestamp() : null,
      publishedBy: (revision && owner?.displayName) || null,
    }
  })
  const members = ACCOUNTS.map(({ subject }, index) => [subject, roles[index] ?? 'viewer'] as const)
  return { id: randomUUID(), name, roles: Object.fromEntries(members), boards: await Promise.all(published) }
}

/** Keeps the board's files as a new revision. */
async function publish(draft: CloudDraft, folder: string): Promise<string> {
  const [pcb = '', schematic] = await Promise.all(
    [PCB_PATH, SCHEMATIC_PATH].map((path) => readFile(join(folder, path), 'utf8')),
  )
  const revision = randomUUID()
  BOARD_FILES.write(draft, pathOf(revision), { pcb, schematic })
  return revision
}
