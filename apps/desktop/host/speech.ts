/*
 * Answers the page's speech channels by running a small program once per request and reading the
 * JSON it prints. A request passes the caller test and, for preparing and transcribing, validation
 * before it becomes the window's job. The job's abort signal reaches the child process, so a
 * cancel call and a closing window end it the same way. Asking for the status is no job: it runs
 * beside one and reports failures as a message instead of throwing.
 */
import { execFile } from 'node:child_process'
import { access, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { isLoopback } from '@orvenix/common/loopback'
import { record } from '@orvenix/common/record'
import type { NativeSpeechRequest, NativeSpeechStatus } from '../bridge/contract/channels.ts'
import { answer } from './page-channels.ts'
import type { Caller, Shell, ShellWindow } from './shell/shell.ts'

const RUN_MS = 100_000
/**
 * Fifteen minutes, against 100 seconds for the other commands.
 */
const PREPARE_MS = 15 * 60_000
/**
 * In bytes; a program that prints more is ended by `execFile`, and the run fails.
 */
const MAX_OUTPUT = 1024 * 1024
const MIN_AUDIO = 44 // the header of a WAV file
const MAX_AUDIO = 25 * 1024 * 1024
const ID = /^[a-zA-Z0-9-]{1,80}$/
const LANGUAGE = /^[a-zA-Z0-9_-]{2,40}$/
const ONLY_MACOS = 'Native speech is currently available on macOS.'

/** Whether a page may use the microphone: the application's own, from a file or from this computer. */
export function rendererMayUseMicrophone(address: string): boolean {
  const url = address.trim()
  if (url === 'null' || /^(file|app):\/\//.test(url)) return true
  if (!URL.canParse(url)) return false
  const { protocol } = new URL(url)
  return protocol === 'file:' || protocol === 'app:' || isLoopback(url)
}

/** The microphone is the only thing that any page is ever granted. */
export function decideMediaPermission(permission: string, url: string): boolean {
  return ['media', 'microphone', 'audioCapture'].includes(permission) && rendererMayUseMicrophone(url)
}

interface SpeechJob {
  id: string
  abort: AbortController
}

/** Turns recordings into text with the system's own speech recognition, through a small program that ships with us. */
export class NativeSpeech {
  readonly #program: string
  readonly #isMac: boolean
  readonly #jobs = new Map<ShellWindow, SpeechJob>()

  constructor(program: string, platform: NodeJS.Platform = process.platform) {
    this.#program = program
    this.#isMac = platform === 'darwin'
  }

  answerPage(shell: Pick<Shell, 'handle'>): void {
    answer(shell, 'orvenix:speech-status', (caller, language) => {
      // Called for its exception alone; the status belongs to no window.
      trustedWindow(caller)
      return this.#status(language)
    })
    answer(shell, 'orvenix:speech-prepare', (caller, language, id) =>
      this.#prepare(trustedWindow(caller), language, id),
    )
    answer(shell, 'orvenix:speech-cancel', (caller, id) => {
      const job = this.#jobs.get(trustedWindow(caller))
      // The id must match, so that a late cancel for a finished job does not end the one that
      // followed it.
      if (job?.id === id) job?.abort.abort()
    })
    answer(shell, 'orvenix:speech-transcribe', (caller, request) => this.#transcribe(trustedWindow(caller), request))
  }

  async #status(language: unknown): Promise<NativeSpeechStatus> {
    if (!this.#isMac) return { available: false, message: ONLY_MACOS }
    try {
      await access(this.#program)
      // The language is not validated here, just cut to 40 characters; anything but a string
      // becomes `en`.
      const wanted = typeof language === 'string' ? language.slice(0, 40) : 'en'
      return statusOf(await this.#run(['status', wanted], RUN_MS), 'macOS speech recognition is unavailable.')
    } catch (error) {
      return { available: false, message: (error as Error).message }
    }
  }

  async #prepare(window: ShellWindow, language: unknown, id: unknown): Promise<NativeSpeechStatus> {
    if (!this.#isMac || !matches(LANGUAGE, language) || !matches(ID, id)) {
      throw new Error('Invalid on-device setup request.')
    }
    // Nothing is awaited between this test and the entry that `#asJob` makes, so two requests
    // cannot both get past it.
    if (this.#jobs.has(window)) throw new Error('A speech task is already running.')
    const result = await this.#asJob(window, id, (signal) => this.#run(['prepare', language], PREPARE_MS, signal))
    return statusOf(result, 'On-device speech setup finished.')
  }

  async #transcribe(window: ShellWindow, request: unknown): Promise<{ text: string }> {
    if (!this.#isMac) throw new Error(ONLY_MACOS)
    const { id, language, audio } = validateNativeSpeechRequest(request)
    if (this.#jobs.has(window)) throw new Error('Speech recognition is already running.')
    const { text } = await this.#asJob(window, id, (signal) =>
      withNativeRecording(audio, (file) => this.#run(['transcribe', language, file], RUN_MS, signal)),
    )
    // Missing text and mere blanks are treated alike, as silence.
    const transcript = typeof text === 'string' ? text.trim() : ''
    if (!transcript) throw new Error('No speech was detected. Try speaking a little longer.')
    return { text: transcript }
  }

  /** A window has one job at a time; closing it ends the job. */
  async #asJob<T>(window: ShellWindow, id: string, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    const abort = new AbortController()
    this.#jobs.set(window, { id, abort })
    const forget = window.onClosed(() => abort.abort())
    try {
      // The `await` is needed: without it, `finally` would remove the job while it is still
      // running, and neither a cancel nor closing the window could end it.
      return await work(abort.signal)
    } finally {
      this.#jobs.delete(window)
      forget()
    }
  }

  async #run(args: string[], timeout: number, signal?: AbortSignal): Promise<Record<string, unknown>> {
    let output: string
    try {
      // The arguments go to the program as a list, with no shell in between, so they need no
      // quoting. A non-zero exit, a timeout, too much output and an abort all end up in `catch`.
      output = (await promisify(execFile)(this.#program, args, { timeout, signal, maxBuffer: MAX_OUTPUT })).stdout
    } catch (error) {
      // Tested first, because an aborted child also looks like a failed one and would otherwise
      // get the hint about permissions.
      if (signal?.aborted) throw new Error('Speech recognition cancelled.', { cause: error })
      throw new Error(
        ownError((error as { stdout?: string }).stdout ?? '') ??
          'macOS speech recognition could not start. Check Speech Recognition permission in System Settings → Privacy & Security.',
        { cause: error },
      )
    }
    const result = record(JSON.parse(output)) ?? {}
    // A program may also exit normally and still report an error.
    if (typeof result['error'] === 'string') throw new Error(result['error'])
    return result
  }
}

/** Speech is for the application's own page only, not for a frame inside it. */
function trustedWindow({ window, mainFrame, url }: Caller): ShellWindow {
  if (window && mainFrame && rendererMayUseMicrophone(url)) return window
  throw new Error('Speech is available only in the app window.')
}

function validateNativeSpeechRequest(request: unknown): NativeSpeechRequest {
  const { id, language, audio } = record(request) ?? {}
  if (!matches(ID, id)) throw new Error('Invalid speech request.')
  if (!matches(LANGUAGE, language)) throw new Error('Invalid speech language.')
  if (!(audio instanceof Uint8Array) || audio.length < MIN_AUDIO || audio.length > MAX_AUDIO) {
    throw new Error('Speech audio must be a WAV recording under 25 MB.')
  }
  // Reads four bytes as text. A WAV file has `RIFF` at 0, a length in bytes 4 to 7, which is not
  // checked, and `WAVE` at 8. The size test above guarantees that these bytes exist.
  const mark = (at: number) => String.fromCharCode(...audio.subarray(at, at + 4))
  if (mark(0) !== 'RIFF' || mark(8) !== 'WAVE') throw new Error('Speech audio must be a WAV recording.')
  return { id, language, audio }
}

const matches = (pattern: RegExp, value: unknown): value is string => typeof value === 'string' && pattern.test(value)

/** Gives the recording as a file that only this user can read, and that is gone afterwards in every case. */
async function withNativeRecording<T>(audio: Uint8Array, use: (file: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-speech-'))
  try {
    const file = join(folder, 'recording.wav')
    await writeFile(file, audio, { mode: 0o600 })
    // Awaited here so that the folder outlives the program's reading; a bare `return` would delete
    // it as soon as the run had started.
    return await use(file)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

function statusOf(result: Record<string, unknown>, noMessage: string): NativeSpeechStatus {
  const { available, needsDownload, message } = result
  return {
    available: available === true,
    needsDownload: needsDownload === true,
    message: typeof message === 'string' ? message : noMessage,
  }
}

/** What a failed run says about itself. */
function ownError(output: string): string | null {
  // Output that is empty or not JSON gives null, and `#run` then falls back to its general hint.
  try {
    const error = record(JSON.parse(output))?.['error']
    return typeof error === 'string' ? error : null
  } catch {
    return null
  }
}
