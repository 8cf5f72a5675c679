import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, brotliDecompress, constants } from 'node:zlib'
import { directoryPrefix } from '@orvenix/common/project-paths'
import { BoardSourceSelection } from '@orvenix/model/assembly'
import { dateTime, Hash, someText } from '@orvenix/model/fields'
import { PCB_PATH } from '@orvenix/model/project-files'
import { routeFramesPath } from '@orvenix/model/route-runs'
import { RouteResult, type RouteRunLine } from '@orvenix/model/routing'
import * as z from 'zod'
import type { Board } from '../projects/boards.ts'
import { timestamp } from '../base/clock.ts'
import { logError } from '../base/log-error.ts'
import { storedRecord, type StoredRecord } from '../base/stored-record.ts'
import type { Projects } from '../projects/projects.ts'
import { Refusal } from '../base/refusal.ts'

/** Of each project. */
const KEPT_RUNS = 20
/** Of each board, parts that were moved, and tracks and vias that they have left. Most of these have long gone. */
const MOST_LEFT = 1000
const ACTIVE = ['running', 'cancel_requested']

const RouteRun = z.object({
  id: someText,
  projectId: someText,
  /** For a member of an assembly. */
  board: BoardSourceSelection.optional(),
  /** The board's folder. */
  directory: z.string(),
  status: z.enum(['running', 'cancel_requested', 'completed', 'failed', 'interrupted']),
  router: z.literal('qel_router'),
  startedAt: dateTime,
  startingPcbRevision: Hash,
  /** The digest of the rules by which the board was routed; older runs lack it. */
  rulesSha256: Hash.optional(),
  /** Of the routed board, once it is saved. */
  candidateSha256: Hash.optional(),
  applied: z.boolean(),
  /** Where the board lies that the routed one has replaced. */
  kept: z.string().optional(),
  error: z.string().optional(),
  result: RouteResult.optional(),
})
export type RouteRun = z.infer<typeof RouteRun>

const boardKey = ({ project, directory }: Board) => `${project.id} ${directory}`

/** What the router has done for each board, the newest run first. What a run has made lies beside its board. */
export class RouteRuns {
  readonly #projects: Projects
  readonly #stored: StoredRecord<RouteRun[]>
  /** What the runs on their way have recorded, and how to end them. */
  readonly #live = new Map<string, { recording: Recording; abort: AbortController }>()

  /** How runs have ended while the disk was full. */
  readonly #unsaved = new Map<string, Partial<RouteRun>>()
  /** By board, the parts that were moved, and the tracks and vias that they have left, the newest last. */
  readonly #left: StoredRecord<Record<string, string[]>>

  constructor(home: string, projects: Projects) {
    this.#projects = projects
    this.#stored = storedRecord(join(home, 'route-runs.json'), z.array(RouteRun), [])
    this.#left = storedRecord(join(home, 'left-tracks.json'), z.record(z.string(), z.array(z.string())), {})
    const runs = this.#stored.get()
    const interrupted = runs.filter(({ status }) => ACTIVE.includes(status))
    for (const run of interrupted) {
      Object.assign(run, { status: 'interrupted', error: 'The core service ended before this was done.' })
    }
    try {
      if (interrupted.length > 0) this.#stored.set(runs)
    } catch (error) {
      logError(error) // a full disk keeps nobody from reading
    }
  }

  /** Takes in the runs of a file, which come with their projects. */
  install(file: string): void {
    const known = this.#stored.get()
    const others = storedRecord(file, z.array(RouteRun), [])
      .get()
      .filter(({ id }) => !known.some((run) => run.id === id))
    if (others.length > 0) this.#stored.set([...known, ...others])
  }

  list(projectId: string): RouteRun[] {
    return this.#runs().filter((run) => run.projectId === projectId)
  }

  get(id: string): RouteRun {
    const run = this.#runs().find((candidate) => candidate.id === id)
    if (!run) throw new Refusal(404, 'route_run_not_found', 'There is no such routing run.')
    return run
  }

  /** The same, for somebody who works on this board. */
  of(board: Board, id: string): RouteRun {
    const run = this.get(id)
    if (run.projectId !== board.project.id || run.directory !== board.directory) {
      throw new Refusal(
        409,
        'other_board',
        `This routing run belongs to another board: ${directoryPrefix(run.directory)}${PCB_PATH}.`,
      )
    }
    return run
  }

  /** Notes that a run has begun. Its work ends when the signal fires. */
  begin(
    id: string,
    board: Board,
    from: Pick<RouteRun, 'startingPcbRevision' | 'rulesSha256'>,
  ): { signal: AbortSignal; recording: Recording } {
    const live = { recording: new Recording(), abort: new AbortController() }
    const run: RouteRun = {
      id,
      projectId: board.project.id,
      board: board.selection,
      directory: board.directory,
      status: 'running',
      router: 'qel_router',
      startedAt: timestamp(),
      ...from,
      applied: false,
    }
    const runs = this.#runs()
    const ended = runs.filter(({ projectId }) => projectId === board.project.id).slice(KEPT_RUNS - 1)
    this.#stored.set([run, ...runs.filter((known) => !ended.includes(known))])
    this.#live.set(id, live)
    for (const { id: old, directory } of ended) {
      rm(join(board.project.folder, directory, runFolder(old)), { recursive: true, force: true }).catch(logError)
    }
    return { signal: live.abort.signal, recording: live.recording }
  }

