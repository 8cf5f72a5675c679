import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { useEffect, useRef, useState } from 'react'
import { useRouteRecording, useRouteRun, useRouteRuns } from '../../../data/accessors/routing.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { routeRunMatchesSource, selectOwnedRouteRun } from '../../../data/inspections/route-review.ts'
import { nextFrameSeq } from '../playback/cinema-run.ts'
import { useCinemaStore } from '../playback/playback.ts'

/**
 * The run that the view of a board shows: its newest at first, then the one that was chosen, and while the newest frame is
 * followed, each one that begins. Runs of other boards are never shown.
 */
export function useShownRun(projectId: string, board: BoardSourceSelection | undefined, isStarting: boolean) {
  const isCutOff = useCore().sseStatus === 'reconnecting'
  const history = useRouteRuns(projectId, isStarting)
  const activeRunId = useCinemaStore((state) => state.activeRunId)
  const followLive = useCinemaStore((state) => state.followLive)
  const record = useRouteRun(activeRunId)
  const { data: runs } = history
  const known = record.data ?? runs?.find(({ id }) => id === activeRunId) // the list tells as much
  const run = known && routeRunMatchesSource(known, projectId, board) ? known : undefined

  const seen = useRef<ReadonlySet<string>>(null)
  useEffect(() => {
    if (!runs) return
    const shown = { currentId: activeRunId, current: run, seen: seen.current, followNew: followLive }
    const next = selectOwnedRouteRun(runs, { projectId, board }, shown)
    seen.current = new Set(runs.map(({ id }) => id))
    if (next !== activeRunId) useCinemaStore.getState().setActiveRun(next)
  }, [runs, activeRunId, run, projectId, board, followLive])

  const runId = run?.id ?? null
  return {
    history,
    /** Those of the board, newest first. */
    runs: runs?.filter((one) => routeRunMatchesSource(one, projectId, board)) ?? [],
    record,
    run,
    runId,
    film: useCinemaStore((state) => (runId ? state.runs.get(runId) : undefined)),
    recording: useRecording(runId, isCutOff),
    isCutOff,
    ...useRunChoice(),
  }
}

/** Goes to another run as soon as its film is there: until then the shown one stays, with the focus on its controls. */
function useRunChoice() {
  const read = useRouteRecording()
  const [comingRunId, chooseRun] = useState<string | null>(null)
  useEffect(() => {
    if (!comingRunId) return undefined
    let isWanted = true
    const load = async () => {
      const { runs, ingestMany } = useCinemaStore.getState()
      if (!runs.has(comingRunId)) ingestMany(comingRunId, await read(comingRunId, 0))
    }
    const show = () => {
      if (!isWanted) return
      useCinemaStore.getState().setActiveRun(comingRunId)
      chooseRun(null)
    }
    load().then(show, show) // the view itself says what is wrong with a film
    return () => {
      isWanted = false
    }
  }, [comingRunId, read])
  return { comingRunId, chooseRun }
}

/** Fetches what the page lacks of a run's recording, and after a break of the connection what it has missed. */
function useRecording(runId: string | null, isCutOff: boolean) {
  const read = useRouteRecording()
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>('loading')
  const [attempt, setAttempt] = useState(0)
  useEffect(() => {
    if (!runId || isCutOff) return undefined
    let isWanted = true
    const { runs, ingestMany } = useCinemaStore.getState()
    const known = runs.get(runId)
    const load = async () => {
      setState('loading')
      const lines = await read(runId, known ? nextFrameSeq(known) : 0)
      if (!isWanted) return
      if (lines.length > 0) ingestMany(runId, lines)
      setState('loaded')
    }
    load().catch(() => isWanted && setState('failed'))
    return () => {
      isWanted = false
    }
  }, [runId, read, isCutOff, attempt])
  return { state, retry: () => setAttempt(attempt + 1) }
}
