/*
 * Starts the desktop application's services in a fixed order, opens its window and takes
 * everything down again on quit. Start-up gathers environment values from the PCB and CAD bridges
 * into one record for the core service, registers the answers to page requests, and only then
 * opens the window. Two flags steer the end: `#quitting` stops start-up at its next check, and
 * `#ended` lets the final quit pass. A normal quit and a fatal failure share one teardown, which
 * runs at most once.
 */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '@orvenix/common/message-of'
import { type AutomationHandle, automationMode, startAppAutomation } from './automation/app-automation.ts'
import { CadSupervisor, resolveCadBackend, resolveInstalledCad } from './cad-bridge.ts'
import { answerCadRequests, createCadRuntime } from './cad-runtime/page-requests.ts'
import { CAD_RELEASE } from './cad-runtime/release.ts'
import { CoreSupervisor } from './core-supervisor.ts'
import { DeepLinks, registerUrlScheme } from './deep-links.ts'
import { ErrorReports, sentryTestRequested } from './error-reports.ts'
import { answerGeneralRequests } from './general-requests.ts'
import { adoptRuntimeId, type DesktopIdentity, developmentIconPath, systemLocaleEnv } from './identity.ts'
import { createAppMenu } from './menu.ts'
import { PcbSupervisor, resolvePcbBackend } from './pcb-bridge.ts'
import { localAuthEnabled } from './preferences.ts'
import { loginPath } from './login-path.ts'
import type { Shell } from './shell/shell.ts'
import { decideMediaPermission, NativeSpeech } from './speech.ts'
import { UpdateChecker } from './update-check.ts'
import { UpdateDownloader } from './update-download.ts'
import { createWindow } from './window.ts'

/** What the application runs beside its window, each from the moment it is started until the quit. */
export class Application {
  readonly #shell: Shell
  readonly #identity: DesktopIdentity
  readonly #runtimeId = adoptRuntimeId()
  readonly #links: DeepLinks
  readonly #reports: ErrorReports
  #pcbSupervisor: PcbSupervisor | null = null
  #cadSupervisor: CadSupervisor | null = null
  #supervisor: CoreSupervisor | null = null
  #automation: AutomationHandle | null = null
  /**
   * Set by `#quit` or `#fail`, whichever comes first, and never reset. Both are kept from running
   * a second teardown by it.
   */
  #quitting = false
  #ended = false

