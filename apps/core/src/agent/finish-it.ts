import { sha256 } from '@orvenix/common/node/sha256'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import {
  FINISH_IT_MILESTONE_LABELS,
  FinishItMilestoneId,
  FinishItSession,
  type FinishItState,
} from '@orvenix/model/finish-it'
import type { Settings, ThreadAgentChoice } from '@orvenix/model/settings'
import type { RunRecord, SendMessageInput } from '@orvenix/model/threads'
import * as z from 'zod'
import type { Finding } from '../board/checks/findings.ts'
import { inspectBoardSources } from '../projects/boards.ts'
import { timestamp } from '../base/clock.ts'
import { type BoardMeasurements, mustBeMended } from '../design/board-measurements.ts'
import type { EventHub, NewEvent } from '../base/events.ts'
import { storedRecord, type StoredRecord } from '../base/stored-record.ts'
import type { ReadableProject } from '../projects/project.ts'
import type { Projects } from '../projects/projects.ts'
import { logError } from '../base/log-error.ts'
import { Refusal } from '../base/refusal.ts'
import type { Threads } from './threads.ts'
import { type BoardWork, check, Declined, inspectParts, listed, route } from './guide/board-work.ts'
import { counted } from './guide/wording.ts'

/** The last session of each project, and the revision of the sources that it has left finished. */
const Sessions = z.record(z.string(), z.object({ session: FinishItSession, finished: z.string().optional() }))

const isActive = ({ status }: FinishItSession) => status === 'running' || status === 'stopping'

interface Services {
  home: string
  events: EventHub
  projects: Pick<Projects, 'manifest'>
  settings: StoredRecord<Settings>
  boardMeasurements: BoardMeasurements
}

/** Who has the agent of a chat answer. */
interface Chats {
  threads: Threads
  runs: {
    /** `accepted` is called before anybody answers. */
    send(threadId: string, input: SendMessageInput, accepted?: () => void): Promise<unknown>
    abort(threadId: string): Promise<void>
  }
}

/** Works the board of a project through the milestones, without asking on the way. */
export class FinishIt {
  readonly #services: Services
  readonly #stored: StoredRecord<z.infer<typeof Sessions>>

