import type { RouterSnapshot } from '@orvenix/model/routers'
import { formatBytes } from '../../kit/byte-size.ts'

/** Whether a routing run can use it now: it is installed, and what runs it is there. */
export const routerUsable = ({ ready, runtime }: RouterSnapshot): boolean => ready && runtime?.ready !== false

/** Engines are run by the board tools, never chosen for a routing run. */
export const isEngine = ({ kind }: RouterSnapshot): boolean => kind === 'engine'

const AUTOMATIC = ['freerouting', 'qel_router']

/** What routes where nobody has chosen, as far as the core service has it: each where the one before it can't. */
export const automaticRouters = (routers: readonly RouterSnapshot[]): RouterSnapshot[] =>
  AUTOMATIC.flatMap((id) => routers.find((router) => router.id === id) ?? [])

/** Why it can't be chosen, in two words. */
export function notReadyNote({ ready, state }: RouterSnapshot): string {
  if (ready) return 'engine unavailable'
  if (state === 'installing') return 'installing'
  if (state === 'failed') return 'install failed'
  return state === 'installed' ? 'not built' : 'not installed'
}

export const canCancel = ({ state }: RouterSnapshot): boolean => state === 'installing'

export const canInstall = ({ install, state }: RouterSnapshot): boolean =>
  install === 'download' && (state === 'not_installed' || state === 'failed')

/** A version, unless it only says that the router comes with the application. */
const named = (version: string | undefined) => (version && version !== 'bundled' ? ` ${version}` : '')

/** How far the router is from being used. */
export function stateLabel(router: RouterSnapshot): string {
  const { state, ready, versionInstalled, version, overriddenBy } = router
  if (ready && !routerUsable(router)) return `${state === 'bundled' ? 'bundled' : 'installed'} · unavailable`
  if (state === 'bundled') return `bundled${named(versionInstalled)}`
  if (state === 'installed') {
    if (!ready) return isEngine(router) ? 'incomplete' : 'source only · not built'
    return `installed${named(versionInstalled ?? version)}${overriddenBy ? ` (${overriddenBy})` : ''}`
  }
  if (state === 'installing') return installingLabel(router)
  return state === 'failed' ? 'failed' : 'not installed'
}

function installingLabel({ progress }: RouterSnapshot): string {
  const { phase, received = 0, total = 0 } = progress ?? {}
  if (phase === 'verifying' || phase === 'extracting') return phase
  if (phase === 'setup') return 'setting up'
  return phase !== 'resolving' && total > 0 ? `installing ${Math.round((100 * received) / total)}%` : 'installing'
}

export interface InstallProgress {
  /** From 0 to 1; null while nobody knows how much is left. */
  fraction: number | null
  text: string
}

export function installProgressView({ state, progress }: RouterSnapshot): InstallProgress | null {
  if (state !== 'installing') return null
  const { phase, received = 0, total = 0 } = progress ?? {}
  if (phase === 'resolving') return { fraction: null, text: 'Looking for a published binary…' }
  if (phase === 'verifying') return { fraction: 1, text: 'Verifying checksum…' }
  if (phase === 'extracting') return { fraction: 1, text: 'Extracting…' }
  if (phase === 'setup') return { fraction: null, text: 'Setting up Python (venv, numpy, scipy, shapely)…' }
  const done = `Downloading ${formatBytes(received)}`
  return total > 0
    ? { fraction: Math.min(1, received / total), text: `${done} / ${formatBytes(total)}` }
    : { fraction: null, text: done }
}
