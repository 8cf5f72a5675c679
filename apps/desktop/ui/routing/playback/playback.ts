import type { RouteCinemaLine, RouteResult, RouteRunLine } from '@orvenix/model/routing'
import { create } from 'zustand'
import { playRouteEvents } from '../../state/route-events.ts'
import { applyLine, capFrames, type CinemaRun, emptyRun } from './cinema-run.ts'

export interface CinemaPerf {
  /** Live frames of the shown run that arrive in a second. */
  fps: number
  /** How long a recent frame took to draw, in milliseconds. */
  drawMs: number
  received: number
  /** Frames that the page never got. */
  dropped: number
}

export type CinemaView = 'activity' | 'board'

interface Playback {
  runs: ReadonlyMap<string, CinemaRun>
  /** The run that is shown. */
  activeRunId: string | null
  /** The place of the shown frame among those of the run, or -1. */
  cursor: number
  playing: boolean
  /** Whether the newest frame is shown as soon as it is there. */
  followLive: boolean
  hiddenLayers: readonly number[]
  /** From one frame to the next. */
  playbackMs: number
  perf: CinemaPerf
  /** The camera follows the router, or shows the whole board. */
  viewMode: CinemaView
}

interface PlaybackActions {
  /** Takes a line that the core service has just written. */
  ingest: (line: RouteCinemaLine) => void
  /** Takes lines of a recording. */
  ingestMany: (runId: string, lines: readonly RouteRunLine[]) => void
  setDone: (result: RouteResult) => void
  setActiveRun: (runId: string | null) => void
  seek: (index: number, options?: { keepLive?: boolean }) => void
  step: (delta: number) => void
  goLive: () => void
  setPlaying: (playing: boolean) => void
  togglePlaying: () => void
  toggleLayer: (layer: number) => void
  setPlaybackMs: (ms: number) => void
  reportDraw: (ms: number) => void
  setViewMode: (mode: CinemaView) => void
}

/** How many films the page keeps. The core service has them all, and gives an older one again when it is chosen. */
const KEPT_RUNS = 4
const NO_PERF: CinemaPerf = { fps: 0, drawMs: 0, received: 0, dropped: 0 }

const lastIndex = (run: CinemaRun | undefined): number => (run?.frames.length ?? 0) - 1

export const clampCursor = (run: CinemaRun | undefined, index: number): number =>
  Math.min(Math.max(index, 0), lastIndex(run))

const droppedFrames = (run: CinemaRun | undefined): number =>
  run ? Math.max(0, (run.frames.at(-1)?.seq ?? 0) - receivedFrames(run)) : 0

const receivedFrames = ({ frames, evicted = 0 }: CinemaRun): number => frames.length + evicted

/** A smoothed rate: single frames come at random intervals. */
export function updateFps(previous: number, last: number | null, now: number): number {
  if (last === null) return previous
  const rate = 1000 / Math.max(1, now - last)
  return previous === 0 ? rate : 0.8 * previous + 0.2 * rate
}

/** The films of routing runs, and how the shown one is played. */
export const useCinemaStore = create<Playback & PlaybackActions>()((set, get) => {
  /** When the last live frame of the shown run has come. */
  let lastFrameAt: number | null = null

  const runOf = (runId: string) => get().runs.get(runId) ?? emptyRun(runId)
  const activeRun = () => get().runs.get(get().activeRunId ?? '')

  /** What follows from a run's new record, for the run itself and for the cursor if it is shown. */
  const withRun = (run: CinemaRun): Pick<Playback, 'runs' | 'cursor'> => {
    const { activeRunId, followLive, cursor } = get()
    const runs = new Map(get().runs).set(run.runId, run)
    const oldest = [...runs.keys()].find((id) => id !== activeRunId && id !== run.runId)
    if (runs.size > KEPT_RUNS && oldest !== undefined) runs.delete(oldest)
    if (run.runId !== activeRunId) return { runs, cursor }
    return { runs, cursor: followLive ? lastIndex(run) : clampCursor(run, cursor) }
  }

  return {
    runs: new Map(),
    activeRunId: null,
    cursor: -1,
    playing: false,
    followLive: true,
    hiddenLayers: [],
    playbackMs: 120,
    perf: NO_PERF,
    viewMode: 'activity',

    ingest: (line) => {
      const run = capFrames(applyLine(runOf(line.runId), line))
      const change: Partial<Playback> = withRun(run)
      if (line.runId === get().activeRunId && line.kind !== 'static') {
        const now = performance.now()
        const { perf } = get()
        const fps = updateFps(perf.fps, lastFrameAt, now)
        const isFrame = line.kind === 'frame'
        change.perf = isFrame ? { ...perf, fps, received: perf.received + 1, dropped: droppedFrames(run) } : NO_PERF
        lastFrameAt = isFrame ? now : null
      }
      set(change)
    },

    ingestMany: (runId, lines) => {
      const own = lines.filter((line) => line.runId === runId)
      const run = capFrames(own.reduce(applyLine, runOf(runId)))
      const change: Partial<Playback> = withRun(run)
      if (runId === get().activeRunId) {
        const { perf } = get()
        const received = perf.received + own.filter(({ kind }) => kind === 'frame').length
        change.perf = { ...perf, received, dropped: droppedFrames(run) }
      }
      set(change)
    },

    setDone: (result) => set({ runs: withRun({ ...runOf(result.runId), result }).runs }),

    setActiveRun: (runId) => {
      const run = get().runs.get(runId ?? '')
      lastFrameAt = null
      set({
        activeRunId: runId,
        cursor: lastIndex(run),
        followLive: true,
        playing: false,
        perf: { ...NO_PERF, received: run ? receivedFrames(run) : 0, dropped: droppedFrames(run) },
      })
    },

    seek: (index, { keepLive = false } = {}) =>
      set({ cursor: clampCursor(activeRun(), index), ...(!keepLive && { followLive: false }) }),

    step: (delta) => {
      get().seek(get().cursor + delta)
      set({ playing: false })
    },

    goLive: () => set({ followLive: true, playing: false, cursor: lastIndex(activeRun()) }),

    setPlaying: (playing) => set({ playing, ...(playing && { followLive: false }) }),

    togglePlaying: () => {
      const last = lastIndex(activeRun())
      const { playing, cursor, setPlaying } = get()
      if (last < 0) return
      if (!playing) set({ cursor: cursor >= last ? 0 : Math.max(0, cursor) })
      setPlaying(!playing)
    },

    toggleLayer: (layer) => {
      const { hiddenLayers } = get()
      const others = hiddenLayers.filter((hidden) => hidden !== layer)
      set({ hiddenLayers: others.length < hiddenLayers.length ? others : [...others, layer] })
    },

    setPlaybackMs: (playbackMs) => set({ playbackMs }),

    reportDraw: (ms) => {
      const { perf } = get()
      // Most frames take as long as the last one: nobody needs to be told.
      if (Math.abs(ms - perf.drawMs) >= 0.5) set({ perf: { ...perf, drawMs: Math.round(ms * 10) / 10 } })
    },

    setViewMode: (viewMode) => set({ viewMode }),
  }
})

playRouteEvents(useCinemaStore.getState())
