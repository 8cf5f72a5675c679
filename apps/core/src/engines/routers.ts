import { existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { WIREWRIGHT_MANIFEST_URL } from '@orvenix/common/addresses'
import { isLoopback } from '@orvenix/common/loopback'
import { readDownloadList, saveDownload } from '@orvenix/common/node/download'
import { moveOver } from '@orvenix/common/node/move-over'
import { messageOf } from '@orvenix/common/message-of'
import { count, Hash, url } from '@orvenix/model/fields'
import type { RouterCatalog, RouterProgress, RouterSnapshot } from '@orvenix/model/routers'
import type { Settings } from '@orvenix/model/settings'
import * as z from 'zod'
import { Refusal } from '../base/refusal.ts'
import { storedRecord, type StoredRecord } from '../base/stored-record.ts'
import { VERSION } from '../base/version.ts'

/** Some programs write it in capitals. */
const Sha256 = z.string().toLowerCase().pipe(Hash)

/** The programs that can be downloaded, by system and processor as in "linux-x64". */
const Manifest = z.object({
  version: z.string(),
  programs: z.record(z.string(), z.object({ url, sha256: Sha256, size: count })),
})

const PLATFORM = `${process.platform}-${process.arch}`
const WIREWRIGHT = 'wirewright'

/** The routers that can be chosen, those to install, and the one that the user has pinned. */
export class Routers {
  readonly #settings: StoredRecord<Settings>
  readonly #program: string
  readonly #installed: StoredRecord<{ version: string }>
  #install?: { abort: AbortController; progress: RouterProgress }
  #error?: string

  constructor({ home, settings }: { home: string; settings: StoredRecord<Settings> }) {
    const folder = join(home, 'routers', WIREWRIGHT)
    this.#settings = settings
    this.#program = join(folder, process.platform === 'win32' ? 'wirewright.exe' : 'wirewright')
    this.#installed = storedRecord(join(folder, 'installed.json'), z.object({ version: z.string() }), { version: '' })
  }

  catalog(): RouterCatalog {
    return {
      routers: [GRID_ROUTER, this.#wirewright(), ...this.#routingTools()],
      preferredRouter: this.#settings.get().preferredRouter ?? undefined,
      needsEngines: false,
    }
  }

  /** Begins an installation. How it goes on stands in the catalog. */
  install(id: string): void {
    downloadable(id)
    if (this.#install) return
    const install = { abort: new AbortController(), progress: { received: 0, total: 0, phase: 'resolving' as const } }
    this.#install = install
    this.#error = undefined
    void this.#download(install)
      .catch((error: unknown) => {
        if (!install.abort.signal.aborted) this.#error = messageOf(error)
      })
      .finally(() => (this.#install = undefined))
  }

  cancel(id: string): void {
    downloadable(id)
    this.#install?.abort.abort()
  }

  /** Also takes back what is left of an installation that failed. */
  async uninstall(id: string): Promise<void> {
    downloadable(id)
    this.#install?.abort.abort()
    this.#error = undefined
    await rm(this.#program, { force: true })
    const { preferredRouter } = this.#settings.get()
    if (preferredRouter === id) this.#settings.set({ ...this.#settings.get(), preferredRouter: null })
  }

  close(): void {
    this.#install?.abort.abort()
  }

  async #download(install: { abort: AbortController; progress: RouterProgress }): Promise<void> {
    const { signal } = install.abort
    const address =
      process.env['ORVENIX_WIREWRIGHT_MANIFEST_URL'] ||
      this.#settings.get().wirewrightManifestUrl ||
      WIREWRIGHT_MANIFEST_URL
    const answer = await answerOf(address, signal)
    const manifest = Manifest.safeParse(await readDownloadList(answer).catch(() => null))
    if (!manifest.success) throw new Error(`${address} isn’t the manifest of a router.`)
    const { version, programs } = manifest.data
    const program = programs[PLATFORM]
    if (!program) throw new Error(`There is no program for ${PLATFORM}.`)

    const { size: total, sha256 } = program
    const { body } = await answerOf(program.url, signal)
    if (!body) throw new Error(`${program.url} gave nothing.`)
    await mkdir(join(this.#program, '..'), { recursive: true })
    const part = `${this.#program}.part`
    const onReceived = (received: number) => {
      if (received > total) throw new Error('The download is larger than its manifest says.')
      install.progress = { received, total, phase: 'downloading' }
    }
    const found = await saveDownload(body, part, { signal, mode: 0o700, onReceived })
    install.progress = { received: total, total, phase: 'verifying' }
    if (found !== sha256) {
      await rm(part, { force: true })
      throw new Error('The download isn’t what its manifest names: its SHA-256 differs.')
    }
    await moveOver(part, this.#program)
    this.#installed.set({ version })
  }

  #wirewright(): RouterSnapshot {
    const named = process.env['WIREWRIGHT_BIN']
    const isNamed = named !== undefined && existsSync(named)
    const path = isNamed ? named : this.#program
    const isInstalled = existsSync(path)
    const version = isNamed ? '' : this.#installed.get().version
    return {
      id: WIREWRIGHT,
      displayName: 'Wirewright',
      description: 'A router for differential pairs and matched lengths, as a program of its own.',
      strengths: ['Differential pairs', 'Matched lengths'],
      license: 'See its publisher',
      version,
      homepage: '',
      install: 'download',
      installHint: isNamed ? `It is taken from ${named}.` : 'It is downloaded from the address of its manifest.',
      state: this.#install ? 'installing' : isInstalled ? 'installed' : this.#error ? 'failed' : 'not_installed',
      ready: isInstalled,
      ...(isInstalled ? { path, versionInstalled: version, runtime: UNUSED } : { notice: UNUSED.reason }),
      overriddenBy: isNamed ? 'WIREWRIGHT_BIN' : undefined,
      progress: this.#install?.progress,
      error: this.#error,
    }
  }

  /** The build of KiCadRoutingTools that the user has named, if any. There is none to download. */
  #routingTools(): RouterSnapshot[] {
    const { krtDir } = this.#settings.get()
    const path = krtDir || process.env['ORVENIX_KRT_DIR']
    if (!path) return []
    const isComplete = ['src/plugins', 'venv'].every((part) => existsSync(join(path, part)))
    return [
      {
        id: 'krt',
        kind: 'engine',
        displayName: 'KiCadRoutingTools',
        description: 'An engine for steps of the board workflow.',
        strengths: [],
        license: 'See its publisher',
        version: '',
        homepage: '',
        install: 'bundled',
        state: 'installed',
        ready: isComplete,
        runtime: UNUSED,
        installHint: isComplete ? `It is taken from ${path}.` : `${path} has no folders src/plugins and venv.`,
        path,
        overriddenBy: krtDir ? 'krtDir' : 'ORVENIX_KRT_DIR',
      },
    ]
  }
}

const UNUSED = { ready: false, reason: 'This core service routes with its own grid router only.' }

const GRID_ROUTER: RouterSnapshot = {
  id: 'qel_router',
  displayName: 'Grid router',
  description: 'The small router of this core service: it searches a grid on the board’s copper layers.',
  strengths: ['Small boards', 'Nothing to install'],
  license: 'Part of this application',
  version: VERSION,
  homepage: '',
  install: 'bundled',
  state: 'bundled',
  ready: true,
  installHint: 'It comes with the application.',
}

function downloadable(id: string): void {
  if (id !== WIREWRIGHT) throw new Refusal(409, 'not_downloadable', 'This router can’t be downloaded.')
}

async function answerOf(address: string, signal: AbortSignal): Promise<Response> {
  const isSafe = isLoopback(address) || (URL.canParse(address) && new URL(address).protocol === 'https:')
  if (!isSafe) throw new Error(`${address} isn’t an HTTPS address.`)
  let answer: Response
  try {
    answer = await fetch(address, { signal })
  } catch (error) {
    throw new Error(`${address} can’t be reached.`, { cause: error })
  }
  if (!answer.ok) throw new Error(`${address} answers with status ${answer.status}.`)
  return answer
}
