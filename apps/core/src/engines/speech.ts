import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { DEFAULT_TRANSCRIPTION_URL, SPEECH_MODEL_MANIFEST_URL } from '@orvenix/common/addresses'
import { readDownloadList, saveDownload } from '@orvenix/common/node/download'
import { moveOver } from '@orvenix/common/node/move-over'
import { findProgram } from '@orvenix/common/node/programs'
import { createSharedTask } from '@orvenix/common/tasks'
import { Hash, url } from '@orvenix/model/fields'
import type { Settings } from '@orvenix/model/settings'
import {
  type SpeechBackendId,
  type SpeechBackendStatus,
  SpeechCloudKeyInput,
  type SpeechStatus,
  type SpeechTranscript,
} from '@orvenix/model/speech'
import * as z from 'zod'
import { storedRecord, type StoredRecord } from '../base/stored-record.ts'
import { Refusal } from '../base/refusal.ts'

const PATIENCE_MS = 120_000
const run = promisify(execFile)

const ModelManifest = z.object({ url, sha256: z.string().toLowerCase().pipe(Hash) })

/** Turns speech into text: through the service whose key the user has stored, or with a program on this computer. */
export class Speech {
  readonly #settings: StoredRecord<Settings>
  readonly #cloud: StoredRecord<SpeechCloudKeyInput | null>
  readonly #folder: string
  readonly #model: string
  readonly #installing = createSharedTask<void>()

  constructor({ home, settings }: { home: string; settings: StoredRecord<Settings> }) {
    this.#settings = settings
    this.#folder = join(home, 'speech')
    this.#model = join(this.#folder, 'model.bin')
    this.#cloud = storedRecord(join(home, 'speech.json'), SpeechCloudKeyInput.nullable(), null)
  }

