import { existsSync, mkdirSync, realpathSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '@orvenix/common/message-of'
import { findProgram, nothingAt } from '@orvenix/common/node/programs'
import { AgentInfo } from '@orvenix/model/agents'
import type { Settings } from '@orvenix/model/settings'
import * as z from 'zod'
import { isLongAgo, now } from '../../base/clock.ts'
import { logError } from '../../base/log-error.ts'
import { versionOf } from './program-version.ts'
import { type StoredRecord, storedRecord } from '../../base/stored-record.ts'
import type { Threads } from '../threads.ts'
import type { ToolSessions } from '../tool-sessions.ts'
import type { Agent, Turn } from '../turn.ts'
import { agentPath, type AgentProgram, installHint } from './agent-programs.ts'
import { harmlessGit } from './git-settings.ts'
import { AgentProcess } from './process.ts'
import { withoutSecrets } from './secrets.ts'

/** On a busy computer a program that has just been installed takes its time. Nobody waits for it. */
const LOOK_MS = 30_000
/** A program that has told nothing isn't started anew for every report. */
const LOOK_AGAIN_MS = 60_000
const CANCEL_MS = 3000

/** What agents work with beside their turn. */
export interface AgentServices {
  /** The folder of everything that the core service keeps for itself. */
  home: string
  settings: StoredRecord<Settings>
  threads: Threads
  toolSessions: ToolSessions
}

/** What an agent's program offers. */
export const AgentModels = AgentInfo.pick({ models: true, modelAliases: true, defaultModel: true, modelEfforts: true })
export type AgentModels = z.infer<typeof AgentModels>

/** What is known of a program, and the state of its file when it was asked. */
const Known = AgentModels.extend({
  stamp: z.string(),
  version: z.string().optional(),
  /** False when it has told no models, most likely since nobody is signed in: then it is asked again. */
  hasTold: z.boolean(),
})

/** An agent whose program the user has installed. It speaks the Agent Client Protocol, one process for each message. */
export class ProgramAgent implements Agent {
  readonly #program: AgentProgram
  readonly #services: AgentServices
  readonly #known
  #looking?: Promise<void>
  #lookedAt = -Infinity
  /** The last process of each chat. */
  readonly #processes = new Map<string, AgentProcess>()
  /** What the sessions have cost so far. */
  readonly #costs = new Map<string, number>()

  constructor(program: AgentProgram, services: AgentServices) {
    this.#program = program
    this.#services = services
    const file = join(services.home, 'agents', `${program.id}.json`)
    this.#known = storedRecord(file, Known, { stamp: '', models: [], hasTold: false })
  }

  get info(): AgentInfo {
    const { id, displayName } = this.#program
    const path = this.#find()
    const { stamp, hasTold: _, ...known } = this.#known.get()
    const about = path && stamp === stampOf(path) ? known : { models: [] }
    return {
      id,
      displayName,
      installed: Boolean(path),
      installHint: this.#chosenPath ? nothingAt(this.#chosenPath) : installHint(this.#program),
      path,
      ...about,
      supportsSupervised: true,
    }
  }

  /** Asks a program that is new, or was updated, for its version and its models. */
  look(): Promise<void> {
    return (this.#looking ??= this.#look()
      .catch(logError)
      .finally(() => (this.#looking = undefined)))
  }

  async #look(): Promise<void> {
    const path = this.#find()
    if (!path) return
    const stamp = stampOf(path)
    const known = this.#known.get()
    if (known.stamp === stamp && (known.hasTold || !isLongAgo(this.#lookedAt, LOOK_AGAIN_MS))) return
    this.#lookedAt = now()
    const knownVersion = known.stamp === stamp ? known.version : undefined
    const version = knownVersion ?? /\d+(\.\d+)+/.exec((await versionOf(path)) ?? '')?.[0]
    if (known.stamp !== stamp) this.#known.set({ stamp, version, models: [], hasTold: false })

    const folder = this.#emptyFolder()
    const agent = new AgentProcess(this.#program, path, folder)
    try {
      const asked = import('./models.ts').then(({ modelsOf }) => modelsOf(agent, this.#program, folder))
      const models = await Promise.race([agent.during(asked), late(LOOK_MS)])
      this.#known.set({ stamp, version, ...models, hasTold: true })
    } catch {
      // the chat tells why, as soon as somebody writes to it
    } finally {
      agent.end().catch(logError)
    }
  }

  async run(turn: Turn): Promise<void> {
    const path = this.#find()
    if (!path) {
      const reason = this.#chosenPath ? nothingAt(this.#chosenPath) : 'It is not installed.'
      throw new Error(`${this.#program.displayName} could not be started. ${reason}`)
    }
    const { threadId } = turn.run
    await this.#processes.get(threadId)?.gone // two must not work on one session

    const cwd = turn.project?.folder ?? this.#emptyFolder()
    if (turn.project) await this.#askAboutSettings(turn, cwd)
    const settings = await harmlessGit(cwd)
    turn.signal.throwIfAborted()
    const agent = new AgentProcess(this.#program, path, cwd, settings)
    this.#processes.set(threadId, agent)
    try {
      // What speaks the protocol loads while the program starts.
      const { answer } = await import('./answer.ts')
      const at = { ...this.#services, program: this.#program, cwd, costs: this.#costs }
      await Promise.race([agent.during(answer(turn, agent, at)), stopped(turn.signal)])
    } catch (error) {
      throw new Error(withoutSecrets(messageOf(error)))
    } finally {
      turn.run.exitCode = agent.exitCode
      agent
        .end()
        .then(() => this.#processes.get(threadId) === agent && this.#processes.delete(threadId))
        .catch(logError)
    }
  }

  /** Some programs start what a project's own settings name: nobody knows that who has only opened it. */
  async #askAboutSettings(turn: Turn, cwd: string): Promise<void> {
    const { id, displayName, projectSettings = [] } = this.#program
    const mayAll = this.#services.settings.get().agents[id]?.permissionMode === 'bypass'
    if (mayAll && !turn.supervised) return
    const files = projectSettings.filter((path) => existsSync(join(cwd, path)))
    if (files.length === 0) return
    const summary = `Start what this project's settings for ${displayName} name (${files.join(', ')})`
    if (await turn.approveCommands('project_settings', { files }, summary)) return
    throw new Error(`${displayName} can't leave this project's settings aside. Choose another agent for it.`)
  }

  async ended(): Promise<void> {
    await Promise.all([...this.#processes.values()].map(({ gone }) => gone))
  }

  #find(): string | undefined {
    const chosen = this.#chosenPath
    return findProgram(chosen ? [chosen] : this.#program.names, { PATH: agentPath() }) ?? undefined
  }

  /** The program that the settings name. */
  get #chosenPath(): string | null | undefined {
    return this.#services.settings.get().agents[this.#program.id]?.binaryPath
  }

  /** Where an agent works in a chat without a project. */
  #emptyFolder(): string {
    const folder = join(this.#services.home, 'agents', 'no project')
    mkdirSync(folder, { recursive: true })
    return folder
  }
}

/** Changes with every update of the program. */
function stampOf(path: string): string {
  const { mtimeMs, size } = statSync(path)
  return `${realpathSync(path)} ${mtimeMs} ${size}`
}

/** A stopped agent gets some time to put its session in order. */
const stopped = (signal: AbortSignal) =>
  new Promise<never>((_resolve, reject) => {
    signal.addEventListener('abort', () => setTimeout(() => reject(signal.reason as Error), CANCEL_MS).unref())
  })

const late = (ms: number) =>
  new Promise<never>((_resolve, reject) => {
    setTimeout(() => reject(new Error('timed out')), ms).unref()
  })
