/*
 * Takes the asset that the update checker found through one run at a time: reuse a whole copy
 * already in the folder, or else stream to a `.part` file, compare digests and only then give it
 * its final name. Each step replaces `#state` through `#change`, which also notifies the windows,
 * so a page that asks and one that listens learn the same. A failed transfer ends as an error
 * state, not as a rejected promise. `open` needs the done state, which carries the path.
 */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { saveDownload } from '@orvenix/common/node/download'
import { moveOver } from '@orvenix/common/node/move-over'
import type { ReleaseAsset, UpdateDownloadState } from '@orvenix/model/releases'
import { openOrShow } from './openable-path.ts'
import { answer, notifyWindows } from './page-channels.ts'
import type { Shell } from './shell/shell.ts'
import type { UpdateChecker } from './update-check.ts'

const PROGRESS_MS = 150

/** Downloads the installer of a newer release, proves that it is the published one, and lets the system open it. */
export class UpdateDownloader {
  readonly #shell: Shell
  readonly #checker: UpdateChecker
  readonly #folder: string
  #state: UpdateDownloadState = { state: 'idle' }
  /**
   * Set exactly while a download runs, so it is both the lock against a second one and the handle
   * for cancelling.
   */
  #abort: AbortController | null = null

  constructor(shell: Shell, checker: UpdateChecker, folder = shell.downloadsDir()) {
    this.#shell = shell
    this.#checker = checker
    this.#folder = folder
  }

  get state(): UpdateDownloadState {
    return this.#state
  }

  answerPage(): void {
    answer(this.#shell, 'orvenix:update-download-state', () => this.#state)
    answer(this.#shell, 'orvenix:download-update', () => this.download())
    answer(this.#shell, 'orvenix:cancel-update-download', () => this.cancel())
    answer(this.#shell, 'orvenix:open-update', () => this.open())
  }

  cancel(): void {
    // Only signals. The state turns idle later, when the aborted transfer throws inside `#fetch`.
    this.#abort?.abort()
  }

  /** Returns when the download has ended, or at once while another one runs. */
  async download(): Promise<UpdateDownloadState> {
    // Nothing is awaited between this test and the assignment below, so two calls can't both get
    // past it.
    if (this.#abort) return this.#state
    const abort = new AbortController()
    this.#abort = abort
    try {
      // A null leads to a new check below, both after an error and when nothing has been checked
      // yet.
      const last = this.#state.state === 'error' ? null : this.#checker.last // the feed may have moved on
      const { asset, latest, updateAvailable } = last ?? (await this.#checker.check())
      if (!updateAvailable || !asset || !latest) {
        return this.#change({ state: 'error', message: 'No update available for this platform.' })
      }
      // Without `await`, `finally` would clear `#abort` as soon as the transfer began, and with it
      // the lock and the means to cancel.
      return await this.#fetch(asset, latest.version, abort.signal)
    } finally {
      this.#abort = null
    }
  }

  async #fetch(asset: ReleaseAsset, version: string, signal: AbortSignal): Promise<UpdateDownloadState> {
    const { filename, sha256 } = asset
    const target = join(this.#folder, filename)
    try {
      // Refuses an empty name, `.`, `..` and names with a slash or backslash: `join` would turn
      // `../.bashrc` into a path outside the folder. It has to come before `target` is first used
      // on disk.
      if (/^\.{0,2}$|[\\/]/.test(filename)) throw new Error('The update names a file outside the download folder.')
      if (await fileMatches(target, asset)) {
        return this.#change({ state: 'done', version, filename, path: target, sha256 })
      }
      const part = `${target}.part`
      await mkdir(this.#folder, { recursive: true })
      const received = await this.#stream(asset, version, part, signal)
      this.#change({ state: 'verifying', version, filename })
      // Here `received` is the digest of the bytes that came, not their number as in `#stream`.
      if (received !== sha256) {
        await rm(part, { force: true })
        throw new Error(`Checksum mismatch: expected ${sha256.slice(0, 12)}…, got ${received.slice(0, 12)}…`)
      }
      await moveOver(part, target)
      return this.#change({ state: 'done', version, filename, path: target, sha256 })
    } catch (error) {
      // The signal decides, not the kind of error, since an abort can surface from the request as
      // well as from the stream.
      if (signal.aborted) return this.#change({ state: 'idle' })
      return this.#change({ state: 'error', version, message: (error as Error).message })
    }
  }

  /** Gives the digest of what came. */
  async #stream(asset: ReleaseAsset, version: string, file: string, signal: AbortSignal): Promise<string> {
    const { filename, url, size: total } = asset
    const report = (received: number, bytesPerSecond: number | null) => {
      // A total of 0 gives no share. The cap holds when more comes than was announced: 330 of 300
      // bytes would be 1.1.
      const percent = total > 0 ? Math.min(1, received / total) : null
      this.#change({ state: 'downloading', version, filename, received, total, percent, bytesPerSecond })
    }
    report(0, null)
    const response = await fetch(url, { headers: { accept: 'application/octet-stream' }, signal })
    if (!response.ok || !response.body) throw new Error(`Download failed: HTTP ${response.status}`)

    const begun = Date.now()
    let reportedAt = -Infinity
    let received = 0
    const digest = await saveDownload(response.body, file, {
      signal,
      onReceived(bytes) {
        // Noted even when the report is skipped, so that the final report below has the full
        // count.
        received = bytes
        const now = Date.now()
        if (now - reportedAt <= PROGRESS_MS) return // a fast transfer would flood the page
        reportedAt = now
        const seconds = (now - begun) / 1000
        // The mean since the body began: 3,000,000 bytes after 2 seconds give 1,500,000. Over the
        // first half second the figure would jump about, so it is null.
        report(bytes, seconds > 0.5 ? bytes / seconds : null)
      },
    })
    report(received, null)
    return digest
  }

  /** Gives an empty text, or why the system couldn't open the installer. */
  async open(): Promise<string> {
    if (this.#state.state !== 'done') return 'Nothing downloaded yet.'
    return openOrShow(this.#shell, this.#state.path)
  }

  #change(state: UpdateDownloadState): UpdateDownloadState {
    this.#state = state
    notifyWindows(this.#shell, 'orvenix:update-download', state)
    return state
  }
}

/** Whether an earlier download of the same installer is still there, whole. */
async function fileMatches(file: string, { size, sha256 }: ReleaseAsset): Promise<boolean> {
  try {
    // A wrong size settles it without reading the whole file. An equal size proves nothing yet, so
    // the digest follows.
    if ((await stat(file)).size !== size) return false
    const hash = createHash('sha256')
    await pipeline(createReadStream(file), hash)
    return hash.digest('hex') === sha256
  } catch {
    return false
  }
}