  status(): SpeechStatus {
    const { voice } = this.#settings.get()
    const cloud = this.#cloud.get()
    const missing = this.#missing()
    const backend = (id: SpeechBackendId, message: string): SpeechBackendStatus =>
      message ? { id, ready: false, message } : { id, ready: true }
    const backends = [
      backend('on_device', 'On-device speech is a matter of the application.'),
      backend('cloud', cloud ? '' : 'No cloud speech key. Add one in Settings → Voice.'),
      backend('local', missing),
    ]
    const wanted = backends.filter(({ id }) => voice.provider === 'auto' || voice.provider === id)
    return {
      voice,
      active: wanted.find(({ ready }) => ready)?.id ?? null,
      backends,
      cloudConfigured: Boolean(cloud),
      cloudBaseUrl: cloud?.baseUrl || null,
      localInstalled: existsSync(this.#model),
    }
  }

  setCloud(key: SpeechCloudKeyInput | null): void {
    if (key?.baseUrl && !(/^https?:/i.test(key.baseUrl) && URL.canParse(key.baseUrl))) {
      throw new Refusal(400, 'invalid_args', 'The address of the speech service has to begin with https:// or http://.')
    }
    // No request can carry these two, and the error that says so would repeat them where everybody reads it.
    if (key?.baseUrl && new URL(key.baseUrl).password) {
      throw new Refusal(400, 'invalid_args', 'The address of the speech service must not hold a password.')
    }
    if (key && /[^\x20-\x7e]/.test(key.apiKey)) {
      throw new Refusal(400, 'invalid_args', 'The key holds a character that no key has. Copy it once more.')
    }
    this.#cloud.set(key)
  }

  async transcribe(audio: File, language?: string, provider?: string): Promise<SpeechTranscript> {
    const { active, backends } = this.status()
    const chosen = provider ?? active
    const backend = backends.find(({ id }) => id === chosen)
    if (!backend?.ready) {
      throw new Refusal(409, 'speech_not_ready', backend?.message ?? 'No speech service is set up.')
    }
    const spoken = language?.split('-')[0] // the services know languages, not their countries
    const text = backend.id === 'cloud' ? await this.#inCloud(audio, spoken) : await this.#here(audio, spoken)
    return { text: text.trim(), language, backend: backend.id }
  }

  /** Downloads the model of the local program. Whoever asks meanwhile waits for the same download. */
  install(): Promise<void> {
    return this.#installing(() => this.#download())
  }

  async #download(): Promise<void> {
    const manifestUrl = process.env['ORVENIX_SPEECH_MODEL_URL'] ?? SPEECH_MODEL_MANIFEST_URL
    const manifest = ModelManifest.parse(await readDownloadList(await reach(manifestUrl)))
    // It may take hours. Node itself gives up on a server that falls silent.
    const { body } = await reach(manifest.url, { signal: null })
    await mkdir(this.#folder, { recursive: true })
    const part = `${this.#model}.part`
    const digest = await saveDownload(body ?? new ReadableStream(), part)
    if (digest !== manifest.sha256) {
      await rm(part)
      throw new Refusal(502, 'checksum_mismatch', 'The downloaded speech model is damaged. Try again.')
    }
    await moveOver(part, this.#model)
  }

  /** Why the local program can't be used; nothing when it can. */
  #missing(): string {
    if (!this.#program('whisper-cli')) return 'The local speech model needs the program whisper-cli.'
    if (!this.#program('ffmpeg')) return 'The local speech model needs the program ffmpeg.'
    return existsSync(this.#model) ? '' : 'The local speech model is not installed. Download it in Settings → Voice.'
  }

  #program(name: string): string | null {
    return findProgram([name, join(this.#folder, name)])
  }

  async #inCloud(audio: File, language?: string): Promise<string> {
    const { apiKey = '', baseUrl } = this.#cloud.get() ?? {}
    const form = new FormData()
    form.set('file', audio)
    form.set('model', 'whisper-1') // the name by which all compatible services know their model
    if (language) form.set('language', language)
    const address = `${(baseUrl || DEFAULT_TRANSCRIPTION_URL).replace(/\/+$/, '')}/audio/transcriptions`
    const answer = await reach(address, { method: 'POST', body: form, headers: { authorization: `Bearer ${apiKey}` } })
    return z.object({ text: z.string() }).parse(await answer.json()).text
  }

  /** The program reads no recording as browsers make them, so it is converted first. Neither is kept. */
  async #here(audio: File, language = 'auto'): Promise<string> {
    const folder = await mkdtemp(join(tmpdir(), 'orvenix-speech-'))
    const [recording, wav] = [join(folder, 'recording'), join(folder, 'speech.wav')]
    const options = { timeout: PATIENCE_MS, maxBuffer: 2 ** 24 }
    try {
      await writeFile(recording, Buffer.from(await audio.arrayBuffer()))
      await run(
        this.#program('ffmpeg') ?? '',
        ['-v', 'error', '-i', recording, '-ar', '16000', '-ac', '1', wav],
        options,
      )
      const args = ['-m', this.#model, '-f', wav, '-l', language, '--no-timestamps', '--no-prints']
      const { stdout } = await run(this.#program('whisper-cli') ?? '', args, options)
      return stdout.replace(/\s+/g, ' ')
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }
}

const ServiceError = z.object({ error: z.object({ message: z.string() }) })

/** The answer of another service. Its refusal is told in its own words, never with the status 401 of our own routes. */
async function reach(address: string, init?: RequestInit): Promise<Response> {
  const { host } = new URL(address)
  let answer
  try {
    answer = await fetch(address, { signal: AbortSignal.timeout(PATIENCE_MS), ...init })
  } catch (error) {
    const { message, cause } = error as Error
    const reason = cause instanceof Error ? cause.message : message
    throw new Refusal(502, 'service_unreachable', `${host} can't be reached: ${reason}`)
  }
  if (answer.ok) return answer
  const told = ServiceError.safeParse(await answer.json().catch(() => null))
  const reason = told.data?.error.message ?? answer.statusText
  throw new Refusal(502, 'service_refused', `${host} answered ${answer.status}: ${reason}`)
}
