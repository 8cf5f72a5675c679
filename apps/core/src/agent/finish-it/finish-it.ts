import { messageOf } from '@orvenix/common/message-of'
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
import { Board, inspectBoardSources } from '../../projects/boards.ts'
import { timestamp } from '../../base/clock.ts'
import type { BoardMeasurements } from '../../design/board-measurements.ts'
import { mustBeMended, savedCheck } from '../../design/saved-checks.ts'
import type { EventHub, NewEvent } from '../../base/events.ts'
import { storedRecord, type StoredRecord } from '../../base/stored-record.ts'
import type { ReadableProject } from '../../projects/project.ts'
import type { Projects } from '../../projects/projects.ts'
import { logError } from '../../base/log-error.ts'
import { Refusal } from '../../base/refusal.ts'
import type { Threads } from '../threads.ts'
import type { Turn } from '../turn.ts'
import { type BoardWork, Declined, listed, workOn } from '../guide/board-work.ts'
import { jobOf, judged, lookOver, milestoneOf } from './handed-over.ts'
import { type Found, STEPS } from './steps.ts'

/** The message that has the agent of a chat begin. The guide knows these words. */
const REQUEST = 'Finish the board.'

/** The last session of each project. */
const Sessions = z.record(z.string(), z.object({ session: FinishItSession }))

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
    const session = this.session(project) ?? null
    if (session?.status !== 'completed') return { session, needsWork: true }
    const board = new Board(project)
    const checks = await Promise.all([savedCheck(board, 'drc'), savedCheck(board, 'erc')])
    return { session, needsWork: !checks.every(({ status }) => ['pass', 'not_applicable'].includes(status)) }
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
    const message = { content: REQUEST, attachments: [], agentId, model }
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

  /** Does the work as the guide does it, as the answer to a message. */
  async run(work: BoardWork): Promise<void> {
    const { run, signal } = work.turn
    const { project } = work.board
    await this.#checkKind(project)
    signal.throwIfAborted() // its session has ended, and must not be followed by another
    const session = this.#begin(project, run.threadId)
    if (session.runId || session.threadId !== run.threadId) {
      throw new Declined('This board is being finished in another chat.')
    }
    await this.#during(session, work, () => this.#walk(session, work))
  }

  /**
   * Has an agent answer that decides by itself what to do. When the message asks it to finish the board, it gets the whole job:
   * the milestones follow from the tools that it uses, and whether the board is finished is for the checks to say.
   */
  async handOver(turn: Turn, agent: (turn: Turn) => Promise<void>): Promise<void> {
    const session = turn.text === REQUEST && turn.project ? this.session(turn.project) : undefined
    if (!session || !isActive(session) || session.runId || session.threadId !== turn.run.threadId) return agent(turn)
    try {
      const work = await workOn({ ...turn, call: turn.callUnseen })
      await this.#during(session, work, async () => {
        const before = await lookOver(work).then(
          ({ findings }) => findings,
          () => [], // there is nothing to check yet
        )
        turn.signal.throwIfAborted()
        await agent({
          ...turn,
          text: jobOf(before),
          call: async (tool, args, allowed) => {
            const milestone = milestoneOf(tool, session.currentMilestone)
            this.#reach(session, milestone)
            const result = await turn.call(tool, args, allowed)
            if (milestone === 'verify') this.#reach(session, 'review') // now it reads what was found
            return result
          },
        })
        const found = await this.#lookOver(session, work)
        if (found.findings.length > 0) turn.say(`\n\nThe checks still find:${listed(found.findings)}`)
        if (found.notes.length > 0) turn.say(`\n\n${found.notes.join(' ')}`)
        return { before, ...found }
      })
    } catch (error) {
      if (!(error instanceof Declined)) throw error
      turn.say(`\n\n${error.message}`)
    }
  }

  /** Ends the session by what the work comes to. */
  async #during(session: FinishItSession, { turn, board }: BoardWork, work: () => Promise<Found>): Promise<void> {
    session.runId = turn.run.id
    try {
      const found = await work()
      const { findings } = found
      if (this.#services.settings.get().boardChecksInFinishIt !== false) {
        this.#services.boardMeasurements.add(board.project, found)
      }
      const left = findings.filter(mustBeMended).length
      if (left > 0) throw new Declined(`${left === 1 ? 'One finding is' : `${left} findings are`} left for you.`)
      this.#end(session, { status: 'completed' }, { topic: 'finish_it.done' })
    } catch (error) {
      if (turn.signal.aborted) this.#end(session, { status: 'stopped' }, { topic: 'finish_it.stopped' })
      else {
        const reason = messageOf(error)
        this.#end(session, { status: 'failed', error: reason }, { topic: 'finish_it.failed', error: reason })
      }
      throw error
    }
  }

  /** An agent has come to a milestone, or back to it: what follows has to be done anew then. */
  #reach(session: FinishItSession, id: FinishItMilestoneId | undefined): void {
    if (!id || id === session.currentMilestone || !isActive(session)) return
    const order = FinishItMilestoneId.options
    for (const milestone of session.milestones) {
      if (milestone.id === id) Object.assign(milestone, { status: 'running', startedAt: timestamp() })
      else if (order.indexOf(milestone.id) > order.indexOf(id)) milestone.status = 'pending'
      else if (milestone.status === 'running') Object.assign(milestone, { status: 'done', endedAt: timestamp() })
    }
    session.currentMilestone = id
    this.#report(session, { topic: 'finish_it.progress' })
  }

  /** The last word about the work of an agent. */
  async #lookOver(session: FinishItSession, work: BoardWork): Promise<Omit<Found, 'before'>> {
    for (const milestone of session.milestones) {
      milestone.status = milestone.status === 'pending' ? 'skipped' : 'done'
    }
    session.currentMilestone = null
    this.#report(session, { topic: 'finish_it.progress' })
    try {
      const found = await lookOver(work)
      for (const milestone of session.milestones) Object.assign(milestone, judged(milestone, found))
      return found
    } catch (error) {
      // There is no board to check, for one: what nobody has worked on isn't behind the agent.
      for (const milestone of session.milestones) if (milestone.status === 'skipped') milestone.status = 'pending'
      throw error
    }
  }

  /** Takes the milestones in their order, and gives what the checks said before and what is left for a person. */
  async #walk(session: FinishItSession, work: BoardWork): Promise<Found> {
    const all: Found = { before: [], findings: [], rules: [], notes: [], proofs: {} }
    for (const milestone of session.milestones) {
      session.currentMilestone = milestone.id
      Object.assign(milestone, { status: 'running', startedAt: timestamp() })
      this.#report(session, { topic: 'finish_it.progress' })
      const {
        findings = [],
        before = [],
        rules = [],
        notes = [],
        proofs,
        ...outcome
      } = await STEPS[milestone.id](work, all)
      all.findings.push(...findings)
      all.before.push(...before)
      all.rules.push(...rules)
      all.notes.push(...notes)
      Object.assign(all.proofs, proofs)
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
        label: id === 'verify' ? 'Verify DRC / ERC' : FINISH_IT_MILESTONE_LABELS[id], // nothing is simulated here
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
  ): void {
    if (!isActive(session)) return // it was stopped before
    const broken = session.milestones.find(({ status }) => status === 'running')
    if (broken) Object.assign(broken, { status: outcome.error ? 'failed' : 'pending', note: outcome.error })
    Object.assign(session, outcome, { runId: null, currentMilestone: broken?.id ?? null, endedAt: timestamp() })
    this.#report(session, event)
  }

  #report(session: FinishItSession, event: NewEvent<'session'>): void {
    try {
      this.#stored.set({ ...this.#stored.get(), [session.projectId]: { session } })
    } catch (error) {
      logError(error) // a full disk must not hold up whoever follows the work
    }
    this.#services.events.emit({ ...event, session } as NewEvent)
  }
}