  constructor(shell: Shell, identity: DesktopIdentity) {
    this.#shell = shell
    this.#identity = identity
    this.#links = new DeepLinks(shell, process.argv)
    this.#reports = new ErrorReports(shell)
    registerUrlScheme(shell)
    shell.on('all-closed', () => {
      // A Mac keeps applications without a window in its dock. There the browser has no icon of ours to open one again.
      if (process.platform !== 'darwin' || shell.kind === 'chromium') shell.quit()
    })
    // The first quit is held while the services stop. `#quit` then calls `shell.quit()` again, and
    // with `#ended` set this handler lets it through. Quits that arrive in between are held too,
    // but start nothing.
    shell.on('before-quit', (hold) => {
      if (this.#ended) return
      hold()
      if (!this.#quitting) void this.#quit()
    })
    // A failure in the background must not take away the window with the user's unsaved work.
    process.on('uncaughtException', (error) => console.error('[main]', error))
  }

  run(): void {
    this.#start().catch((error: unknown) => this.#fail('main', error))
  }

  /** Everything in its order. A quit may come during each wait; then nothing more is started. */
  async #start(): Promise<void> {
    const [shell, identity, reports] = [this.#shell, this.#identity, this.#reports]
    await reports.start()
    await shell.ready()
    shell.setIdentity({ appUserModelId: identity.appUserModelId })
    shell.setPermissionPolicy(decideMediaPermission)
    const icon = developmentIconPath(shell.packaged)
    if (icon) shell.setDockIcon(icon)
    void reports.sendTest()
    // A Mac application opened from the Finder doesn't get the PATH that the user's login shell
    // sets up. It is replaced before the supervisors start, so that programs launched with this
    // environment can use it.
    if (shell.packaged && process.platform === 'darwin') {
      const path = await loginPath()
      if (path) process.env['PATH'] = path
    }

    // Filled step by step and changed in place; a later step overwrites an equal name.
    // `#activateCadRuntime` adds to this same object before it restarts the core.
    const coreExtraEnv: Record<string, string> = reports.coreEnv()
    // The PCB bridge is required, so its failure ends the application. The supervisor is stored
    // before its start is awaited, which lets the teardown reach it if a quit comes meanwhile.
    try {
      this.#pcbSupervisor = new PcbSupervisor(resolvePcbBackend(shell.resourcesDir))
      Object.assign(coreExtraEnv, await this.#pcbSupervisor.start())
    } catch (error) {
      return this.#fail('pcb', error)
    }
    if (this.#quitting) return
    // A CAD bridge that doesn't start is only logged, and the core starts without its values. A
    // packaged application passes null here; its bundle comes later, through
    // `#activateCadRuntime`.
    try {
      this.#cadSupervisor = new CadSupervisor(shell.packaged ? null : resolveCadBackend(shell))
      Object.assign(coreExtraEnv, await this.#cadSupervisor.start())
    } catch (error) {
      console.error(`[cad] ${messageOf(error)}`)
    }
    if (this.#quitting) return
    Object.assign(coreExtraEnv, systemLocaleEnv(shell))
    if (process.env['ORVENIX_HOME']) coreExtraEnv['ORVENIX_HOME'] = process.env['ORVENIX_HOME']

    const supervisor = new CoreSupervisor(shell, {
      localAuth: localAuthEnabled(shell.userDataDir(), identity.devProfile),
      runtimeId: this.#runtimeId,
      binaryOverride: process.env['ORVENIX_CORE_BIN'],
      extraEnv: coreExtraEnv,
      devProfile: identity.devProfile,
    })
    this.#supervisor = supervisor
    const { installAppMenu, popupAppMenu } = createAppMenu(shell, CAD_RELEASE)
    installAppMenu()
    const speechProgram = shell.packaged
      ? join(shell.resourcesDir, 'speech', 'orvenix-speech')
      : join(shell.launcher.appDir ?? '', 'out', 'native', 'orvenix-speech')
    new NativeSpeech(speechProgram).answerPage(shell)
    answerGeneralRequests({ shell, supervisor, popupAppMenu })
    reports.answerPage()
    this.#links.answerPage()
    // Attached before `supervisor.start()`, so that the first 'ready' isn't missed.
    supervisor.on('status', (info) => {
      if (info.status.state === 'ready') void reports.followCore(info)
    })
    // The token is handed over as a function and read when needed, so a restart of the core can't
    // leave the bridge with an old one.
    this.#automation = await startAppAutomation(shell, () => supervisor.currentToken)
    // A quit during the wait found `#automation` still null and could not stop it, so that is done
    // here.
    if (this.#quitting) return this.#automation?.stop()
    const updates = new UpdateChecker(shell, process.env['ORVENIX_UPDATE_URL'])
    updates.answerPage()
    new UpdateDownloader(shell, updates).answerPage()
    if (process.env['ORVENIX_UPDATE_CHECK'] !== '0') updates.start()

    // Not awaited, so the window can open while the core is still coming up. The CAD callback does
    // wait for it, because it ends with a restart of the core.
    const coreStarted = supervisor.start()
    const cadRuntime = createCadRuntime(shell, async (bundle) => {
      await coreStarted
      await this.#activateCadRuntime(bundle, coreExtraEnv)
    })
    const hasDevelopedCad = !shell.packaged && 'ORVENIX_QEL_CAD_BRIDGE_URL' in coreExtraEnv
    answerCadRequests(shell, cadRuntime, hasDevelopedCad)
    if (shell.packaged) {
      coreStarted
        .then(() => cadRuntime.initialize())
        .catch((error: unknown) => console.error(`[cad] optional runtime unavailable: ${String(error)}`))
    }
    const openWindow = () =>
      createWindow(shell, {
        title: identity.productName,
        icon,
        errorReporting: reports.active,
        sentryTest: sentryTestRequested(),
        automation: automationMode(shell.packaged) !== null,
        devBuild: identity.devProfile,
      })
    openWindow()
    // Without the variable this is NaN, which is not above 0, so no timer is set. With "5000" the
    // application quits after five seconds, by way of the usual 'before-quit' teardown.
    const smokeMs = Number(process.env['ORVENIX_SMOKE_MS'])
    if (smokeMs > 0) setTimeout(() => shell.quit(), smokeMs)
    shell.on('activate', () => {
      if (shell.windows().length === 0 && !this.#quitting) openWindow()
    })
  }

  /** Starts the bridge of an installed CAD runtime, and the core service anew with its address. */
  async #activateCadRuntime(bundle: string, coreExtraEnv: Record<string, string>): Promise<void> {
    if (this.#quitting) return
    const shell = this.#shell
    const preferences = join(shell.userDataDir(), 'cad-preferences')
    await mkdir(preferences, { recursive: true })
    // The old bridge is stopped before its successor starts, and the core restarts last: a running
    // process doesn't see later changes to the environment it was given.
    await this.#cadSupervisor?.stop()
    if (this.#quitting) return
    this.#cadSupervisor = new CadSupervisor(resolveInstalledCad(shell.resourcesDir, bundle, preferences))
    Object.assign(coreExtraEnv, await this.#cadSupervisor.start())
    // The teardown may have called `stop()` while this start was still under way, so the bridge is
    // stopped once it is up.
    if (this.#quitting) return this.#cadSupervisor.stop()
    await this.#supervisor?.restart()
  }

  /** Runs once, when every window has closed; then the application really ends. */
  async #quit(): Promise<void> {
    this.#quitting = true
    await this.#endServices()
    // Must be set before `shell.quit()`, or the 'before-quit' handler would hold this quit as
    // well.
    this.#ended = true
    this.#shell.quit()
  }

  /** Without this there is no application. What was started already must not stay behind. */
  async #fail(tag: string, error: unknown): Promise<void> {
    if (this.#quitting) return
    this.#quitting = true
    console.error(`[${tag}] fatal: ${messageOf(error)}`)
    await this.#endServices()
    // `#ended` is still false here, so a plain `shell.quit()` would be held for good.
    this.#shell.exit(1)
  }

  async #endServices(): Promise<void> {
    // Functions, so that each step begins only when the one before is over: first the way in for
    // other programs, then the core, then the bridges whose values it was given, and the reports
    // last. A service that was never started is null and is passed over.
    const steps = [
      () => this.#automation?.stop(),
      () => this.#supervisor?.stop({ shutdown: true, last: true }),
      () => Promise.all([this.#pcbSupervisor?.stop(), this.#cadSupervisor?.stop()]),
      () => this.#reports.flush(),
    ]
    for (const step of steps) {
      // Caught for each step, so that one service that fails to stop doesn't keep the later ones
      // running.
      try {
        await step()
      } catch (error) {
        console.error(`[main] while quitting: ${messageOf(error)}`)
      }
    }
  }
}