  update(id: string, change: Partial<RouteRun>): void {
    if (change.status && !ACTIVE.includes(change.status)) this.#live.delete(id)
    this.#unsaved.set(id, { ...this.#unsaved.get(id), ...change })
    try {
      this.#stored.set(this.#runs())
      this.#unsaved.clear()
    } catch (error) {
      logError(error)
    }
  }

  #runs(): RouteRun[] {
    return this.#stored.get().map((run) => ({ ...run, ...this.#unsaved.get(run.id) }))
  }

  /** The ids of moved parts, to which the next run fits old tracks, and of tracks and vias that these have left. */
  leftOn(board: Board): string[] {
    return this.#left.get()[boardKey(board)] ?? []
  }

  /** Notes more of them. */
  leave(board: Board, ids: string[]): void {
    if (ids.length === 0) return
    const all = [...new Set([...this.leftOn(board), ...ids])].slice(-MOST_LEFT)
    try {
      this.#left.set({ ...this.#left.get(), [boardKey(board)]: all })
    } catch (error) {
      logError(error) // the part has moved all the same
    }
  }

  /** Whether there was something to cancel. */
  cancel(id: string): boolean {
    const live = this.#live.get(id)
    if (!live) return false
    this.update(id, { status: 'cancel_requested' })
    live.abort.abort()
    return true
  }

  /** The recording as JSON lines: what frames the whole run, and of its steps those from a number on. */
  async frames(id: string, from: number): Promise<string> {
    const run = this.get(id)
    const lines = this.#live.get(id)?.recording.lines ?? (await this.#recorded(run))
    return lines.filter((line) => (frameNumber(line) ?? from) >= from).join('\n')
  }

  async #recorded(run: RouteRun): Promise<string[]> {
    const project = this.#projects.get(run.projectId)
    const path = directoryPrefix(run.directory) + routeFramesPath(run.id)
    if (await project.find(path)) {
      // In bytes, of which a character has three at most.
      const options = { maxOutputLength: 3 * LONGEST_RECORDING }
      return (await unpack(await project.read(path), options)).toString().split('\n')
    }
    // Earlier versions didn't pack them.
    const plain = path.replace(/\.br$/, '')
    return (await project.find(plain)) ? (await project.read(plain)).toString().split('\n') : []
  }
}

const pack = promisify(brotliCompress)
const unpack = promisify(brotliDecompress)

/** A recording as it is kept. */
export const packedRecording = (lines: readonly string[]): Promise<Buffer> =>
  pack(lines.join('\n'), {
    // Beyond this it takes ten times as long and gains a few percent.
    params: { [constants.BROTLI_PARAM_QUALITY]: 5 },
  })

/** In characters. Each frame of a large board takes hundreds of thousands. */
const LONGEST_RECORDING = 24_000_000

/**
 * What a run tells of itself, as JSON lines. When it gets too long, only every second step stays, also of those to come: so
 * it is still a whole film.
 */
export class Recording {
  lines: string[] = []
  readonly #longest: number
  #length = 0
  #steps = 0
  /** Of so many steps one is kept. */
  #stride = 1

  constructor(longest = LONGEST_RECORDING) {
    this.#longest = longest
  }

  add(line: RouteRunLine): void {
    if (isStep(line) && this.#steps++ % this.#stride > 0) return
    const text = JSON.stringify(line)
    this.lines.push(text)
    this.#length += text.length
    if (this.#length > this.#longest) this.#thinOut()
  }

  #thinOut() {
    this.#stride *= 2
    let isSecond = true
    this.lines = this.lines.filter((line) => !IS_STEP.test(line) || !(isSecond = !isSecond))
    this.#length = this.lines.reduce((length, line) => length + line.length, 0)
  }
}

/** All frames but those that begin a pass or end the routing. */
const isStep = (line: RouteRunLine) =>
  line.kind === 'frame' && line.event.kind !== 'pass-start' && line.event.kind !== 'done'
const IS_STEP = /^\{"kind":"frame","runId":"[^"]*","seq":\d+,"event":\{"kind":"(?!pass-start|done)/

/** The number of the frame that a line holds, if it holds one. */
function frameNumber(line: string): number | undefined {
  const number = /^\{"kind":"frame","runId":"[^"]*","seq":(\d+)/.exec(line)?.[1]
  return number === undefined ? undefined : Number(number)
}

/** Also where its candidate lies. */
const runFolder = (id: string) => `.orvenix/runs/${id}`
