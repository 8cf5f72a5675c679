/*
 * Builds the runtime manager from this computer's folder, platform and system version, and
 * connects it to the page's requests. State, preparation and reconnection go straight to the
 * manager, while a download first passes through the consent object, which asks the user.
 */
import { release } from 'node:os'
import { join } from 'node:path'
import type { CadRuntimeState } from '../../bridge/contract/channels.ts'
import { answer } from '../page-channels.ts'
import type { Shell } from '../shell/shell.ts'
import { CadRuntimeConsent, confirmDownload } from './consent.ts'
import { unpackCadMacApp, verifyCadMacApp } from './mac-app.ts'
import { CadRuntimeManager } from './runtime-manager.ts'

/**
 * `release()` gives the Darwin version, whose major number is 24 on macOS 15: "24.1.0" parses to
 * 24 and passes, "23.6.0" to 23 and fails.
 */
const DARWIN_OF_MACOS_15 = 24

/** The runtime on this computer; `activate` lets the core service work with it. */
export const createCadRuntime = (
  shell: Pick<Shell, 'userDataDir'>,
  activate: (bundle: string) => Promise<void>,
): CadRuntimeManager =>
  new CadRuntimeManager({
    cache: join(shell.userDataDir(), 'cad-runtimes'),
    target: `${process.platform}-${process.arch}`,
    supportedOS: process.platform === 'darwin' && Number.parseInt(release()) >= DARWIN_OF_MACOS_15,
    installedApps: ['/Applications/CADRuntime.app'],
    verify: verifyCadMacApp,
    unpack: unpackCadMacApp,
    activate,
  })

/** `developed` says that a developer's own CAD bridge runs already: then no runtime is needed. */
export function answerCadRequests(shell: Shell, manager: CadRuntimeManager, developed: boolean): void {
  const consent = new CadRuntimeConsent(manager, (offer) => confirmDownload(shell, offer))
  const ready: CadRuntimeState = { status: 'ready' }
  answer(shell, 'orvenix:cad-runtime-state', () => (developed ? ready : manager.state()))
  answer(shell, 'orvenix:prepare-cad-runtime', () => (developed ? ready : manager.prepare()))
  answer(shell, 'orvenix:reconnect-cad-runtime', () => (developed ? ready : manager.reconnect()))
  answer(shell, 'orvenix:download-cad-runtime', () => consent.request())
  answer(shell, 'orvenix:defer-cad-runtime', () => manager.defer())
  answer(shell, 'orvenix:cancel-cad-runtime', () => {
    // Withdraws a question that is still open, so that a late yes starts nothing; `defer` then
    // aborts an install that already runs.
    consent.cancel()
    return manager.defer()
  })
}