  constructor(services: Services) {
    this.#services = services
    this.#stored = storedRecord(join(services.home, 'finish-it.json'), Sessions, {})
    for (const { session } of Object.values(this.#stored.get())) {
      const error = 'The core service ended before the board was finished.'
      if (isActive(session)) this.#end(session, { status: 'failed', error }, { topic: 'finish_it.failed', error })
    }
  }

  session({ id }: ReadableProject): FinishItSession | undefined {
    return this.#stored.get()[id]?.session
  }

  async state(project: ReadableProject): Promise<FinishItState> {
    const revision = await revisionOf(project)
    const { session = null, finished } = this.#stored.get()[project.id] ?? {}
    return { session, needsWork: finished !== revision }
  }

  /** Has the agent of the chat do the work; without a chat it gets one of its own. */
  async start(
    project: ReadableProject,
    { threadId, agentId, model }: ThreadAgentChoice,
    { threads, runs }: Chats,
  ): Promise<FinishItSession> {
    await this.#checkKind(project)
    const active = this.session(project)
    if (active && isActive(active)) return active
    const { defaultAgent, defaultRuntimeMode } = this.#services.settings.get()
    const thread = threadId
      ? threads.get(threadId).thread
      : await threads.create({ agentId: agentId ?? defaultAgent, projectId: project.id }, defaultRuntimeMode)
    if (thread.projectId !== project.id) {
      throw new Refusal(409, 'other_project', 'This chat belongs to another project.')
    }
    // The guide knows these words, and finds the session that is begun here.
    const message = { content: 'Finish the board.', attachments: [], agentId, model }
    let session: FinishItSession | undefined
    await runs.send(thread.id, message, () => (session = this.#begin(project, thread.id)))
    return session ?? this.#begin(project, thread.id)
  }

  /** The work ends at once; whoever follows it hears so. */
  async stop(project: ReadableProject, { runs }: Pick<Chats, 'runs'>): Promise<FinishItSession | null> {
    const session = this.session(project)
    if (session?.status === 'running') {
      session.status = 'stopping'
      this.#report(session, { topic: 'finish_it.progress' })
      await runs.abort(session.threadId)
      this.#end(session, { status: 'stopped' }, { topic: 'finish_it.stopped' })
    }
    return session ?? null
  }

  /** The agent may end before it comes to the work, such as in a project without a board. `said` is its answer. */
  runEnded({ threadId, status }: RunRecord, said = ''): void {
    for (const { session } of Object.values(this.#stored.get())) {
      if (session.threadId !== threadId || !isActive(session)) continue
      const error = said.trim().split('\n\n').at(-1) || 'The agent ended before the board was finished.'
      if (status === 'aborted') this.#end(session, { status: 'stopped' }, { topic: 'finish_it.stopped' })
      else this.#end(session, { status: 'failed', error }, { topic: 'finish_it.failed', error })
    }
  }

  /** Does the work, as the answer to a message. */
  async run(work: BoardWork): Promise<void> {
    const { run, signal } = work.turn
    const { project } = work.board
    await this.#checkKind(project)
    signal.throwIfAborted() // its session has ended, and must not be followed by another
    const session = this.#begin(project, run.threadId)
    if (session.runId || session.threadId !== run.threadId) {
      throw new Declined('This board is being finished in another chat.')
    }
    session.runId = run.id
    try {
      const { before, findings, rules } = await this.#walk(session, work)
      if (this.#services.settings.get().boardChecksInFinishIt !== false) {
        await this.#services.boardMeasurements.add(project, before, findings, rules)
      }
      const left = findings.filter(mustBeMended).length
      if (left > 0) throw new Declined(`${left === 1 ? 'One finding is' : `${left} findings are`} left for you.`)
      const finished = await revisionOf(project)
      this.#end(session, { status: 'completed' }, { topic: 'finish_it.done' }, finished)
    } catch (error) {
      if (signal.aborted) this.#end(session, { status: 'stopped' }, { topic: 'finish_it.stopped' })
      else {
        const reason = error instanceof Error ? error.message : String(error)
        this.#end(session, { status: 'failed', error: reason }, { topic: 'finish_it.failed', error: reason })
      }
      throw error
    }
  }

  /** Takes the milestones in their order, and gives what the checks said before and what is left for a person. */
  async #walk(session: FinishItSession, work: BoardWork): Promise<Found> {
    const all: Found = { before: [], findings: [], rules: [] }
    for (const milestone of session.milestones) {
      session.currentMilestone = milestone.id
      Object.assign(milestone, { status: 'running', startedAt: timestamp() })
      this.#report(session, { topic: 'finish_it.progress' })
      const { findings = [], before = [], rules = [], ...outcome } = await STEPS[milestone.id](work, all)
      all.findings.push(...findings)
      all.before.push(...before)
      all.rules.push(...rules)
      Object.assign(milestone, outcome, { endedAt: timestamp() })
      this.#report(session, { topic: 'finish_it.milestone', milestone: milestone.id })
    }
    return all
  }

  async #checkKind(project: ReadableProject): Promise<void> {
    const { name, ideaDraft } = await this.#services.projects.manifest(project)
    if (ideaDraft || (await inspectBoardSources(project, name)).mode === 'assembly') {
      throw new Refusal(409, 'not_supported', 'Only a project with a single board can be finished this way.')
    }
  }

  /** The session that is under way, or a new one. */
  #begin(project: ReadableProject, threadId: string): FinishItSession {
    const active = this.session(project)
    if (active && isActive(active)) return active
    const session: FinishItSession = {
      id: randomUUID(),
      projectId: project.id,
      threadId,
      runId: null,
      status: 'running',
      currentMilestone: null,
      milestones: FinishItMilestoneId.options.map((id) => ({
        id,
        label: FINISH_IT_MILESTONE_LABELS[id],
        status: 'pending',
      })),
      commits: [],
      error: null,
      startedAt: timestamp(),
      endedAt: null,
    }
    this.#report(session, { topic: 'finish_it.started' })
    return session
  }

  #end(
    session: FinishItSession,
    outcome: Pick<FinishItSession, 'status'> & { error?: string },
    event: NewEvent<'session'>,
    finished?: string,
  ): void {
    if (!isActive(session)) return // it was stopped before
    const broken = session.milestones.find(({ status }) => status === 'running')
    if (broken) Object.assign(broken, { status: outcome.error ? 'failed' : 'pending', note: outcome.error })
    Object.assign(session, outcome, { runId: null, currentMilestone: broken?.id ?? null, endedAt: timestamp() })
    this.#report(session, event, finished)
  }

