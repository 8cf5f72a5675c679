/*
 * Turns a shell's small link to the host into the object that the page sees. Most members send one
 * request on a fixed channel and hand back its promise; others subscribe to notices or hold flags
 * read once from the start arguments. Links to open something take a longer path: they are
 * checked, kept while nobody listens, and then given to a subscriber or to whoever asks first. The
 * object therefore keeps state, a single slot for each of the two kinds of link.
 */
import { record } from '@orvenix/common/record'
import type { OpenCatalogIntent, OpenSharedProjectIntent } from '@orvenix/model/links'
import type { DesktopBridge, HostNotices, HostRequests, Unsubscribe } from '../contract/channels.ts'

/** How the bridge script of a shell reaches the host. */
export interface HostLink {
  platform: string
  /** The start arguments that the host gave this page. */
  pageArgs: readonly string[]
  zoomFactor(): number
  /** Rejects with the host's own message. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  on(notice: string, listener: (payload: unknown) => void): Unsubscribe
}

/** The object that the page sees as "orvenix". */
export function createBridge(link: HostLink): DesktopBridge {
  // The channel's name decides the types of arguments and result. The result is only cast, so what
  // the host answers reaches the page unchecked.
  const request = <K extends keyof HostRequests>(channel: K, ...args: Parameters<HostRequests[K]>) =>
    link.invoke(channel, ...args) as Promise<ReturnType<HostRequests[K]>>
  // Each subscription passes a new function to the link, so one callback may be subscribed twice
  // and each subscription ended by itself. The payload is cast, not checked.
  const subscribe =
    <K extends keyof HostNotices>(notice: K) =>
    (callback: (payload: HostNotices[K]) => void) =>
      link.on(notice, (payload) => callback(payload as HostNotices[K]))
  // `flag('dev-build')` is true when the start arguments contain exactly `--orvenix-dev-build`; an
  // argument with a value behind it does not match.
  const flag = (name: string) => link.pageArgs.includes(`--orvenix-${name}`)

  // Both are set up while the bridge is built, so that a link arriving before the page's first
  // subscription is already caught.
  const sharedProjects = intents(link, 'orvenix:open-shared-project', readSharedProject, () =>
    request('orvenix:pending-open-shared-project'),
  )
  const catalog = intents(link, 'orvenix:open-catalog', readCatalog, () => request('orvenix:pending-open-catalog'))

  return {
    platform: link.platform,
    copyText: (text) => request('orvenix:copy-text', text),
    nativeSpeech: {
      status: (language) => request('orvenix:speech-status', language),
      prepare: (language, id) => request('orvenix:speech-prepare', language, id),
      transcribe: (speech) => request('orvenix:speech-transcribe', speech),
      cancel: (id) => request('orvenix:speech-cancel', id),
    },
    // Asked anew at each call, since the zoom can change while the page is open.
    getZoomFactor: () => link.zoomFactor(),
    cadRuntimeState: () => request('orvenix:cad-runtime-state'),
    reconnectCadRuntime: () => request('orvenix:reconnect-cad-runtime'),
    prepareCadRuntime: () => request('orvenix:prepare-cad-runtime'),
    downloadCadRuntime: () => request('orvenix:download-cad-runtime'),
    deferCadRuntime: () => request('orvenix:defer-cad-runtime'),
    cancelCadRuntime: () => request('orvenix:cancel-cad-runtime'),
    errorReporting: flag('error-reporting'),
    sentryTest: flag('sentry-test'),
    automationEnabled: flag('automation'),
    devBuild: flag('dev-build'),
    fillsWindow: flag('fills-window'),
    setTheme: (themeId) => request('orvenix:set-theme', themeId),
    setErrorReporting: (enabled) => request('orvenix:set-error-reporting', enabled),
    setSentryUser: (user) => request('orvenix:set-sentry-user', user),
    coreInfo: () => request('orvenix:core-info'),
    showAppMenu: (position) => request('orvenix:show-app-menu', position),
    // Unlike the other notices this one is checked: a payload that is not text is dropped without
    // a call.
    onMenu: (callback) =>
      link.on('orvenix:menu', (command) => {
        if (typeof command === 'string') callback(command)
      }),
    restartCore: () => request('orvenix:core-restart'),
    onCoreStatus: subscribe('orvenix:core-status'),
    openExternal: (url) => request('orvenix:open-external', url),
    openPath: (path) => request('orvenix:open-path', path),
    openLogs: () => request('orvenix:open-logs'),
    pickDirectory: () => request('orvenix:pick-directory'),
    pickFile: (options = {}) => request('orvenix:pick-file', options),
    localAuthAllowed: () => request('orvenix:local-auth-allowed'),
    setLocalAuth: (enabled) => request('orvenix:set-local-auth', enabled),
    updateStatus: () => request('orvenix:update-status'),
    checkForUpdates: () => request('orvenix:check-updates'),
    onUpdateStatus: subscribe('orvenix:update-status'),
    updateDownloadState: () => request('orvenix:update-download-state'),
    downloadUpdate: () => request('orvenix:download-update'),
    cancelUpdateDownload: () => request('orvenix:cancel-update-download'),
    openUpdate: () => request('orvenix:open-update'),
    onUpdateDownload: subscribe('orvenix:update-download'),
    pendingOpenSharedProject: sharedProjects.pending,
    onOpenSharedProject: sharedProjects.subscribe,
    pendingOpenCatalog: catalog.pending,
    onOpenCatalog: catalog.subscribe,
  }
}

/**
 * Links to open something. The host counts one as delivered when it has sent it, but the page listens only while it
 * has a core service: one that nobody took is kept here for the next who listens or asks.
 */
function intents<T>(
  link: HostLink,
  notice: string,
  read: (payload: unknown) => T | null,
  ask: () => Promise<T | null>,
) {
  const listeners = new Set<(intent: T) => void>()
  // There is one slot, so a newer link replaces an older one that nobody took.
  let kept: T | null = null
  // Empties the slot before anyone sees the link, so neither a second delivery nor a question from
  // within a listener can get it again.
  const take = () => {
    const intent = kept
    kept = null
    return intent
  }
  // Takes the link only when someone listens; otherwise it stays in the slot. All who listen at
  // that moment get the same link.
  const deliver = () => {
    const intent = listeners.size > 0 ? take() : null
    if (intent) for (const listener of listeners) listener(intent)
  }
  link.on(notice, (payload) => {
    // A payload that cannot be read gives null and leaves an earlier kept link in place.
    kept = read(payload) ?? kept
    deliver()
  })
  return {
    subscribe: (callback: (intent: T) => void): Unsubscribe => {
      const listener = (intent: T) => callback(intent) // the same callback may subscribe twice
      listeners.add(listener)
      queueMicrotask(deliver) // not before the caller holds the function that ends its subscription
      return () => listeners.delete(listener)
    },
    // The kept link goes first, and the host is asked only when there is none. Taking happens at
    // once on the call, so of two calls in a row only the first gets the kept link.
    pending: async () => take() ?? ask(),
  }
}

/**
 * The share's id wins when both ids are text. A payload that is no record becomes an empty object,
 * and so gives null instead of an error.
 */
function readSharedProject(payload: unknown): OpenSharedProjectIntent | null {
  const { shareId, projectId } = record(payload) ?? {}
  if (typeof shareId === 'string') return { shareId }
  return typeof projectId === 'string' ? { projectId } : null
}

function readCatalog(payload: unknown): OpenCatalogIntent | null {
  const { catalogId, remix } = record(payload) ?? {}
  // Only the boolean true asks for a remix; a missing value or any other one counts as false.
  return typeof catalogId === 'string' ? { catalogId, remix: remix === true } : null
}
