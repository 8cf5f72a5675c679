/*
 * Gathers the UI, playback and auth stores, the page's runtime and the window's measures into one
 * object, for automation calls that answer with the state after a change. Nothing here waits for
 * rendering, so a caller settles first, as the navigation actions do. The playback part can also
 * be taken alone.
 */
import { useAuthStore } from '../../data/connection/auth-store.ts'
import { composerHandlers } from '../chat/composer/composer-handlers.ts'
import type { PageRuntime } from '../shell/start/page-runtime.ts'
import { useCinemaStore } from '../routing/playback/playback.ts'
import { shownDraftKey } from '../state/draft-key.ts'
import { useUiStore } from '../state/ui-store.ts'

/**
 * Read from the window at each call, so a runtime that is set later is still found.
 */
export const runtime = (): PageRuntime => window.__orvenixRuntime ?? { client: null, coreInfo: null }

export type UiSnapshot = ReturnType<typeof uiSnapshot>

/** Where the user is and what is open. */
export function uiSnapshot() {
  const ui = useUiStore.getState()
  const { coreInfo } = runtime()
  // The composer counts as mounted as long as a send handler is registered.
  const mounted = composerHandlers.send !== null
  return {
    activeProjectId: ui.activeProjectId,
    activeThreadId: ui.activeThreadId,
    boardTab: ui.boardTab,
    boardOpen: ui.boardOpen,
    sidebarOpen: ui.sidebarOpen,
    settingsOpen: ui.settingsOpen,
    settingsSection: ui.settingsSection,
    paletteOpen: ui.paletteOpen,
    sketchOpen: ui.sketchOpen,
    agentPickerOpen: ui.agentPickerOpen,
    composer: { draft: ui.drafts[shownDraftKey(ui)] ?? '', mounted },
    cinema: cinemaSnapshot(),
    auth: useAuthStore.getState().state,
    core: coreInfo && { url: coreInfo.url, status: coreInfo.status },
    page: {
      href: location.href,
      title: document.title,
      width: innerWidth,
      height: innerHeight,
      dpr: devicePixelRatio,
      composerMounted: mounted,
    },
  }
}

/** How routing runs are played back. */
export function cinemaSnapshot() {
  const { runs, activeRunId, cursor, playing, followLive, viewMode, playbackMs, hiddenLayers, perf } =
    useCinemaStore.getState()
  // A run that isn't in the map gives 0 frames, 0 evicted and a null result instead of an error.
  const { frames = [], evicted = 0, result } = runs.get(activeRunId ?? '') ?? {}
  return {
    activeRunId,
    runIds: [...runs.keys()],
    frames: frames.length,
    evicted,
    cursor,
    playing,
    followLive,
    viewMode,
    playbackMs,
    hiddenLayers,
    perf,
    result: result ? { complete: result.complete.length, open: result.open.length, timedOut: result.timedOut } : null,
  }
}
