import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Settings } from '@orvenix/model/settings'
import * as z from 'zod'
import { agentsOf } from './agent/agents.ts'
import { FinishIt } from './agent/finish-it/finish-it.ts'
import type { Agent } from './agent/turn.ts'
import { BoardMeasurements } from './design/board-measurements.ts'
import { now } from './base/clock.ts'
import { EventHub } from './base/events.ts'
import { logError } from './base/log-error.ts'
import { storedRecord, type StoredRecord } from './base/stored-record.ts'
import { installSamples, sampleIds } from './samples/install-samples.ts'
import { Jobs } from './base/jobs.ts'
import { ProjectsFolder } from './projects/projects-folder.ts'
import { Projects } from './projects/projects.ts'
import type { KicadChoice } from './kicad/engine.ts'
import { RouteRuns } from './design/route-runs.ts'
import { Devices } from './remote/devices.ts'
import { RemoteAccess } from './remote/remote-access.ts'
import { Routers } from './engines/routers.ts'
import { Runs } from './agent/runs.ts'
import type { Cloud } from './cloud/cloud.ts'
import { openCloud } from './cloud/open-cloud.ts'
import type { People } from './cloud/people.ts'
import { Contributions } from './cloud/contributions.ts'
import { Inventory } from './cloud/inventory.ts'
import { ProjectShares } from './cloud/project-shares.ts'
import { ShoppingLists } from './cloud/shopping-lists.ts'
import type { SignIn } from './cloud/sign-in.ts'
import { TeamProjects } from './cloud/team-projects.ts'
import { Visitors } from './cloud/visitors.ts'
import { Threads } from './agent/threads.ts'
import { ToolSessions } from './agent/tool-sessions.ts'
import { TOOLS } from './tools/index.ts'
import type { Tool } from './tools/tool.ts'

export interface CoreOptions {
  /** The folder of everything that the core service keeps for itself. */
  home: string
  projectsFolder: string
  /** The folder of the sample projects and the catalog. */
  samples: string
  token: string
  authMode: 'tallvine' | 'local'
  /** The Git repository through which a team shares its cloud; without one that lies in the core home. */
  teamCloud?: string
  /** How the host that started this core service tells it from others. */
  runtimeId?: string
  parentPid?: number
  /** The tools that it offers, by default all. */
  tools?: Tool[]
  /** Who can answer in chats, by default everybody known. */
  agents?: Agent[]
  /** Ends the process. */
  stop(reason: string): void
}

/** One running core service: what all its routes work on. */
export interface Core extends CoreOptions {
  coreId: string
  startedAt: number
  events: EventHub
  settings: StoredRecord<Settings>
  projects: Projects
  folderWatch: ProjectsFolder
  jobs: Jobs
  routeRuns: RouteRuns
  routers: Routers
  devices: Devices
  remote: RemoteAccess
  kicad: KicadChoice
  boardMeasurements: BoardMeasurements
  tools: Tool[]
  agents: Agent[]
  threads: Threads
  runs: Runs
  finishIt: FinishIt
  signIn: SignIn
  cloud: Cloud
  /** Who belongs to the team, if the cloud is one's own team's. */
  people: People | undefined
  shoppingLists: ShoppingLists
  inventory: Inventory
  teamProjects: TeamProjects
  projectShares: ProjectShares
  contributions: Contributions
  visitors: Visitors
  toolSessions: ToolSessions
}

export async function openCore(options: CoreOptions): Promise<Core> {
  mkdirSync(options.home, { recursive: true, mode: 0o700 })
  // Left behind by the last core service, such as one that was killed at its work.
  for (const folder of ['kicad/work', 'imports', 'cloud/unfinished', 'pictures']) {
    await rm(join(options.home, folder), { recursive: true, force: true }).catch(logError)
  }
  const identity = storedRecord(join(options.home, 'core.json'), z.object({ coreId: z.string() }), { coreId: '' })
  const { coreId } = identity.get()
  const events = new EventHub()
  const projects = new Projects(options.home, options.projectsFolder, events)
  const threads = new Threads(options.home, events)
  const toolSessions = new ToolSessions()
  // Nothing ever leaves this computer, so the choice about sharing conversations is made from the start: not shared.
  const settings = storedRecord(
    join(options.home, 'settings.json'),
    Settings,
    Settings.parse({ usageArchiveChoiceComplete: true }),
    () => events.emit({ topic: 'settings.changed' }),
  )
  const { cloud, signIn, people } = openCloud(options, events)
  let samples: ReturnType<typeof sampleIds> | undefined
  const sharing = { cloud, signIn, settings, projects, samples: () => (samples ??= sampleIds(options.samples)) }
  const services = {
    signIn,
    cloud,
    people,
    shoppingLists: new ShoppingLists({ cloud, signIn, settings, projects }),
    inventory: new Inventory({ cloud, signIn, settings }),
    projectShares: new ProjectShares(sharing),
    contributions: new Contributions(sharing),
    visitors: new Visitors(options.home),
    events,
    projects,
    jobs: new Jobs(options.home, events),
    routeRuns: new RouteRuns(options.home, projects),
    routers: new Routers({ home: options.home, settings }),
    kicad: { home: join(options.home, 'kicad'), chosen: () => settings.get().kicadCliPath },
    boardMeasurements: new BoardMeasurements(options.home),
    tools: options.tools ?? TOOLS,
    agents: options.agents ?? agentsOf({ home: options.home, settings, threads, toolSessions }),
    threads,
    settings,
  }
  const finishIt = new FinishIt({ ...services, home: options.home })
  const core: Core = {
    ...options,
    ...services,
    coreId: coreId || randomUUID(),
    devices: new Devices({ home: options.home, events, coreId: () => core.coreId }),
    remote: new RemoteAccess({ settings }),
    startedAt: now(),
    folderWatch: new ProjectsFolder(projects, events),
    finishIt,
    runs: new Runs({ ...services, finishIt }),
    teamProjects: new TeamProjects({ ...services, samples: people ? undefined : options.samples }),
    toolSessions,
  }
  signIn.sharingAddress = () => core.remote.address() ?? signIn.address
  if (!coreId) {
    await installSamples(core)
    identity.set({ coreId: core.coreId }) // last, so that the next start goes on with what was interrupted
  }
  await projects.resume()
  return core
}

/** Ends what is going on, and writes down how far it has come. */
export async function closeCore({
  runs,
  agents,
  threads,
  folderWatch,
  projects,
  jobs,
  routers,
  remote,
}: Pick<
  Core,
  'runs' | 'agents' | 'threads' | 'folderWatch' | 'projects' | 'jobs' | 'routers' | 'remote'
>): Promise<void> {
  remote.close()
  routers.close()
  await runs.stop()
  await threads.flush()
  for (const { id } of jobs.list()) jobs.cancel(id)
  folderWatch.close()
  projects.close()
  await Promise.all(agents.map(async (agent) => agent.ended?.()))
}