  #report(session: FinishItSession, event: NewEvent<'session'>, finished?: string): void {
    try {
      this.#stored.set({ ...this.#stored.get(), [session.projectId]: { session, finished } })
    } catch (error) {
      logError(error) // a full disk must not hold up whoever follows the work
    }
    this.#services.events.emit({ ...event, session } as NewEvent)
  }
}

interface Found {
  /** What is left for a person. */
  findings: Finding[]
  /** What a check found before the work that it is to judge. */
  before: Finding[]
  /** Everything that the checks have looked for. */
  rules: string[]
}

/** How a milestone has ended. */
interface Outcome extends Partial<Found> {
  status: 'done' | 'skipped' | 'failed'
  note: string
}

const STEPS: Record<FinishItMilestoneId, (work: BoardWork, found: Found) => Promise<Outcome>> = {
  async schematic(work) {
    if (!(await work.board.find(SCHEMATIC_PATH))) return { status: 'skipped', note: 'There is no schematic.' }
    const { findings, rules } = await check(work, 'verify_erc')
    return { ...checked(findings), before: findings, rules }
  },
  async build(work) {
    const { total } = await inspectParts(work, {})
    if (total === 0) {
      const file = work.board.prefix + PCB_PATH
      throw new Declined(`The board has no parts yet. Open ${file} in KiCad and update it from the schematic first.`)
    }
    const { findings: before } = await check(work, 'verify_drc')
    const missing = before.filter(({ type }) => type === 'missing_footprint').length
    if (missing === 0) return { status: 'done', note: `${total} parts are on the board.`, before }
    const note = `The board lacks ${counted(missing, 'part')} of its schematic. Update it from there in KiCad.`
    return { status: 'failed', note, before }
  },
  async route(work, { before }) {
    // After a part was moved, its old tracks can lie on pads of other nets: the router takes them off.
    const open = before.filter(({ type }) => type === 'unconnected_items' || type === 'shorting_items').length
    if (open === 0) return { status: 'done', note: 'Every connection is routed.' }
    try {
      const { apply } = await route(work)
      await apply()
    } catch (error) {
      if (!(error instanceof Declined)) throw error
      return { status: 'skipped', note: error.message } // the next check tells what is still open
    }
    return { status: 'done', note: `The router has worked on ${counted(open, 'open or shorted connection')}.` }
  },
  async verify(work) {
    const { findings, rules } = await check(work, 'verify_drc')
    return { ...checked(findings), rules }
  },
  async review({ turn }, { findings }) {
    turn.say(findings.length > 0 ? `Please look at these:${listed(findings)}\n\n` : 'Every check has passed.')
    return { ...checked(findings), findings: [] }
  },
}

/** A milestone with something to mend has failed, but the next ones are worked on all the same. */
const checked = (findings: Finding[]): Outcome => ({
  status: findings.some(mustBeMended) ? 'failed' : 'done',
  note: `Findings: ${findings.length}`,
  findings,
})

/** Changes whenever a board or a schematic of the project does. */
async function revisionOf(project: ReadableProject): Promise<string> {
  const sources = (await project.files()).filter(({ path }) => /\.kicad_(pcb|sch)$/.test(path))
  const hashes = await Promise.all(sources.map(async ({ path }) => `${path} ${await project.sha256(path)}`))
  return sha256(hashes.toSorted().join('\n'))
}
