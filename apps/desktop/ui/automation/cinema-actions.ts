/*
 * Drives the playback store for callers outside the page's controls. Each action checks its input,
 * changes the store, then brings the cinema tab to the front and answers with a snapshot taken
 * once the page has settled. Loading also needs the core client, which supplies the recorded
 * frames.
 */
import { type CinemaView, useCinemaStore } from '../routing/playback/playback.ts'
import { useUiStore } from '../state/ui-store.ts'
import { settle } from './settling.ts'
import { cinemaSnapshot, runtime } from './snapshot.ts'

async function shown() {
  useUiStore.getState().setBoardTab('cinema')
  await settle()
  return cinemaSnapshot()
}

/** Other programs send anything. */
function checkedNumber(name: string, value: number): number {
  // Nothing is converted: "1", 1.5, NaN and -1 are all refused.
  if (!Number.isInteger(value) || value < 0) throw new Error(`${name} must be a non-negative integer`)
  return value
}

/** Shows the playback of routing runs, and does there what its controls do. */
export const cinema = {
  setView: async (mode: CinemaView) => {
    if (mode !== 'board' && mode !== 'activity') {
      throw new Error(`view mode must be board or activity, got "${String(mode)}"`)
    }
    useCinemaStore.getState().setViewMode(mode)
    return shown()
  },

  // Being async turns a failed check into a rejected promise.
  seek: async (index: number) => {
    useCinemaStore.getState().seek(checkedNumber('seek index', index))
    return shown()
  },

  goLive: () => {
    useCinemaStore.getState().goLive()
    return shown()
  },

  toggleLayer: async (layer: number) => {
    useCinemaStore.getState().toggleLayer(checkedNumber('layer', layer))
    return shown()
  },

  /** Plays a recorded run. */
  load: async (runId: string) => {
    if (!runId) throw new Error('run id is required')
    const { client } = runtime()
    if (!client) throw new Error('core client not ready')
    // Fetching and the empty check come before any store change, so an unknown run leaves the
    // current playback as it was.
    const lines = await client.routeFrames(runId, 0)
    if (lines.length === 0) throw new Error(`run ${runId} has no frames (unknown run id?)`)
    const store = useCinemaStore.getState()
    store.ingestMany(runId, lines)
    store.setActiveRun(runId)
    return shown()
  },
}
