import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rm, statfs, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { saveDownload } from '@orvenix/common/node/download'
import { moveOver } from '@orvenix/common/node/move-over'
import type { CadRuntimeManifest, CadRuntimeState } from '../../bridge/contract/channels.ts'
import { CAD_RELEASE } from './release.ts'

const APP = 'CADRuntime.app'
const LOCK = 'install.lock'
const WORK = '.install-'
const RESERVE_BYTES = 128 * 1024 * 1024

export interface InstallSteps {
  /** The folder that keeps the runtime. */
  cache: string
  /** Proves that an application is the published one, and gives the path of its "bundle.json". */
  verify: (app: string) => Promise<string>
  unpack: (archive: string, folder: string, maxBytes: number) => Promise<void>
  /** Lets the core service work with it. */
  activate: (bundle: string) => Promise<void>
  /** Of the disk that holds the folder. */
  freeBytes?: (folder: string) => Promise<number>
}

export const installedApp = (cache: string): string => join(cache, CAD_RELEASE, APP)

export const putToUse = async (app: string, { verify, activate }: InstallSteps): Promise<void> =>
  activate(await verify(app))

/** Removes what a process left that ended while it installed. One that still installs must not be disturbed. */
export async function clearInterruptedInstall(cache: string): Promise<void> {
  const lock = join(cache, LOCK)
  const holder = Number(await readFile(lock, 'utf8').catch(() => ''))
  if (Number.isInteger(holder) && holder > 0 && isAlive(holder)) {
    throw new Error('CAD installation is active in another window')
  }
  await rm(lock, { force: true })
  for (const name of await readdir(cache)) {
    if (name.startsWith(WORK)) await rm(join(cache, name), { recursive: true, force: true })
  }
}

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ESRCH') return false
    throw error
  }
}

/**
 * Downloads the runtime, proves it and puts it to use. An installed one stays unless it fails and its replacement is
 * ready. A failure leaves nothing else behind.
 */
export async function installRuntime(
  offer: CadRuntimeManifest,
  steps: InstallSteps,
  signal: AbortSignal,
  report: (progress: CadRuntimeState) => void,
): Promise<void> {
  const { cache, unpack, verify, freeBytes = freeDiskBytes } = steps
  // The download and the installed files exist side by side for a while. To be known before there is a lock: a full disk
  // would take the file but not its content, and the file would stay in the way of the next attempt.
  if ((await freeBytes(cache)) < offer.downloadBytes + offer.installedBytes + RESERVE_BYTES) {
    throw new Error('Not enough free space for the CAD runtime download and atomic installation')
  }
  const lock = join(cache, LOCK)
  await writeFile(lock, String(process.pid), { flag: 'wx', mode: 0o600 })
  const work = join(cache, `${WORK}${process.pid}`)
  try {
    const archive = join(work, 'runtime.zip.part')
    const extracted = join(work, 'extracted')
    await mkdir(extracted, { recursive: true })
    await downloadRuntime(offer, archive, signal, (received) => report({ status: 'downloading', received }))
    report({ status: 'verifying' })
    await unpack(archive, extracted, offer.installedBytes)
    signal.throwIfAborted()
    await verify(join(extracted, APP))
    signal.throwIfAborted()
    await replaceInstalled(extracted, steps)
  } finally {
    await rm(work, { recursive: true, force: true })
    await rm(lock, { force: true })
  }
}

async function downloadRuntime(
  { url, downloadBytes, sha256 }: CadRuntimeManifest,
  file: string,
  signal: AbortSignal,
  report: (received: number) => void,
): Promise<void> {
  report(0)
  const response = await fetch(url, { signal })
  if (!response.ok || !response.body) throw new Error(`CAD download failed (${response.status})`)
  let received = 0
  const digest = await saveDownload(response.body, file, {
    signal,
    mode: 0o600,
    onReceived(bytes) {
      signal.throwIfAborted()
      if (bytes > downloadBytes) throw new Error('CAD download exceeds advertised size')
      received = bytes
      report(received)
    },
  })
  if (received !== downloadBytes || digest !== sha256) throw new Error('CAD runtime checksum or size mismatch')
}

async function replaceInstalled(extracted: string, steps: InstallSteps): Promise<void> {
  const app = installedApp(steps.cache)
  const folder = join(steps.cache, CAD_RELEASE)
  const rejected = join(steps.cache, `.rejected-${Date.now()}`)
  if (existsSync(folder)) {
    try {
      return await putToUse(app, steps)
    } catch {
      await moveOver(folder, rejected)
    }
  }
  try {
    await moveOver(extracted, folder)
  } catch (error) {
    if (existsSync(rejected)) await moveOver(rejected, folder)
    throw error
  }
  await putToUse(app, steps)
}

async function freeDiskBytes(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize
}
